#include "Picture.h"

namespace
{
constexpr juce::Point<int> ordinary{ 1568, 850 }, smallest{ 0, 0 };
constexpr auto overview = kVidurevDisplayOverview;
} // namespace

const std::vector<Picture> consolePictures = {
    { "console", kPageVidurev, overview, ordinary, {} },
    { "console-smallest", kPageVidurev, overview, smallest, {} },
    { "inputs", kPageVidurev, kVidurevDisplayInputs, ordinary, {} },
    { "inputs-smallest", kPageVidurev, kVidurevDisplayInputs, smallest, {} },
    { "inserts", kPageVidurev, kVidurevDisplayInserts, ordinary, {} },
    { "inserts-smallest", kPageVidurev, kVidurevDisplayInserts, smallest, {} },
    { "sends", kPageVidurev, kVidurevDisplaySends, ordinary, {} },
    { "sends-smallest", kPageVidurev, kVidurevDisplaySends, smallest, {} },

    { "menu", kPageVidurev, overview, ordinary, { { Deed::click, "MENU" } } },
    { "menu-file",
      kPageVidurev,
      overview,
      ordinary,
      { { Deed::click, "MENU" }, { Deed::click, "juce::MenuBarComponent", 0, { 30, 20 } } } },
    { "popover-name", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_ChannelHeader", 2 } } },
    { "popover-insert",
      kPageVidurev,
      overview,
      ordinary,
      { { Deed::click, "Rack_InsertsOverview", 3, { 40, 60 } } } },
    { "popover-sends", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_SendsOverview", 2 } } },
    { "popover-monitor", kPageVidurev, overview, ordinary, { { Deed::popupClick, "Rack_Knob", 0 } } },
    { "popover-cues", kPageVidurev, overview, ordinary, { { Deed::click, "CUE\nOUTPUTS" } } },
    { "popover-tempo", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_TempoInfo" } } },
    { "popover-rate", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_SampleRateInfo" } } },
    { "popover-clock", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_ClockInfo" } } },
    { "popover-sessions", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_SnapshotInfo" } } },

    { "settings-hardware", kPageSettings, kSettingsHardware, smallest, {} },
    { "settings-io-matrix", kPageSettings, kSettingsIOMatrix, smallest, {} },
    { "settings-display", kPageSettings, kSettingsDisplay, smallest, {} },
    { "settings-plug-ins", kPageSettings, kSettingsPlugIns, smallest, {} },
    { "settings-midi", kPageSettings, kSettingsMIDI, smallest, {} },
};
