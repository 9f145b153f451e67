#pragma once

#include "ZTToolkit.h"

/** A dialog, in the hand of whoever has opened it. Copies stand for the same one, and may be kept longer than it is there.
    Message thread only. */
class ZTOpenDialog
{
public:
    /** None. */
    ZTOpenDialog() = default;

    /** Takes this dialog away, and no other. Nobody gets an answer any more. */
    void close();

    bool isOpen() const;

private:
    friend class ZTDialogs;
    class Shown;
    class All;

    explicit ZTOpenDialog (const std::shared_ptr<Shown>& s) : shown (s) {}

    std::weak_ptr<Shown> shown;
};
