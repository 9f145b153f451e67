#pragma once

#include "window/Rack_DeckListener.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** A row or column of places to choose from. A press or a drag chooses; beside the last one it moves the window. */
class Rack_NavigatorBase : public Rack_Section, public Rack_MixerListener, public Rack_DeckListener
{
public:
    struct CEntry
    {
        int id;
        juce::String name;
        juce::Drawable* icon; ///< not owned
        int height;           ///< counts in a column
    };

    explicit Rack_NavigatorBase (Rack_Window&);

    void addItem (int id, const juce::String& name, juce::Drawable* icon);

    virtual bool isSelectedItem (int id) = 0;
    virtual void selectItem (int id) = 0;
    virtual void PaintItem (juce::Graphics&, float x, float y, float width, float height, const CEntry&,
                            bool selected) = 0;

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void SelectionChanged() override { repaint(); }
    void VidurevSelectionChanged() override { repaint(); }

protected:
    std::vector<CEntry> entries;

private:
    juce::Rectangle<int> getEntryBounds (size_t index) const;
    bool handleMouse (const juce::MouseEvent&);

    bool pressedOutside = false;
};
