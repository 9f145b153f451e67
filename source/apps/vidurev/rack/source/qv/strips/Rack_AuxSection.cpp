#include "strips/Rack_AuxSection.h"

#include "client/MxClnt_Mixer.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"

namespace
{
constexpr auto leftMargin = 4.0f;
constexpr auto dividerWidth = 9;
} // namespace

void Rack_AuxSection::Column::setVisible (bool show)
{
    blankPanel.setVisible (show);
    strip.setVisible (show);
}

Rack_AuxSection::Rack_AuxSection (Rack_Window& window) : Rack_Section (window), Rack_MixerListener (window)
{
    addAndMakeVisible (divider);
    CreateChannelStrips();
}

int Rack_AuxSection::GetTopOfStrips (const Rack_Preferences& preferences)
{
    return preferences.GetMeterBridgeShows() == kMeterBridgeShowDeviceNames ? 57 : 45;
}

int Rack_AuxSection::getNumAuxes() { return GetMixer()->GetNumActiveAuxSends (kAreaInput, 0); }

void Rack_AuxSection::CreateChannelStrips()
{
    const auto count = static_cast<size_t> (std::max (0, getNumAuxes()));
    while (columns.size() < count)
    {
        auto& column = *columns.emplace_back (std::make_unique<Column> (*GetWindow()));
        addAndMakeVisible (column.strip);
        addAndMakeVisible (column.blankPanel);
    }

    for (size_t i = 0; i < columns.size(); ++i)
        if (i < count)
            columns[i]->strip.SetChannelInfo (kAreaAux, static_cast<int> (i));
        else
            columns[i]->setVisible (false);
    UpdateLayout();
}

void Rack_AuxSection::UpdateLayout()
{
    const auto top = GetTopOfStrips (*GetPreferences());
    const auto count = std::min (columns.size(), static_cast<size_t> (std::max (0, getNumAuxes())));

    auto x = leftMargin;
    auto right = getWidth();
    for (size_t i = 0; i < count; ++i)
    {
        auto& column = *columns[i];
        const auto isShown = GetWindow()->IsShowing (kAreaAux, static_cast<int> (i));
        column.setVisible (isShown);
        if (! isShown)
            continue;

        const auto left = static_cast<int> (x + 0.5f);
        x += GetWindow()->GetChannelWidth();
        right = static_cast<int> (x + 0.5f);
        column.blankPanel.setBounds (left, 0, right - left, top);
        column.strip.setBounds (left, top, right - left, getHeight() - top);
    }
    setSize (right, getHeight());
}

void Rack_AuxSection::resized()
{
    if (GetAnimator()->isAnimating (this))
        GetWindow()->RefreshPage();

    divider.setBounds (0, 0, dividerWidth, getHeight());
    UpdateLayout();
}

void Rack_AuxSection::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefMeterBridgeShows)
        resized();
}

void Rack_AuxSection::RegisterMixerCallbackMethods() { RegisterMixerCallback (kActiveChannelChanged); }

void Rack_AuxSection::ActiveChannelChanged (EChannelArea area, int)
{
    if (area == kAreaAux)
        CreateChannelStrips();
}
