/*
 * Supplies a navigator with page tabs: the entries, their look and the link to the window's page.
 * Layout and mouse handling stay in the base class.
 */
#pragma once

#include "inserts/Rack_NavigatorBase.h"

/** The tabs of a window that shows all pages itself. */
class Rack_PageNavigator : public Rack_NavigatorBase
{
public:
    explicit Rack_PageNavigator (Rack_Window&);

    void createEntries();

    void paint (juce::Graphics&) override;
    /* The constructor leaves the list empty; a layout fills it. */
    void resized() override { createEntries(); }
    bool isSelectedItem (int page) override;
    void selectItem (int page) override;
    void PaintItem (juce::Graphics&, float x, float y, float width, float height, const CEntry&,
                    bool selected) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void HasSoundCheckChanged() override { createEntries(); }
    /* Updates the window's title and leaves the tabs alone. */
    void ChannelNameChanged (EChannelArea, int channel) override;

private:
    Rack_Background background{ "Meter-Bridge-Background" }, panel{ "Meter-Bridge-Panel" };
};
