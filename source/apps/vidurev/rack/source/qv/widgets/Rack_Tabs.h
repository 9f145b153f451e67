#pragma once

#include "widgets/Rack_Button.h"
#include "window/Rack_Section.h"

/** A row of tabs. When they don't fit, two arrows move it; when there is no room for two, it is a field with a menu. */
class Rack_Tabs : public Rack_Section, public juce::Button::Listener
{
public:
    explicit Rack_Tabs (Rack_Window&);

    void AddTab (int id, const juce::String& name);
    void ClearTabs();
    /** Empty when none is selected. */
    juce::String GetSelectedTabString();
    /** Where the last tab would end. */
    int GetTabsRight();
    void UpdateButtons();

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void buttonClicked (juce::Button*) override;

protected:
    virtual bool IsSelectedTab (int id) = 0;
    /** The user has chosen another tab. */
    virtual void SelectedTab (int id) = 0;
    virtual void PaintTabsBackground (juce::Graphics&, juce::Rectangle<int>);
    /** The line from the last tab to the right edge. */
    virtual void PaintRemainingTab (juce::Graphics&, int x);
    /** Answers how far the next tab is away. */
    virtual int PaintTab (juce::Graphics&, int x, const juce::String& name, bool selected);
    virtual void PaintPopup (juce::Graphics&);
    virtual int GetTabWidth() { return 80; }

    int selectedColour = 44; ///< a number of the look-and-feel's
    int leftOffset = 0;

private:
    struct Tab
    {
        int id;
        juce::String name;
    };

    bool allFit();
    int numShownWithArrows();
    bool areTabsShown();
    void selectTabAt (int x);
    void showMenu();

    std::vector<Tab> tabs;
    Rack_Button leftArrow, rightArrow;
    int firstVisible = 0;
};
