#pragma once

#include "platform/ZTFileOps.h"

/** While one exists, the message thread never waits for a disk, whatever request or timer makes it write a file or a setting.
    The disk gets it in the background. Who has to know waits for it there (ZTSrv_Server); for all others a line on standard
    error says when it was refused. */
class StDiskInBackground
{
public:
    StDiskInBackground();
    ~StDiskInBackground();

private:
    const ZTFileOps::StDiskLater later;
};
