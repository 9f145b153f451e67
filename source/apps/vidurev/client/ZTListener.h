#pragma once

#include <set>

class ZTBroadcaster;

/** Someone who is told of changes. It and its broadcasters may go in any order: whoever goes first leaves the
    other. */
class ZTListener
{
public:
    ZTListener() = default;
    virtual ~ZTListener();

    void AddBroadcaster (ZTBroadcaster* broadcaster);
    void RemoveBroadcaster (ZTBroadcaster* broadcaster);

    const std::set<ZTBroadcaster*>& getBroadcasters() const { return broadcasters; }

private:
    friend class ZTBroadcaster;

    std::set<ZTBroadcaster*> broadcasters;

    ZTListener (const ZTListener&) = delete;
    ZTListener& operator= (const ZTListener&) = delete;
};
