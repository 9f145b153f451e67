#pragma once

#include "engine/commands/CMxPostCommand.h"

/** The commands that only clients use, by what they are about. Each function makes one of each. */
namespace PostCommands
{
using List = std::vector<std::unique_ptr<CMxPostCommand>>;

void addSessionCommands (List&);
void addSnapshotCommands (List&);
void addPresetCommands (List&);
void addIOMapPresetCommands (List&);
void addEditingCommands (List&);
void addWindowCommands (List&);
void addDeviceCommands (List&);
void addHardwareTestCommands (List&);

/** Adds a new instance of each class. */
template <typename... Commands>
void add (List& list)
{
    (list.push_back (std::make_unique<Commands>()), ...);
}
} // namespace PostCommands
