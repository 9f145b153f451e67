#pragma once

#include <memory>

/** Serves the windows and components of this program to tests, on this computer only, as long as the answer is kept. Null
    unless $ZT_AUTOMATION_PORT names a port that can be had. Only builds with tests have it. */
std::shared_ptr<void> OpenAutomationPort();
