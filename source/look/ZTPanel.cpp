#include "look/ZTPanel.h"

#include "look/ZTFileList.h"
#include "look/ZTFrame.h"
#include "look/ZTPanelField.h"
#include "look/ZTShade.h"
#include "paint/ZTPaint.h"
#include "paint/ZTTypefaces.h"
#include "platform/app/KeyboardGuard.h"
#include "platform/app/ZTCapitals.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTTyping.h"

using ZTPalette::colour;

namespace
{
constexpr juce::juce_wchar opensSession = 'O'; ///< with Ctrl, in the console
constexpr float titleSize = 17, textSize = 15;
constexpr int minWidth = 320, textSides = 20, lineOfText = 40, fieldHeight = ZTPanelField::height,
              barHeight = 16;

/** How wide a text may become before the panel would be higher than this. */
constexpr int widths[] = { minWidth, 480, 640, 800 }, highestText = 320;

/** The text with names in quotes that no line breaks, unless they are longer than one. */
juce::String withWholeNames (const juce::String& text, float width)
{
    auto parts = juce::StringArray::fromTokens (text, "\"", {});
    for (int i = 1; i < parts.size() - 1; i += 2)
        if (ZTPanel::getFont (textSize).getStringWidthFloat (parts[i]) < 0.9f * width)
            parts.set (i, parts[i].replaceCharacter (' ', 0xa0));
    return parts.joinIntoString ("\"");
}

/** A word that is wider than a line goes on in the next one, after a slash where there is one. */
juce::String withBrokenWord (const juce::String& word, float width)
{
    const auto font = ZTPanel::getFont (textSize);
    const auto fits = [&] (int length)
    {
        return (float) length * textSize < width // most words are
               || font.getStringWidthFloat (word.substring (0, length).trimEnd()) < width;
    };
    if (fits (word.length()))
        return word;

    int end = 1;
    for (int tooLong = word.length(); tooLong - end > 1;)
    {
        const int middle = (end + tooLong) / 2;
        (fits (middle) ? end : tooLong) = middle;
    }
    if (const int slash = word.substring (0, end).lastIndexOfChar ('/'); slash > 0)
        end = slash + 1;
    return word.substring (0, end) + "\n" + withBrokenWord (word.substring (end), width);
}

juce::String withBrokenWords (const juce::String& text, float width)
{
    juce::String words;
    for (int start = 0; start < text.length();)
    {
        const int blank = text.indexOfAnyOf (" \n", start);
        const int end = blank < 0 ? text.length() : blank + 1;
        words << withBrokenWord (text.substring (start, end), width);
        start = end;
    }
    return words;
}

juce::TextLayout layOut (const juce::String& text, int width)
{
    auto widest = (float) (width - 2 * textSides);
    const auto whole = withWholeNames (text, widest), broken = withBrokenWords (whole, widest);
    juce::AttributedString string (broken);
    string.setFont (ZTPanel::getFont (textSize));
    string.setColour (colour (ZTRole::value));
    string.setJustification (juce::Justification::centred);

    // No line with a single word: as narrow as it can be without another line.
    juce::TextLayout layout;
    layout.createLayout (string, widest);
    for (constexpr float step = 10; widest > 2 * step;)
    {
        juce::TextLayout narrower;
        narrower.createLayout (string, widest -= step);
        if (narrower.getNumLines() != layout.getNumLines() || withBrokenWords (whole, widest) != broken)
            break;
        layout = std::move (narrower);
    }
    return layout;
}

struct Windows : ZTDialogs::Windows
{
    std::unique_ptr<juce::Component> makePanel (const ZTQuestion& question,
                                                ZTDialogs::Answered answered) const override
    {
        return std::make_unique<ZTPanel> (question, std::move (answered));
    }

    std::unique_ptr<juce::Component> makeFileList (const ZTFileQuestion& question,
                                                   ZTDialogs::Chosen chosen) const override
    {
        return std::make_unique<ZTFileList> (question, std::move (chosen));
    }

    std::shared_ptr<void> dress (juce::Component& dialog, bool dimsOthers) const override
    {
        ZTFrame::cutCorners (dialog);
        return dimsOthers ? std::make_shared<ZTShade::OfOthers> (dialog) : nullptr;
    }
};
} // namespace

void ZTPanel::install()
{
    ZTDialogs::setWindows (std::make_unique<Windows>());
    ZTTyping::watch();
    KeyboardGuard::install();
}

juce::Font ZTPanel::getFont (float height) { return { ZTTypefaces::mainFamily, "Bold", height }; }

ZTPanel::ZTPanel (const ZTQuestion& q, std::function<void (int)> whenAnswered)
    : ZTPanelWithKeys (q.title, q.isOfSomebodyElse), question (q), answered (std::move (whenAnswered))
{
    setDescription (question.text);
    addKeys();
    if (! question.field.getValue().isVoid())
        addField();
    setSizeForText();
    if (question.progress != nullptr)
        startTimerHz (25);
}

ZTPanel::~ZTPanel() = default;

void ZTPanel::addKeys()
{
    const auto add = [this] (int index) {
        addKey (question.buttons[index], index == question.defaultButton,
                [this, index] { answered (index); });
    };
    for (int i = 0; i < question.buttons.size(); ++i)
        if (i != question.defaultButton)
            add (i);
    if (juce::isPositiveAndBelow (question.defaultButton, question.buttons.size()))
        add (question.defaultButton);
}

void ZTPanel::addField()
{
    field = std::make_unique<ZTPanelField> (question.field.toString());
    field->onTextChange = [this, value = question.field]() mutable
    {
        value = field->getText();
        ZTDialogs::hasBeenUsed (*this);
    };
    addAndMakeVisible (*field);
}

//======================================================================================================================
void ZTPanel::setSizeForText()
{
    int width = juce::jmax (minWidth, getNumKeys() * 90 + 10, getWidthOfKeys() + 10);
    for (const int wider : widths)
    {
        width = juce::jmax (width, wider);
        text = layOut (question.text, width);
        if (text.getHeight() <= highestText)
            break;
    }

    // A line has room to breathe, but not each of many.
    const int lines = juce::roundToInt (getFont (textSize).getStringWidthFloat (question.text)) / 300;
    int height = juce::jmax (lineOfText * juce::jmin (lines + 1, 4), (int) std::ceil (text.getHeight()) + 24);
    if (field != nullptr)
        height += fieldHeight + gap;
    if (question.progress != nullptr)
        height += barHeight + 2 * gap;
    setSize (width, headerHeight + gap + height + gap + (getNumKeys() == 0 ? gap : keyHeight));
}

juce::Rectangle<int> ZTPanel::getTray() const
{
    return getLocalBounds()
        .withTrimmedTop (headerHeight + gap)
        .withTrimmedBottom (getNumKeys() == 0 ? gap : keyHeight);
}

void ZTPanel::resized()
{
    placeKeys();
    if (field != nullptr)
        field->setBounds (getTray().removeFromBottom (fieldHeight + 2 * gap).reduced (10, gap));
}

//======================================================================================================================
void ZTPanel::paintGround (juce::Graphics& g, juce::Rectangle<int> panel, bool hasKeys)
{
    g.setColour (colour (ZTRole::strip));
    g.fillRect (panel);
    auto tray = panel.withTrimmedBottom (hasKeys ? keyHeight : gap);
    g.setColour (colour (ZTRole::column));
    g.fillRect (tray.removeFromTop (headerHeight));
    ZTPaint::grooveAcross (g, tray.removeFromTop (2).toFloat());
    ZTPaint::tray (g, tray.withTrimmedTop (gap - 2).toFloat().reduced (5, 2));
}

void ZTPanel::paintTitle (juce::Graphics& g, juce::Rectangle<int> header, const juce::String& title,
                          bool isWarning)
{
    const auto capitals = ZTCapitals (title);
    const auto font = getFont (titleSize);
    auto area = header.reduced (textSides / 2, 0);
    if (isWarning)
    {
        constexpr int sign = 20, air = 8;
        const int width = juce::jmin (area.getWidth(), font.getStringWidth (capitals) + sign + air);
        area = area.withSizeKeepingCentre (width, area.getHeight());
        const auto place = area.removeFromLeft (sign).withSizeKeepingCentre (sign, sign).toFloat();
        area.removeFromLeft (air);
        g.setColour (colour (ZTRole::engaged));
        g.fillEllipse (place);
        g.setColour (ZTPalette::textOn (ZTRole::engaged));
        g.setFont (font.withHeight (16));
        g.drawText ("!", place, juce::Justification::centred, false);
    }
    g.setColour (colour (ZTRole::value));
    g.setFont (font);
    g.drawFittedText (capitals, area, juce::Justification::centred, 1, 0.7f);
}

void ZTPanel::paint (juce::Graphics& g)
{
    paintGround (g, getLocalBounds(), getNumKeys() != 0);
    paintHeader (g, getLocalBounds().removeFromTop (headerHeight), question.isWarning);

    auto area = getTray();
    if (field != nullptr)
        area.removeFromBottom (fieldHeight + gap);
    if (question.progress != nullptr)
    {
        const auto bar =
            area.removeFromBottom (barHeight + 3 * gap).withHeight (barHeight).toFloat().reduced (20, 4);
        ZTPaint::well (g, bar.expanded (1), ZTRole::wellInTray);
        const auto part = bar.getWidth() / 4;
        const auto moved =
            (float) (juce::Time::getMillisecondCounter() % 1500) / 1500 * (bar.getWidth() - part);
        g.setColour (colour (ZTRole::chosen));
        g.fillRect (progress < 0 ? bar.withWidth (part).translated (moved, 0)
                                 : bar.withWidth (bar.getWidth() * (float) juce::jmin (1.0, progress)));
    }
    text.draw (g, area.toFloat().withSizeKeepingCentre (
                      text.getWidth(), juce::jmin (text.getHeight(), (float) area.getHeight())));
}

void ZTPanel::timerCallback()
{
    if (! isVisible()) // closed: whoever knows how far it is may have gone
        return;

    progress = question.progress();
    repaint (getTray());
}

//======================================================================================================================
void ZTPanel::focusGained (FocusChangeType)
{
    if (field != nullptr)
        field->grabKeyboardFocus();
}

bool ZTPanel::keyPressed (const juce::KeyPress& key)
{
    const auto modifiers = key.getModifiers().withoutMouseButtons();
    if (modifiers == juce::ModifierKeys::commandModifier)
    {
        // With Ctrl the key's text is a control code.
        const auto letter = juce::CharacterFunctions::toUpperCase (juce::juce_wchar (key.getKeyCode()));
        if (question.isAnswerKept && letter == opensSession)
            return false;
        for (int i = 0; i < question.buttons.size(); ++i)
            if (ZTCapitals (question.buttons[i]).startsWithChar (letter))
            {
                answerAtOnce (i);
                return true;
            }
        return false;
    }
    if (modifiers != juce::ModifierKeys() || question.buttons.isEmpty())
        return false;

    if (key.isKeyCode (juce::KeyPress::returnKey))
        answered (question.defaultButton);
    else if (key.isKeyCode (juce::KeyPress::escapeKey))
        answerAtOnce (question.escapeButton);
    else
        return false;
    return true;
}

/** With a key that hardly means anything else. */
void ZTPanel::answerAtOnce (int button)
{
    if (! question.isAnswerKept)
        ZTDialogs::hasBeenUsed (*this);
    answered (button);
}
