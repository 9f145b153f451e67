#include "shell/StDiskInBackground.h"

#include "library/ZTSettingsStore.h"
#include "platform/app/ZTBackground.h"

#include <cstdio>

namespace
{
using Work = ZTFileOps::StDiskLater::Work;

void doInBackground (Work work)
{
    ZTBackground::wait (
        [work = std::move (work)]
        {
            if (! work())
                std::fputs (
                    "The disk did not take a file that the mixer has written. It is as it was before.\n",
                    stderr);
        });
}

/** The store has a "later" of its own. */
void doWithOwnFiles (int (*work) (void*), void* context)
{
    ZTFileOps::StDiskLater::run ([=] { return work (context) != 0; });
}
} // namespace

StDiskInBackground::StDiskInBackground() : later (doInBackground) { XRegSetDiskHelper (doWithOwnFiles); }
StDiskInBackground::~StDiskInBackground() { XRegSetDiskHelper (nullptr); }
