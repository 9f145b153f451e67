/*
 * Prepares a mixer and shows one monitor view at a time for tests that work with a simulated hand.
 * prepare() first parses a device tree, so that the inputs and outputs exist, and then gives the
 * outputs their names and types. A test calls show() to put up a view and find() to get at its
 * buttons. The fixture owns the view, so references from both are good only until the next show()
 * or the end of the test.
 */
#pragma once

#include "client/MxClnt_Paths.h"
#include "support/ConsoleOnScreen.h"

/** A console on a display of its own, with a mixer that exists only in its data: four inputs, and the outputs "Monitor",
    two cues, a pair of headphones and four lines. */
class MonitorFixture : public ConsoleOnScreen
{
protected:
    // The values are output channel numbers. prepare() relies on the first four being 0 to 3 in
    // this order, and kNumOutputs comes to 4 + 4 = 8.
    enum Output
    {
        kMonitor,
        kFirstCue,
        kSecondCue,
        kHeadphones,
        kFirstLine,
        kNumOutputs = kFirstLine + 4
    };

    void prepare() override
    {
        console.GetMixerPaths()->Parse (juce::JSON::parse (
            R"({"properties": {"Type": {"value": "root"}}, "children": {"devices": {"children": {"0": {
                "properties": {"Type": {"value": "device"}}, "children": {"inputs": )"
            + repeat ("input", 4) + R"(, "outputs": )" + repeat ("output", kNumOutputs) + "}}}}}}"));
        mixer.SetNumInputs (4);
        mixer.SetMonitorOutputChannel (kMonitor);
        // The row number is the output's channel, so the rows must keep the order of Output. The
        // lines from kFirstLine on get no name or type here.
        const std::pair<const char*, const char*> outputs[] = {
            { "MONITOR", "Monitor" }, { "BAND", "CUE" }, { "CUE 2", "CUE" }, { "HP 1", "HEADPHONE" }
        };
        for (int i = 0; i < kFirstLine; ++i)
        {
            mixer.SetChannelName (kAreaOutput, i, outputs[i].first, false);
            mixer.SetSupportsMixInSource (i, true);
            mixer.SetIOType (kAreaOutput, i, outputs[i].second);
        }
        // Comes last, when the names, types and mix sources are all in place.
        mixer.deviceListChanged.Set (true, false);
    }

    void TearDown() override
    {
        // The view was built on the window, so it has to go before the base class takes that down.
        shown = nullptr;
        ConsoleOnScreen::TearDown();
    }

    template <typename View, typename... Args>
    View& show (int width, int height, Args&&... args)
    {
        auto view = std::make_unique<View> (*window, std::forward<Args> (args)...);
        auto& result = *view;
        view->setBounds (200, 100, width, height);
        view->addToDesktop (juce::ComponentPeer::windowIsTemporary);
        view->setVisible (true);
        // The new view is already on the desktop when this assignment destroys the one shown
        // before.
        shown = std::move (view);
        // It takes clicks only once the window system shows it.
        int x = 0;
        runUntil (
            [&]
            {
                // Alternating x between 0 and 1 makes each round a real movement; a pointer that
                // stays in place might not be reported to the new window.
                hand->moveTo (result, { x = 1 - x, 1 });
                if (juce::Desktop::getInstance().getMainMouseSource().isDragging())
                {
                    // a window that went under the hand never heard of its release
                    hand->press();
                    hand->release();
                }
                return result.isMouseOver (true);
            });
        return result;
    }

    /** The visible button with that text. */
    juce::Button& find (juce::Component& parent, const juce::String& text)
    {
        if (auto* button = search (parent, text))
            return *button;
        // Throwing ends the test here with the text it looked for, so callers can use the
        // reference without a check.
        throw std::runtime_error (("no button " + text).toStdString());
    }

    std::unique_ptr<juce::Component> shown;

private:
    // Makes the JSON for count children with the keys "0", "1" and so on. For repeat ("input", 2)
    // these are two objects whose Type is "input".
    static juce::String repeat (const juce::String& type, int count)
    {
        juce::StringArray children;
        for (int i = 0; i < count; ++i)
            children.add ("\"" + juce::String (i) + R"(": {"properties": {"Type": {"value": ")" + type
                          + R"("}}})");
        return "{\"children\": {" + children.joinIntoString (", ") + "}}";
    }

    static juce::Button* search (juce::Component& parent, const juce::String& text)
    {
        for (auto* child : parent.getChildren())
        {
            // A hidden component is skipped with everything below it, since the hand couldn't
            // reach a button there.
            if (! child->isVisible())
                continue;
            if (auto* button = dynamic_cast<juce::Button*> (child);
                button != nullptr && button->getButtonText() == text)
                return button;
            // Goes through the whole branch before the next sibling, so the first match in
            // depth-first order wins when a text occurs twice.
            if (auto* below = search (*child, text))
                return below;
        }
        return nullptr;
    }
};
