#pragma once

#include "paint/Rack_Painter.h"

/** The painter that the console installs: it draws in software wherever no graphics card does. */
class Rack_OpenGLPainter : public Rack_Painter
{
};
