#pragma once

#include "platform/ZTPrograms.h"
#include "plugins/Rack_RemoteInstance.h"
#include "shared/ZTForeignEditor.h"

/** A web page as an editor. The page is there only while it can be seen: a program of its own shows it. When that ends by
    itself, the instance gives up. */
class Rack_HTMLView : public ZTForeignEditor, private juce::Timer
{
public:
    Rack_HTMLView (Rack_RemoteInstance&, const juce::String& address, int width, int height);

    /** The page keeps its size. */
    void setScaleFactor (float) override {}

private:
    void showingChanged (bool isShowing) override;
    void timerCallback() override;

    Rack_RemoteInstance& instance;
    const juce::String address;
    std::unique_ptr<ZTPrograms::Companion> browser;
};
