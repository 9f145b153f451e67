/*
 * Keeps the set of paths that one listener follows and enters each in its client's table as well.
 * Requests pass straight through to the client. Updates come back through handleUpdatePath(),
 * which calls updatePath() at once or, with the path timer on, keeps them until the period ends.
 */
#include "client/ZTClnt_PathListener.h"

#include "client/ZTClnt_Client.h"

ZTClnt_PathListener::ZTClnt_PathListener (ZTClnt_Application& app) : ZTClnt_ApplicationRef (app)
{
    getClient()->registerPathListener (this);
}

ZTClnt_PathListener::~ZTClnt_PathListener()
{
    removePaths();
    getClient()->unregisterPathListener (this);
}

void ZTClnt_PathListener::updatePaths (std::map<juce::String, juce::var>& updates)
{
    for (auto& [path, value] : updates)
        updatePath (path, value, {});
}

void ZTClnt_PathListener::setClient (int index)
{
    if (index == clientIndex)
        return;

    removePaths();
    // Done before clientIndex changes, since getClient() goes by it and would already give the new
    // client.
    getClient()->unregisterPathListener (this);
    clientIndex = index;
    getClient()->registerPathListener (this);
}

void ZTClnt_PathListener::addPath (const juce::String& path, ZTClnt_ESubscribe subscribe)
{
    if (path.isEmpty())
        return;

    paths.insert (path);
    getClient()->addPathListener (path, this, subscribe);
}

void ZTClnt_PathListener::setPath (const juce::String& path)
{
    const auto next = path; // it may be one of those that go
    removePaths();
    addPath (next, kSubscribe);
}

void ZTClnt_PathListener::removePath (const juce::String& path)
{
    // The copy outlives the erase, in case the path refers to the very element that goes.
    if (const auto gone = path; paths.erase (gone) != 0)
        getClient()->removePathListener (gone, this);
}

void ZTClnt_PathListener::removePaths()
{
    // The member is emptied first, so no call made from here can change the set being walked.
    for (auto& path : std::exchange (paths, {}))
        getClient()->removePathListener (path, this);

    cachedUpdates.clear();
    timer.stopTimer();
}

void ZTClnt_PathListener::getValue (const juce::String& path) { getClient()->getValue (path); }

void ZTClnt_PathListener::setValue (const juce::String& path, const juce::var& value, bool echo)
{
    getClient()->setValue (path, value, echo);
}

void ZTClnt_PathListener::postCommand (const juce::String& path, const juce::var& arguments)
{
    getClient()->postCommand (path, arguments);
}

void ZTClnt_PathListener::emulateSetValue (const juce::String& path, const juce::var& value)
{
    getClient()->emulateSetValue (path, value);
}

void ZTClnt_PathListener::setupPathTimer (bool enabled, int periodMs)
{
    timerEnabled = enabled;
    timerPeriod = periodMs;
}

void ZTClnt_PathListener::handleCachedData()
{
    // Taken out first, so that updates arriving during delivery are collected anew.
    auto updates = std::exchange (cachedUpdates, {});
    updatePaths (updates);
}

void ZTClnt_PathListener::handleUpdatePath (const juce::String& path, const juce::var& data,
                                            const juce::var& parameters)
{
    if (! timerEnabled || timerPeriod < 1)
        return updatePath (path, data, parameters);

    // The values 1, 2, 3 within one period deliver only 3. The parameters aren't kept;
    // updatePaths() passes none.
    cachedUpdates[path] = data;

    // Further updates don't restart the period, so a steady stream can't put delivery off.
    if (! timer.isTimerRunning())
        timer.startTimer (timerPeriod);
}

void ZTClnt_PathListener::ZTClnt_PathListenerTimer::timerCallback()
{
    // Stopped before delivery, so that an update arriving meanwhile can start it again.
    stopTimer();
    listener.handleCachedData();
}
