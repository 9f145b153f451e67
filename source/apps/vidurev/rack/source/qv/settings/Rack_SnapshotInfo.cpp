#include "settings/Rack_SnapshotInfo.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "shared/ZTSnapshotUtils.h"
#include "window/Rack_Window.h"

Rack_SnapshotInfo::Rack_SnapshotInfo (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window)
{
}

void Rack_SnapshotInfo::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kSessionDirtyChanged);
    RegisterMixerCallback (kSnapshotChanged);
}

juce::String Rack_SnapshotInfo::GetSnapshotName() { return GetDisplayedName (GetMixer()->snapshot.Get()); }

juce::String Rack_SnapshotInfo::GetDisplayedName (const juce::String& path)
{
    juce::String folder, file;
    if (ZTSnapshotUtils::getFolderAndFile (path, folder, file))
        return ZTSnapshotUtils::withoutIndex (file);
    return path == "[ VEZIDEVEVU CUE ]" ? path : juce::String ("-");
}

void Rack_SnapshotInfo::mouseDown (const juce::MouseEvent&) { GetWindow()->DisplaySnapshots(); }

void Rack_SnapshotInfo::paint (juce::Graphics& g)
{
    constexpr int valueFont = 8;
    auto* look = GetRackLookAndFeel();
    auto area = getLocalBounds();

    if (const auto* label = Rack_LookAndFeelMgr::Get()->GetFontInfo ("Info-Bridge-Label"))
    {
        g.setFont (label->GetFont());
        g.setColour (label->colorOn);
        look->drawText (g, "SNAPSHOT", 6, 0, 34, getHeight(), juce::Justification::left, 0);
        area.removeFromLeft (40);
    }
    if (const auto* value = Rack_LookAndFeelMgr::Get()->GetFontInfo ("Info-Bridge-Value"))
        g.setColour (value->colorOn);

    g.setFont (look->getFont (valueFont, GetMixer()->dirty.Get() ? juce::Font::bold | juce::Font::italic
                                                                 : juce::Font::bold));
    look->drawText (g, GetSnapshotName(), area.getX(), 0, area.getWidth(), getHeight(),
                    juce::Justification::centred, 1);
}
