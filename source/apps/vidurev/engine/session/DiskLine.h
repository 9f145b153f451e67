#pragma once

#include <functional>

/** The one line of all who need the user's disk, which may take its time.

    Each has his turn when all before him are done and the disk answers: with a quick disk, at once. Who opens a file steps aside
    until it is read: only his own next requests wait for that, and others' that open one. Nobody else waits, and the message
    thread for nobody.

    Whoever's request is being worked on stands there (ZTSrv_Client::current()), and it is his again in his turn. Message thread
    only.
*/
class DiskLine
{
public:
    using Work = std::function<void()>;

    struct Request
    {
        /** On the message thread. What another one can write or read before doesn't belong here: the disk may fall silent at any
            moment. */
        Work carryOut;

        /** Notes what is to be saved, as it is now. Behind his own request that changes the mix, he means the new one. What it
            returns writes that on another thread, or does there what else takes the disk its time. */
        std::function<Work()> take{};

        /** Reads the file that is to be opened, on another thread. */
        Work read{};

        bool changesMix = false;

        /** The end of the program. All that is saved before comes first, also behind a file that is still being read. */
        bool isLast = false;
    };

    /** What somebody needs in his own turn comes right behind that. False when it isn't done yet. */
    static bool join (Request);

    /** Whether whoever is at work now has a request in line. */
    static bool hasClient();

    /** Calls the function when whoever is at work now may ask for more: with his last turn, or after a moment. What he saves
        is held until then, so who has much in line waits until some of it is done. */
    static void whenClientMayGoOn (Work);

    /** For a program without a message loop, as when its display has gone: waits for the disk, and carries out what would else
        be lost. From then on nobody waits in line. */
    static void finish();

    DiskLine() = delete;
};
