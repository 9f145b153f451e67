#pragma once

#include "server/tree/ZTSrv_Maps.h"

/** Something that automation clients can have done. */
class JSrvr_Command
{
public:
    explicit JSrvr_Command (const juce::String& name) : mName (name) {}
    virtual ~JSrvr_Command() = default;

    virtual void getCommandInfo (juce::var& information) const;

    /** Returns 0 or a JSrvr_Status. */
    virtual int execute (const juce::var& input, juce::var& output) = 0;

    const juce::String& getName() const { return mName; }
    void setMaps (ZTSrv_Maps* maps) { mMaps = maps; }

protected:
    const juce::String mName;
    ZTSrv_Maps* mMaps = nullptr;
};

/** Presses the button that the input names under "path". Anything else that can be named is left alone. */
class JSrvr_Command_Click : public JSrvr_Command, private juce::Button::Listener
{
public:
    JSrvr_Command_Click() : JSrvr_Command ("click") {}

    void getCommandInfo (juce::var& information) const override;
    int execute (const juce::var& input, juce::var& output) override;

private:
    void buttonClicked (juce::Button* button) override;
};
