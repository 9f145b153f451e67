/*
 * Lays titled panes out from left to right, with a line after each, and lets one of them take the
 * whole width. The title label doubles as the identity of its pane: a click passes the label to
 * zoomSection(), which stores it in zoomed and lays out again, and resized() shows only the pane
 * whose label matches. Adding or clearing panes does no layout, so a resized() has to follow.
 */
#include "strips/Rack_SectionDivider.h"

#include "paint/Rack_LookAndFeel.h"

namespace
{
constexpr auto titleHeight = 38, lineWidth = 2;
constexpr ERackColor lineColour = 33;
constexpr ERackFont titleFont = 9;
} // namespace

void Rack_SectionLabel::mouseDown (const juce::MouseEvent&) { divider->zoomSection (this); }

Rack_SectionDivider::Rack_SectionDivider (Rack_Window& window)
    : Rack_Section (window), topSeparator (GetRackLookAndFeel()->getColor (lineColour)),
      bottomSeparator (GetRackLookAndFeel()->getColor (lineColour))
{
    addAndMakeVisible (topSeparator);
    addChildComponent (bottomSeparator);
}

void Rack_SectionDivider::addSection (const juce::String& title, juce::Component* content, int fixedWidth,
                                      bool canZoom)
{
    auto label = std::make_unique<Rack_SectionLabel> (this);
    label->setText (title, juce::dontSendNotification);
    label->setFont (GetRackLookAndFeel()->getFont (titleFont, juce::Font::bold));
    label->setJustificationType (juce::Justification::centred);
    addAndMakeVisible (*label);

    auto separator = std::make_unique<Rack_SectionSeparator> (GetRackLookAndFeel()->getColor (lineColour));
    addAndMakeVisible (*separator);
    sections.push_back ({ std::move (label), content, std::move (separator), fixedWidth, canZoom });
}

void Rack_SectionDivider::clearSections()
{
    // Has to go together with the labels: a pointer left over would match no new label, and
    // resized() would then hide every pane. The contents are not deleted here, only the labels and
    // separators.
    zoomed = nullptr;
    sections.clear();
}

void Rack_SectionDivider::zoomSection (juce::Label* title)
{
    const auto isOfTitle = [title] (const CSection& section) { return section.label.get() == title; };
    const auto found = std::find_if (sections.begin(), sections.end(), isOfTitle);
    zoomed = zoomed == nullptr && found != sections.end() && found->canZoom ? title : nullptr;
    // Called directly, because the divider's own size has not changed and JUCE would not call it.
    resized();
}

int Rack_SectionDivider::getAdjustableWidth() const
{
    // The last pane needs no line inside the divider, so one line width is added back. With a
    // width of 1000 and panes of 200, 0 and 0, the room is 1002 - 202 - 2 - 2 = 796, which gives
    // each sharer 398.
    auto room = getWidth() + lineWidth;
    auto sharers = 0;
    for (const auto& section : sections)
    {
        room -= section.fixedWidth + lineWidth;
        sharers += section.fixedWidth == 0 ? 1 : 0;
    }
    return room / std::max (1, sharers);
}

void Rack_SectionDivider::resized()
{
    topSeparator.setBounds (0, titleHeight, getWidth(), lineWidth);
    bottomSeparator.setBounds (0, getHeight() - lineWidth, getWidth(), lineWidth);

    auto x = 0;
    for (const auto& section : sections)
    {
        const auto isShown = zoomed == nullptr || zoomed == section.label.get();
        for (auto* part : std::initializer_list<juce::Component*>{ section.label.get(), section.content,
                                                                   section.separator.get() })
            part->setVisible (isShown);
        // Leaves x alone, so a zoomed pane starts at 0 wherever it stands in the row.
        if (! isShown)
            continue;

        const auto own = section.fixedWidth != 0 ? section.fixedWidth : getAdjustableWidth();
        const auto width = zoomed != nullptr ? getWidth() : own;
        section.label->setBounds (x, 0, width, titleHeight);
        section.content->setBounds (x, titleHeight + lineWidth, width, getHeight() - titleHeight - lineWidth);
        section.separator->setBounds (x + width, 10, lineWidth, getHeight() - 10);
        x += width + lineWidth;
    }
}
