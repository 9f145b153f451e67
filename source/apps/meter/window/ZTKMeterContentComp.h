#pragma once

#include "meter/window/ZTKDeviceMeterPanel.h"

/** What the meter window holds: the load of all units, or a message that says why there is none. It is built anew when
    units come or go. */
class ZTKMeterContentComp : public juce::Component, private juce::ChangeListener
{
public:
    ZTKMeterContentComp();
    ~ZTKMeterContentComp() override;

    /** Shows what there is now, in the height that this needs. */
    bool Initialize();

    /** Passes the loads on. What is wrong with the driver may change too. */
    void Update();

    void paint (juce::Graphics&) override;

private:
    void changeListenerCallback (juce::ChangeBroadcaster*) override;

    /** The driver's status while no unit is there; nothing while one is. */
    static std::optional<ZTK2Status> GetProblem (CZTK2Info&);
    std::unique_ptr<ZTKDeviceMeterPanel> MakeMessage (ZTK2Status) const;

    std::unique_ptr<ZTK2InfoRef> info;
    std::optional<ZTK2Status> shownProblem;
    std::unique_ptr<ZTKDeviceMeterPanel> panel;

    JUCE_DECLARE_NON_COPYABLE (ZTKMeterContentComp)
};
