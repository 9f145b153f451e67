// What channel strips cost on a screen, with 64 inputs; each figure beside its yardstick, which is measured in the same run.
// It wants a display; without one it says so.

#include "client/MxClnt_Mixer.h"
#include "ConsoleOnScreen.h"
#include "paint/Rack_FastPaintManager.h"
#include "strips/Rack_ChannelStripsContainer.h"
#include "window/Rack_Selection.h"

namespace
{
constexpr int inputs = 64, pulsesPerSecond = 33;

/** Copies pictures of its places at each pulse, as the least that a row of meters can do. */
struct PlainPictures : juce::Component
{
    void add (juce::Rectangle<int> place)
    {
        auto& picture = *pictures.emplace_back (std::make_unique<juce::ImageComponent>());
        picture.setImage (juce::Image (juce::Image::RGB, place.getWidth(), place.getHeight(), true));
        picture.setBounds (place);
        picture.setOpaque (true);
        addAndMakeVisible (picture);
    }

    std::vector<std::unique_ptr<juce::ImageComponent>> pictures;
};

void show (juce::Component& component, juce::Component& place)
{
    component.setBounds (place.getBounds());
    component.addToDesktop (juce::ComponentPeer::windowIsTemporary);
    component.setVisible (true);
}

template <typename Kind>
void findAll (juce::Component& parent, std::vector<Kind*>& found)
{
    for (auto* child : parent.getChildren())
    {
        if (! child->isVisible())
            continue;
        if (auto* wanted = dynamic_cast<Kind*> (child))
            found.push_back (wanted);
        findAll (*child, found);
    }
}
} // namespace

int main()
{
    return runWithConsole (
        inputs,
        [] (Rack_Application& console, Rack_Window& window)
        {
            auto& mixer = *console.GetMixer();
            Rack_ChannelStripsContainer row (window);
            row.setBounds (0, 0, 1600, 900);
            show (row, row);

            std::vector<Rack_Meter*> meters;
            findAll (row, meters);
            PlainPictures plain;
            for (auto* meter : meters)
                if (const auto place = row.getLocalArea (meter, meter->getLocalBounds());
                    row.getLocalBounds().contains (place))
                    plain.add (place);
            show (plain, row);
            row.toFront (false);

            const auto copied = measure (plain, 60,
                                         [&] (int)
                                         {
                                             for (const auto& picture : plain.pictures)
                                                 picture->repaint();
                                         });
            const auto pulse =
                measure (row, 60,
                         [&] (int round)
                         {
                             for (int input = 0; input < inputs; ++input)
                                 mixer.meterLevel.store ({ { kAreaInput, input }, 0 },
                                                         round % 2 == 0 ? -3.0f : -50.0f);
                             Rack_FastPaintManager::GetInstance()->RepaintFastComponents (&row);
                         });
            report ("a second of moving meters", pulse * pulsesPerSecond, "copied pictures of their size",
                    copied * pulsesPerSecond, "aim: 2");

            const auto whole = measure (row, 15, [&] (int) { row.repaint(); });
            const auto step = measure (
                row, 60, [&] (int round) { mixer.SetGain (kAreaInput, 2, static_cast<float> (round) / 60); });
            report ("a step of a fader", step, "a full repaint", whole, "aim: 0.1");

            const auto scroll = measure (
                row, 15, [&] (int round) { window.GetSelection()->SetLeftDisplayChannel (round + 1); });
            report ("the row goes on by one strip", scroll, "a full repaint", whole, "aim: 2");
        });
}
