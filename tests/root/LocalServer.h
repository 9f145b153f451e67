#pragma once

#include "server/mixer/CMxNtwk_Server.h"
#include <gtest/gtest.h>

/** Serves the mixer on a free port of this machine. */
class LocalServer : public CMxNtwk_Server
{
public:
    LocalServer()
    {
        setBindAddress ("127.0.0.1");
        EXPECT_TRUE (initializeServer ("_test._tcp.", "Test", 0, {}, false));
        ZTSrv_Server::startNetworking();
    }

    ~LocalServer() override { shutdown(); }
};
