#pragma once

#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** The cell of the information bridge that names the current snapshot, in italics while there are unsaved changes. */
class Rack_SnapshotInfo : public Rack_Section, public Rack_MixerListener
{
public:
    explicit Rack_SnapshotInfo (Rack_Window&);

    juce::String GetSnapshotName();
    /** What a snapshot's path in the mixer shows of it. */
    static juce::String GetDisplayedName (const juce::String& path);

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void SessionDirtyChanged() override { repaint(); }
    void SnapshotChanged() override { repaint(); }
};
