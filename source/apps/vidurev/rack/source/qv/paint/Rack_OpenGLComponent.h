#pragma once

#include "ZTToolkit.h"

class Rack_OpenGLRenderer;

/** The root of a window that a graphics card can draw. Where there is none, or none that works, the window is drawn in
    software like any other.

    A frame is presented by repainting this component. Its content keeps its own picture, so that costs little. After the
    last change three more are presented, then nothing runs but a look at the meters, 13 times a second.
*/
class Rack_OpenGLComponent : public juce::Component
{
public:
    Rack_OpenGLComponent();
    ~Rack_OpenGLComponent() override;

    void EnableOpenGL();
    void DisableOpenGL();

    /** Null while the window is drawn in software. */
    juce::OpenGLContext* GetOpenGLContext() const { return context.get(); }

    /** What belongs to the context that is current; null without one. */
    static Rack_OpenGLRenderer* GetCurrentRenderer (juce::OpenGLContext*);

    /** Told when the kept picture of the content has become invalid somewhere. */
    void ContentRepainted();

    /** Calls the hooks of Rack_PaintHooks while a graphics card draws. */
    void paintOverChildren (juce::Graphics&) override;

private:
    class FrameClock;

    void CreateContext();
    void DestroyContext();

    std::shared_ptr<juce::OpenGLContext> context;
    std::shared_ptr<Rack_OpenGLRenderer> renderer;
    std::unique_ptr<FrameClock> clock;
    bool isRefused = false; ///< by the card, for this window

    JUCE_DECLARE_NON_COPYABLE (Rack_OpenGLComponent)
};
