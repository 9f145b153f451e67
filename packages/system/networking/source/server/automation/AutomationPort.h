#pragma once

#include "server/automation/JSrvr_Command.h"

/** Serves the windows and components of this program to tests, on this computer only, as long as the answer is kept. Null
    unless $ZT_AUTOMATION_PORT names a port that can be had. Only builds with tests have it. A program may have something of
    its own to tell them. */
std::shared_ptr<void> OpenAutomationPort (std::unique_ptr<JSrvr_Command> ownCommand = nullptr);
