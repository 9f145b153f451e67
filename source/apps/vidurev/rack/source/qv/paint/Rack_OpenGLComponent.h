#pragma once

#include "ZTToolkit.h"

/** The root of a window that a graphics card can draw. Without one the software painter does. */
class Rack_OpenGLComponent : public juce::Component
{
public:
    void EnableOpenGL() {}
    void DisableOpenGL() {}

    /** Null while the window is drawn in software. */
    juce::OpenGLContext* GetOpenGLContext() const { return nullptr; }
};
