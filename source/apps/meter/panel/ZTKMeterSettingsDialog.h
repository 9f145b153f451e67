#pragma once

#include "meter/panel/ZTKSettingsDialogBase.h"

/** The control panel: the program's pages behind tabs. */
class ZTKMeterSettingsDialog : public ZTKSettingsDialogBase
{
public:
    ZTKMeterSettingsDialog() : ZTKSettingsDialogBase ("ZTK Control Panel", 522, 574) {}
};
