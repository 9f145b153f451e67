#pragma once

#include "interface/ZTK2Records.h"

/** What the type code of a device information record says about a unit. */
namespace DeviceTypes
{
/** Units with audio inputs and outputs and a DSP mixer. */
bool IsAudioInterface (ZTK2DeviceType);

/** 1 for units on FireWire, 2 for those on Thunderbolt, 0 for types that have neither. */
int ConnectionMode (ZTK2DeviceType);

/** The number under which the engine knows the model, 0 for an unknown one. */
int CardType (const ZTK2DeviceInfo&);

/** An FPGA version word of the newer form, which holds two fields instead of three. */
bool IsNewStyleFPGAWord (uint32_t word);

/** An FPGA version word without the bits that name the model, fit for comparing. */
uint32_t FPGAVersionNumber (uint32_t word);
} // namespace DeviceTypes
