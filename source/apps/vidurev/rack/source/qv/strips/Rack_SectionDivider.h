#pragma once

#include "window/Rack_Section.h"

class Rack_SectionDivider;

/** The title of a pane: a click zooms it. */
class Rack_SectionLabel : public juce::Label
{
public:
    explicit Rack_SectionLabel (Rack_SectionDivider* owner) : divider (owner) {}

    void mouseDown (const juce::MouseEvent&) override;

private:
    Rack_SectionDivider* divider;
};

/** A bar of one colour. */
class Rack_SectionSeparator : public juce::Component
{
public:
    explicit Rack_SectionSeparator (juce::Colour colourToUse) : colour (colourToUse) {}

    void paint (juce::Graphics& g) override { g.fillAll (colour); }

private:
    const juce::Colour colour;
};

/** Titled panes side by side. A click on a title gives its pane the whole width, and another one takes it back. */
class Rack_SectionDivider : public Rack_Section
{
public:
    explicit Rack_SectionDivider (Rack_Window&);

    /** The caller adds the content and owns it. Panes without a fixed width share what is left. */
    void addSection (const juce::String& title, juce::Component* content, int fixedWidth, bool canZoom);
    void clearSections();
    void zoomSection (juce::Label* title);
    int getAdjustableWidth() const;

    void resized() override;

private:
    struct CSection
    {
        std::unique_ptr<Rack_SectionLabel> label;
        juce::Component* content;
        std::unique_ptr<Rack_SectionSeparator> separator;
        int fixedWidth;
        bool canZoom;
    };

    std::vector<CSection> sections;
    const juce::Label* zoomed = nullptr;
    Rack_SectionSeparator topSeparator, bottomSeparator;
};
