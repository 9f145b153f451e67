#pragma once

/** The settings of the DSP plug-ins as the control panel shows them. Setters answer 1, or 0 when nothing was stored. */
class CZTKSystemSettings
{
public:
    /** How knobs follow the mouse. */
    enum ControlsMode_t : int
    {
        kCircular = 0,
        kRelativeCircular = 1,
        kLinear = 2,
        kDefaultMode = 3, ///< stored as circular
        kUnknownMode = 4  ///< what is stored is none of these
    };

    static ControlsMode_t ControlsMode();
    static int SetControlsMode (ControlsMode_t, int usesHostSetting, int usesAlternateKey);
    static int UseHostControlsModeSetting();
    static int UseAlternateResetKey();

    static int ForceLogicLiveOnlyMode();
    static int SetForceLogicLiveOnlyMode (int);

    static int ReleaseDSPOnAUBypass();
    static int SetReleaseDSPOnAUBypass (int);

    CZTKSystemSettings() = delete;
};
