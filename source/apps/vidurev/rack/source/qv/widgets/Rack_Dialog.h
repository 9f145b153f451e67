#pragma once

#include "ZTToolkit.h"

class Rack_StaticText;
class Rack_Window;

/** The panel of a dialog. */
class Rack_DialogContent : public juce::Component
{
public:
    void paint (juce::Graphics&) override;
};

/** A question that the user has to answer before the window that asks goes on. Changes by others reach the console
    meanwhile. Make it, then run doModalLoop(). */
class Rack_Dialog : public juce::DialogWindow
{
public:
    /** The result of a dialog that was closed, or that nobody could see. */
    static constexpr int none = -1;

    /** The source may be null, or go while the dialog is open. */
    Rack_Dialog (juce::Component* source, const juce::String& title);
    ~Rack_Dialog() override;

    /** Makes the parts and sets the panel's size. */
    virtual void createViews() = 0;

    /** Shows it and waits for the result: what a button or key has set, else `none`. */
    virtual int doModalLoop();

    /** Ends it once the present handler has returned. Null is allowed. */
    static void exitWithResult (Rack_Dialog*, int result);
    void exitWithResult (int result) { exitWithResult (this, result); }

    /** Places the header and answers the first free y below it. */
    int resizeHeader();
    void centerDialogContent();
    Rack_Window* GetSrcRackWindow() const;

    void closeButtonPressed() override;
    bool escapeKeyPressed() override;

protected:
    /** The panel; all parts are its children and belong to it. */
    Rack_DialogContent& getContent() { return *content; }
    juce::Component* getSource() const { return source; }

private:
    const juce::Component::SafePointer<juce::Component> source;
    Rack_DialogContent* content;
    Rack_StaticText* header = nullptr;

    JUCE_DECLARE_NON_COPYABLE (Rack_Dialog)
};
