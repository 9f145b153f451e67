#pragma once

#include "plugins/Rack_EditorPlugIns.h"

/** The editing commands of the application; all its windows share one. */
class Rack_Editor : public Rack_EditorPlugIns
{
public:
    using Rack_EditorPlugIns::Rack_EditorPlugIns;
};
