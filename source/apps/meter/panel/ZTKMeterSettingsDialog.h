#pragma once

#include "meter/panel/ZTKSettingsDialogBase.h"

/** The control panel: the program's pages behind tabs. A file that is dropped on it is opened. */
class ZTKMeterSettingsDialog : public ZTKSettingsDialogBase, public juce::FileDragAndDropTarget
{
public:
    ZTKMeterSettingsDialog();

    bool Initialize() override;

    /** Shows what the units say now, and the FireWire page only while there is a use for it. */
    void Update() override;

    bool isInterestedInFileDrag (const juce::StringArray&) override { return true; }
    void filesDropped (const juce::StringArray& files, int x, int y) override;

private:
    void CheckFireWireAvailablitiy();

    int firewireTabIndex = -1;
};
