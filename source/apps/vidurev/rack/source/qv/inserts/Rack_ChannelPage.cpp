#include "inserts/Rack_ChannelPage.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_InsertsOverview.h"
#include "inserts/SendSkin.h"
#include "paint/Rack_LookAndFeel.h"
#include "strips/Rack_ChannelHeader.h"
#include "strips/Rack_MainChannelStrip.h"
#include "strips/Rack_PreampChannelStrip.h"
#include "strips/Rack_SendChannelStrip.h"
#include "window/AddOwned.h"
#include "window/Rack_Window.h"

namespace
{
constexpr int kColumnWidth = 96, kHeaderHeight = 40;
}

Rack_ChannelPage::Rack_ChannelPage (Rack_Window& window)
    : Rack_ChannelStripSection (window), header (AddOwned<Rack_ChannelHeader> (*this, window)),
      preamp (AddOwned<Rack_PreampChannelStrip> (*this, window)),
      inserts (AddOwned<Rack_InsertsOverview> (*this, window)),
      main (AddOwned<Rack_MainChannelStrip> (*this, window))
{
    main.SetShowChannelIndex (false);
}

Rack_ChannelPage::~Rack_ChannelPage() = default;

bool Rack_ChannelPage::hasPreamp()
{
    return GetChannelArea() != kAreaAux && GetMixer()->GetInputConfiguration (GetChannel()) != kInputUnknown;
}

void Rack_ChannelPage::updateChannel()
{
    for (auto* column : std::initializer_list<Rack_ChannelStripSection*>{ &preamp, &inserts, &main })
        column->SetChannelInfo (GetChannelArea(), GetChannel());

    sends.clear();
    for (int send = 0; send < GetMixer()->GetNumSends (GetChannelArea(), GetChannel()); ++send)
    {
        sends.push_back (std::make_unique<Rack_SendChannelStrip> (*GetWindow()));
        sends.back()->SetChannelInfo (SendSkin::getArea (GetChannelArea(), send), GetChannel());
        addAndMakeVisible (*sends.back());
    }
    resized();
    repaint();
}

void Rack_ChannelPage::resized()
{
    auto area = getLocalBounds();
    header.setBounds (area.removeFromTop (kHeaderHeight));

    const auto place = [&area] (juce::Component& column)
    { column.setBounds (area.removeFromLeft (kColumnWidth).withWidth (kColumnWidth)); };

    preamp.setVisible (hasPreamp());
    if (hasPreamp())
        place (preamp);
    place (inserts);
    inserts.setSize (kColumnWidth, getInsertsHeight (area.getHeight()));
    for (auto& send : sends)
        place (*send);
    place (main);
}

/** Large slots where there is room for them, else small ones: the cell has no others. */
int Rack_ChannelPage::getInsertsHeight (int room)
{
    std::vector<int> heights;
    inserts.GetHeights (heights);
    return heights.back() <= room ? heights.back() : heights.front();
}

void Rack_ChannelPage::paint (juce::Graphics& g)
{
    auto* look = GetRackLookAndFeel();
    Rack_ChannelStripSection::paint (g);
    g.fillAll (look->getColor (RackColor::plate));

    g.setColour (look->getColor (RackColor::column));
    const int numColumns = static_cast<int> (sends.size()) + 2 + hasPreamp();
    for (int column = 1; column <= numColumns; ++column)
        g.fillRect (column * kColumnWidth - 2, 0, 2, getHeight());
}

/** While the page is on screen it shows the channel that its window has selected. */
void Rack_ChannelPage::SelectionChanged()
{
    if (GetPage() == kPageChannel)
        SetChannelInfo (GetSelection()->GetChannelArea(), GetSelection()->GetChannel());
}

void Rack_ChannelPage::ChannelDisplayChanged() { SelectionChanged(); }

void Rack_ChannelPage::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kStereoChannelChanged);
    RegisterMixerCallback (kInputConfigurationChanged);
}

void Rack_ChannelPage::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_ChannelPage::StereoChannelChanged (EChannelArea area, int channel)
{
    if (area != GetChannelArea() || (channel != GetChannel() && channel != GetChannel() - 1))
        return;

    const int left = GetChannel() - 1;
    if (GetMixer()->IsRightChannel (area, GetChannel()))
    {
        SetChannelInfo (area, left);
        SetChannel (left);
        GetWindow()->RefreshPage();
    }
    else
        SetChannelInfo (area, GetChannel());
}

void Rack_ChannelPage::InputConfigurationChanged (int input)
{
    if (input == GetChannel())
        updateChannel();
}
