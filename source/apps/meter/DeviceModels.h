#pragma once

/** The name of a model by the number that the driver's information has for it; null for an unknown one. */
const char* GetDeviceModelName (int cardType);
