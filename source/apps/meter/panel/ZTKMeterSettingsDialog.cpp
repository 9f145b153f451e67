/*
 * Puts the program's four pages behind tabs and passes updates to the page in front. The FireWire
 * tab is shown or hidden at the start and on each update, depending on whether a FireWire device
 * is present.
 */
#include "meter/panel/ZTKMeterSettingsDialog.h"

#include "meter/panel/ZTKConfigurationPanel.h"
#include "meter/panel/ZTKFirewirePanel.h"
#include "meter/panel/ZTKHelpAndSupportPanel.h"
#include "meter/panel/ZTKSystemInfoPanel.h"

ZTKMeterSettingsDialog::ZTKMeterSettingsDialog() : ZTKSettingsDialogBase ("ZTK Control Panel", 522, 574) {}

bool ZTKMeterSettingsDialog::Initialize()
{
    // Makes the tabs, without which AddPanel would drop the page and answer -1.
    ZTKSettingsDialogBase::Initialize();
    AddPanel ("System Info", std::make_unique<ZTKSystemInfoPanel>());
    AddPanel ("Configuration", std::make_unique<ZTKConfigurationPanel>());
    firewireTabIndex = AddPanel ("FireWire", std::make_unique<ZTKFirewirePanel>());
    AddPanel ("Help", std::make_unique<ZTKHelpAndSupportPanel>());
    CheckFireWireAvailablitiy();
    return true;
}

void ZTKMeterSettingsDialog::CheckFireWireAvailablitiy()
{
    SetPanelVisible (firewireTabIndex, ZTK2InfoRef()->FirewireDevicePresent());
}

void ZTKMeterSettingsDialog::Update()
{
    // Null for a page that takes no device updates, such as the help page.
    auto* page = dynamic_cast<ZTKSettingsDeviceUpdateCallback*> (GetCurrentContentComponent());
    CheckFireWireAvailablitiy();
    if (page != nullptr)
        page->UpdateControlsFromDevices (ZTK2InfoRef().get());
}

void ZTKMeterSettingsDialog::filesDropped (const juce::StringArray& files, int, int)
{
    // Only the first of several dropped files is loaded.
    if (! files.isEmpty())
        LoadZTFile (files[0]);
}
