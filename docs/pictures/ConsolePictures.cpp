#include "Picture.h"

namespace
{
constexpr juce::Point<int> ordinary{ 1568, 850 }, smallest{ 0, 0 };
constexpr auto overview = kVidurevDisplayOverview;
constexpr auto inOrOut = "Rack_RoutesListBoxRow"; // a row of the I/O matrix
} // namespace

const std::vector<Picture> consolePictures = {
    // The views of the console, and what they look like at other moments.
    { "console", kPageVidurev, overview, ordinary, {} },
    { "console-smallest", kPageVidurev, overview, smallest, {} },
    { "console-tall", kPageVidurev, overview, { 1100, 1040 }, {} },
    { "inputs", kPageVidurev, kVidurevDisplayInputs, ordinary, {} },
    { "inputs-smallest", kPageVidurev, kVidurevDisplayInputs, smallest, {} },
    { "inserts", kPageVidurev, kVidurevDisplayInserts, ordinary, {} },
    { "inserts-smallest", kPageVidurev, kVidurevDisplayInserts, smallest, {} },
    { "sends", kPageVidurev, kVidurevDisplaySends, ordinary, {} },
    { "sends-smallest", kPageVidurev, kVidurevDisplaySends, smallest, {} },
    { "sends-cue", kPageVidurev, kVidurevDisplaySends, ordinary, { { Deed::click, "CUE\n1" } } },
    { "mode-power", kPageVidurev, overview, ordinary, { { Deed::click, "POWER" } } },
    { "mode-remove", kPageVidurev, overview, ordinary, { { Deed::click, "REMOVE" } } },
    { "mode-copy", kPageVidurev, kVidurevDisplayInserts, ordinary, { { Deed::click, "COPY" } } },
    { "mode-isolate", kPageVidurev, overview, ordinary, { { Deed::click, "ISOLATE" } } },
    { "mode-default", kPageVidurev, overview, ordinary, { { Deed::click, "DEFAULT" } } },
    { "hidden-inputs", kPageVidurev, overview, ordinary, { { Deed::press, "ctrl + I" } } },

    // What opens over it.
    { "menu-file", kPageVidurev, overview, ordinary, { { Deed::click, "MENU" } } },
    { "menu-edit",
      kPageVidurev,
      overview,
      ordinary,
      { { Deed::click, "MENU" }, { Deed::point, "juce::MenuBarComponent", 0, { 120, 20 } } } },
    { "menu-view",
      kPageVidurev,
      overview,
      ordinary,
      { { Deed::click, "MENU" }, { Deed::point, "juce::MenuBarComponent", 0, { 200, 20 } } } },
    { "menu-channel",
      kPageVidurev,
      overview,
      ordinary,
      { { Deed::popupClick, "Rack_ChannelStripLabel", 2 } } },
    { "menu-insert",
      kPageVidurev,
      overview,
      ordinary,
      { { Deed::popupClick, "Rack_InsertsOverview", 1, { 48, 30 } } } },
    { "popover-name", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_ChannelStripLabel", 2 } } },
    { "popover-insert",
      kPageVidurev,
      overview,
      ordinary,
      { { Deed::click, "Rack_InsertsOverview", 3, { 40, 65 } } } },
    { "popover-tandor", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_InsertsOverview", 0 } } },
    { "popover-sends", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_SendsOverview", 2 } } },
    { "popover-output", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_FlexRoute", 4 } } },
    { "popover-cues", kPageVidurev, overview, ordinary, { { Deed::click, "CUE\nOUTPUTS" } } },
    { "popover-sessions", kPageVidurev, overview, ordinary, { { Deed::click, "SESSIONS" } } },
    { "popover-tempo", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_TempoInfo" } } },
    { "popover-rate", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_SampleRateInfo" } } },
    { "popover-clock", kPageVidurev, overview, ordinary, { { Deed::click, "Rack_ClockInfo" } } },

    // Windows for one thing.
    { "channel", kPageChannel, 2, smallest, {} },
    { "plug-in", kPagePlugIn, 2, smallest, {} },
    { "settings-hardware", kPageSettings, kSettingsHardware, smallest, {} },
    { "settings-io-matrix", kPageSettings, kSettingsIOMatrix, smallest, {} },
    { "settings-route",
      kPageSettings,
      kSettingsIOMatrix,
      smallest,
      { { Deed::click, inOrOut, 2, { 130, 20 } } } },
    { "settings-io-presets",
      kPageSettings,
      kSettingsIOMatrix,
      smallest,
      { { Deed::click, "Rack_ComboBox", 1 } } },
    { "settings-display", kPageSettings, kSettingsDisplay, smallest, {} },
    { "settings-plug-ins", kPageSettings, kSettingsPlugIns, smallest, {} },
    { "settings-midi", kPageSettings, kSettingsMIDI, smallest, {} },

    // Questions.
    { "dialog-new",
      kPageVidurev,
      overview,
      ordinary,
      { { Deed::mixer, "set /devices/0/inputs/14/FaderLevel/value -13.0" }, { Deed::press, "ctrl + N" } } },
    { "dialog-open", kPageVidurev, overview, ordinary, { { Deed::press, "ctrl + O" } } },
    { "dialog-save-as", kPageVidurev, overview, ordinary, { { Deed::press, "ctrl + shift + S" } } },
    { "dialog-add-device",
      kPageSettings,
      kSettingsHardware,
      smallest,
      { { Deed::click, "Rack_DeviceList", 0, { 80, 60 } } } },

    // The unit is gone.
    { "offline", kPageVidurev, overview, ordinary, { { Deed::card, "unplug 00A1B2C3" } } },
    { "settings-offline", kPageSettings, kSettingsHardware, smallest, {} },
};
