#include "server/automation/AutomationPort.h"

#include "server/automation/JSrvr_Root.h"
#include "server/automation/JSrvr_Server.h"

std::shared_ptr<void> OpenAutomationPort (std::unique_ptr<JSrvr_Command> ownCommand)
{
    const auto text = juce::SystemStats::getEnvironmentVariable ("ZT_AUTOMATION_PORT", {});
    const auto port = text.getIntValue();
    if (text.isEmpty())
        return nullptr;

    if (port < 1 || port > 65535)
    {
        std::fprintf (stderr, "ZT_AUTOMATION_PORT=%s is no port; nothing is served to tests.\n",
                      text.toRawUTF8());
        return nullptr;
    }

    const std::shared_ptr<JSrvr_Server> server (new JSrvr_Server (port, false),
                                                [] (JSrvr_Server* s)
                                                {
                                                    s->shutdown();
                                                    delete s;
                                                });
    server->setBindAddress ("127.0.0.1");
    if (! server->initialize())
        return nullptr;

    JSrvr_Root::get (*server->getMaps()).insertCommand (std::move (ownCommand));
    return server;
}
