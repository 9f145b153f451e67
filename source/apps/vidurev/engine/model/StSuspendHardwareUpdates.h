#pragma once

#include "engine/model/CMxBase.h"

/** While one lives, sets of the object are not sent to the hardware: it has the value already. */
class StSuspendHardwareUpdates
{
public:
    explicit StSuspendHardwareUpdates (CMxBase& object)
        : m_object (object), m_wasSuspended (object.AreHardwareUpdatesSuspended())
    {
        m_object.SetHardwareUpdatesSuspended (true);
    }

    ~StSuspendHardwareUpdates() { m_object.SetHardwareUpdatesSuspended (m_wasSuspended); }

private:
    CMxBase& m_object;
    const bool m_wasSuspended;

    JUCE_DECLARE_NON_COPYABLE (StSuspendHardwareUpdates)
};
