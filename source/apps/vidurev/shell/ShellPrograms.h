#pragma once

#include "ZTToolkit.h"

/** The other programs that the engine works with. */
namespace ShellPrograms
{
/** True when the meter program was started; tells the user when it could not be. */
bool LaunchMeter();

/** Does nothing where the console shell program is not installed. Waits up to a second for it. */
void LaunchVidurevShellIfNotRunning();

/** Asks it to end and waits up to a second. */
void QuitVidurevShellIfRunning();

/** Brings all windows of this program to the front. */
void BringAppToFront();
} // namespace ShellPrograms
