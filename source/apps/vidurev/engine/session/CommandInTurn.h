#pragma once

#include "engine/model/ObjectCommand.h"
#include "engine/session/DiskLine.h"

/** A command, or what saves like one, in the line for the disk. Message thread only. */
namespace CommandInTurn
{
using Begin = std::function<ObjectCommand::Rest()>;

/** @param run carries out the end of the command, and answers who has posted it. Meanwhile ZTFileOps::StDiskLater hears what
               the disk still has to take. */
DiskLine::Request make (Begin, std::function<void (const ObjectCommand::Finish&)> run, bool changesMix);

/** Joins the line for the user at this computer, who waits for no answer. */
void join (Begin, bool changesMix, std::function<void (bool isDone)> told = {});

/** A command that he has chosen in a menu. */
void post (const char* name);
} // namespace CommandInTurn
