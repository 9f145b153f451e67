#pragma once

#include "look/ZTPanelWithKeys.h"
#include "platform/app/ZTQuestion.h"

class ZTPanelField;

/** The one panel for questions, messages and waits: the title in capitals, the text in a tray, and a row of keys with the
    bright one at the right. It grows with its text. */
class ZTPanel : public ZTPanelWithKeys, private juce::Timer
{
public:
    /** Has all dialogs of the program look like this. */
    static void install();

    /** The answer comes once for each press. */
    ZTPanel (const ZTQuestion&, std::function<void (int)> answered);
    ~ZTPanel() override;

    static constexpr int headerHeight = 40, keyHeight = 40, keyWidth = 80, gap = 4;

    /** What lies under the parts of any such panel, the console's dialogs too. */
    static void paintGround (juce::Graphics&, juce::Rectangle<int> panel, bool hasKeys = true);
    static void paintTitle (juce::Graphics&, juce::Rectangle<int> header, const juce::String&,
                            bool isWarning = false);
    static juce::Font getFont (float height);

    void paint (juce::Graphics&) override;
    void resized() override;
    void focusGained (FocusChangeType) override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    void timerCallback() override;
    void addKeys();
    void addField();
    void answerAtOnce (int button);
    void setSizeForText();
    juce::Rectangle<int> getTray() const;

    const ZTQuestion question;
    const std::function<void (int)> answered;
    std::unique_ptr<ZTPanelField> field;
    juce::TextLayout text;
    double progress = -1;

    JUCE_DECLARE_NON_COPYABLE (ZTPanel)
};
