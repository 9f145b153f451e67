#pragma once

/** The interfaces as pictures show them: all models, under the names that pictures go by. */
struct ZTDeviceModel
{
    const char* record;  ///< in the skin, behind "Device-Icon-"
    const char* builtIn; ///< behind "device_icon_"; null without one
    bool standsOnDesk;
    int knobs;
};

constexpr ZTDeviceModel ztDeviceModels[] = {
    { "Corvane", "corvane", false, 2 },
    { "Corvane-16", "corvane_16", false, 2 },
    { "Corvane-Brisa", "corvane_brisa", true, 1 },
    { "Tarnwell", "tarnwell", false, 4 },
    { "Corvane-8", "corvane_8", false, 2 },
    { "Corvane-8p", "corvane_8p", false, 3 },
    { "Corvane-16-MkII", "corvane_16mkii", false, 2 },
    { "Corvane-Brisa-MkII", "corvane_brisa_mk2", true, 1 },
    { "Kestrix", "kestrix", true, 1 },
    { "Corvane-r6", "corvane_r6", false, 3 },
    { "Corvane-r8", "corvane_r8", false, 2 },
    { "Corvane-r8p", "corvane_r8p", false, 4 },
    { "Corvane-r16", "corvane_r16", false, 2 },
    { "Corvane-Brisa-X", "corvane_brisa_x", true, 1 },
    { "Corvane-r4", "corvane_r4", true, 1 },
    { "Corvane-Dovra-USB", nullptr, true, 1 },
    { "Corvane-Dovra", "corvane_dovra", true, 1 },
};
