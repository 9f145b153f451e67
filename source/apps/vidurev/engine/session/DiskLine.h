#pragma once

#include <functional>

/** The one line of all who need the user's disk, which may take its time.

    Each has his turn when all before him are done and the disk answers. Who opens a file steps aside until it is read: only
    his own next requests wait for that, and others' that open one. Nobody else waits. When nobody is in line and the disk
    answers, all of it is done at once; so is what somebody needs in his own turn.

    Whoever's request is being worked on stands there (ZTSrv_Client::current()), and it is his again in his turn. Message thread
    only.
*/
class DiskLine
{
public:
    struct Request
    {
        std::function<void()> carryOut;

        /** Notes what is to be saved, as it is now. Behind his own request that changes the mix, he means the new one. */
        std::function<void()> take{};

        /** Reads the file that is to be opened, on another thread. */
        std::function<void()> read{};

        bool changesMix = false;
    };

    /** False when it has to wait. */
    static bool join (Request);

    /** Whether whoever is at work now waits for a turn. */
    static bool hasClient();

    /** Calls the function when whoever is at work now may ask for more: with his last turn, or after a moment. What he saves
        is held until then, so who has much in line waits until some of it is done. */
    static void whenClientMayGoOn (std::function<void()>);

    /** For a program that ends: waits for the disk, and carries out what would else be lost. From then on nobody waits in
        line. */
    static void finish();

    DiskLine() = delete;
};
