#pragma once

#include "ZTToolkit.h"

/** Announces one server on the local network, from initialize() until it is deleted. */
class Ntwk_Service
{
public:
    virtual ~Ntwk_Service() = default;

    /** The publisher of this platform. Without a discovery daemon it announces nothing, and nothing fails. */
    static std::unique_ptr<Ntwk_Service> create();

    /** Deletes the publisher, and waits for that unless the daemon hangs. */
    static void withdraw (std::unique_ptr<Ntwk_Service>);

    virtual void initialize (const juce::String& serviceType, const juce::String& serviceName, int port,
                             const juce::String& description) = 0;

    /** Whether the host's address changed since the service was announced. */
    virtual bool addressChanged() { return false; }

    /** The name people know the computer by; may be empty. */
    virtual juce::String GetComputerName() { return juce::SystemStats::getComputerName(); }
};
