/*
 * Builds a plug-in's editor out of one control for each parameter the engine describes. The
 * constructor asks for the description, and ParseInsertParameters turns the answer into controls
 * and then into a size. Until that has come, the view shows the title alone.
 */
#include "plugins/Rack_DynamicView.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeel.h"
#include "platform/app/ZTCapitals.h"

namespace
{
constexpr int titleHeight = 40, cellWidth = 100, cellHeight = 135, maxColumns = 6;
constexpr ERackFont titleFont = 6;
} // namespace

Rack_DynamicView::Rack_DynamicView (Rack_RemoteInstance& plugIn, EChannelArea a, int c, int i)
    : AudioProcessorEditor (plugIn), Rack_MixerListener (*plugIn.GetWindow()),
      Rack_Refs (*plugIn.GetWindow()), area (a), channel (c), insert (i)
{
    setOpaque (true);
    // A provisional size, replaced when the description comes.
    setSize (300, 100);
    Rack_Refs::GetMixerClient()->GetInsertParameters (area, channel, insert);
}

Rack_DynamicView::~Rack_DynamicView() = default;

void Rack_DynamicView::RegisterMixerCallbackMethods() { RegisterMixerCallback (kParseInsertParameters); }

void Rack_DynamicView::ParseInsertParameters (EChannelArea a, int c, int i, const juce::var& description)
{
    if (std::tie (a, c, i) != std::tie (area, channel, insert))
        return;

    // Deleting the old controls also takes them out of the view, so a second description replaces
    // the first.
    parameters.clear();
    if (auto* children = description["children"].getDynamicObject())
    {
        int index = 0;
        for (const auto& [name, child] : children->getProperties())
        {
            // Counts skipped entries too, so the number stays the entry's position in the engine's
            // list.
            const int parameter = index++;
            if (! child.isObject())
                continue;

            parameters.push_back (
                std::make_unique<Rack_DynamicParameter> (*GetWindow(), area, channel, insert, parameter));
            parameters.back()->ParseInsertParameters (child);
            addAndMakeVisible (*parameters.back());
        }
    }

    // Rounds up to whole rows: 7 parameters give (7 + 5) / 6 = 2 rows, hence 600 by 310.
    const int count = (int) parameters.size(), rows = (count + maxColumns - 1) / maxColumns;
    setSize (juce::jmin (count, maxColumns) * cellWidth, rows * cellHeight + titleHeight);
    // setSize lays out nothing when the size stays the same, yet the new controls still need their
    // bounds.
    resized();
}

void Rack_DynamicView::resized()
{
    for (int i = 0; i < (int) parameters.size(); ++i)
        parameters[(size_t) i]->setBounds (i % maxColumns * cellWidth,
                                           titleHeight + i / maxColumns * cellHeight, cellWidth, cellHeight);
}

void Rack_DynamicView::paint (juce::Graphics& g)
{
    auto* look = GetRackLookAndFeel();
    g.fillAll (look->getColor (RackColor::column));
    g.setColour (look->getColor (RackColor::value));
    g.setFont (look->getFont (titleFont, juce::Font::bold));
    look->drawText (g, ZTCapitals (Rack_Refs::GetMixer()->GetEffectName (area, channel, insert, true)), 0, 0,
                    getWidth(), titleHeight, juce::Justification::centred, 1);
}
