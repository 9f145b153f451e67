#pragma once

#include "ZTToolkit.h"

class Rack_StaticText;
class Rack_TextButton;
class Rack_Window;

/** The panel of a dialog. It deletes its children. */
class Rack_DialogContent : public juce::Component
{
public:
    ~Rack_DialogContent() override { deleteAllChildren(); }
    void paint (juce::Graphics&) override;
};

/** A question that the user has to answer before the console goes on; what others do reaches it meanwhile. Make it, then
    run doModalLoop().

    Buttons and keys end it with exitModalState(). 0 stands for "cancelled", and is also the result of a dialog that was
    closed or ended in any other way.
*/
class Rack_Dialog : public juce::DialogWindow
{
public:
    /** The source may be null, or go while the dialog is open. */
    Rack_Dialog (juce::Component* source, const juce::String& title);
    ~Rack_Dialog() override;

    /** Makes the parts, adds them to the panel and sets the panel's size. */
    virtual void createViews() = 0;
    virtual int doModalLoop();

    /** Ends it once the present handler has returned. */
    void exitWithResult (int result);

    /** Places the header and answers the first free y below it. */
    int resizeHeader();
    void centerDialogContent();
    /** Null when the source is no window, or has gone. */
    Rack_Window* GetSrcRackWindow() const;

    void closeButtonPressed() override;
    bool escapeKeyPressed() override;
    /** Ctrl and a first letter press that button, as in every question. */
    bool keyPressed (const juce::KeyPress&) override;
    void visibilityChanged() override;
    void paintOverChildren (juce::Graphics&) override;
    juce::BorderSize<int> getBorderThickness() override { return {}; }
    juce::BorderSize<int> getContentComponentBorder() override { return {}; }

protected:
    Rack_DialogContent& getContent() const { return *content; }
    juce::Component* getSource() const { return source; }

    /** Gives the panel a part, and answers it. */
    template <typename Part>
    Part* add (Part* part)
    {
        content->addAndMakeVisible (part);
        return part;
    }

    /** A button of the bottom row; the default one is that which Return presses. */
    Rack_TextButton* addButton (const juce::String& text, bool isDefault, juce::Button::Listener&);

private:
    const juce::Component::SafePointer<juce::Component> source;
    Rack_DialogContent* content;
    Rack_StaticText* header = nullptr;

    JUCE_DECLARE_NON_COPYABLE (Rack_Dialog)
};
