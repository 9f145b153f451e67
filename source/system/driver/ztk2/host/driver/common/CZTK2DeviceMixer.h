#pragma once

#include "driver/common/IZTK2Device.h"

class CPluginInstance;

/** The mixer inside an interface. Remembers every value it was given, sends levels and routes to the DSPs as
    messages, and packs front-panel and preamp settings into the unit's setting words.

    The DSP that runs an input's channel may change (MoveInputToDSP); the other DSPs follow by themselves. A
    "span" lets a second input, on another DSP, continue where the first one ends: it takes over the first
    one's levels.

    Every operation may be called from any thread.
*/
class CZTK2DeviceMixer : public CZTK2Object
{
public:
    static constexpr ZTK2DeviceInterface kInterface = kZTK2InterfaceMixer;

    static constexpr uint32_t kNumBuses = 7;
    static constexpr uint32_t kNumInputs = 32;
    static constexpr uint32_t kNumInputParams = 23;
    static constexpr uint32_t kNumOtherParams = 103;
    static constexpr uint32_t kNumSettings = 35;
    static constexpr uint32_t FW_SYNCH_IN_INVALID = 32;

    struct Setting
    {
        uint32_t value;
        uint32_t mask; // only these bits change
    };

    /** An unknown type leaves a mixer without inputs and buses. */
    ZTK2Status Initialize (IZTK2Device* device, ZTK2DeviceType deviceType);

    /** The owner is going; afterwards no message is sent any more. */
    void DetachDevice();

    int32_t Type() const { return m_mixerType; }

    ZTK2Status SetBusEnable (uint32_t bus, uint32_t enable);
    uint32_t GetBusEnabled() const; // bit b: bus b

    /** Levels are the bits of 32-bit floats; side 0 is left, 1 right. */
    ZTK2Status SetMixerBusParam (uint32_t input, uint32_t bus, uint32_t side, uint32_t level);
    ZTK2Status SetInputParam (uint32_t input, uint32_t kind, uint32_t value);
    ZTK2Status SetOtherParam (uint32_t id, uint32_t value);
    uint32_t GetOtherParam (uint32_t id) const;
    ZTK2Status AckSampleRateChange (uint32_t rate);

    ZTK2Status MoveInputToDSP (uint32_t input, uint32_t dsp, bool clearSpan);

    /** Everything that the DSPs know, for one that may have missed some of it. */
    void SendAgain();

    // Which plug-in instance runs in which input's channel: direction 1 or another one that is not 0.
    void SetPluginForSynchMapping (uint32_t direction, uint32_t input, CPluginInstance* plugin);
    CPluginInstance* GetPluginForSynchMapping (uint32_t direction, uint32_t input) const;

    bool ClockSourceIsAvailable (const ZTK2ClockSourceInfo& source) const;

    /** Copies words of the newest block of levels and front-panel state. */
    virtual ZTK2Status GetReadback (uint32_t count, uint32_t first, uint32_t* words) = 0;

    /** True when the unit plays everything that it was sent before it was first asked with this mark, whatever has come
        later; 0 is always a new one. Who gets a no asks again soon, which also sends on what has gathered meanwhile. */
    virtual bool HasTakenAll (uint32_t mark = 0) = 0;

    /** Settings wait from now on, until this is called with false. Then they reach the unit together. */
    virtual void GatherSettings (bool gather) = 0;
    virtual void UnmapHardware() = 0;

protected:
    virtual void WriteSetting (uint32_t word, Setting setting) = 0;

    enum class Messages
    {
        none,
        underWay,
        taken
    };

    /** What has become of those to the DSPs that were sent before the newest mark. That they are taken is said once. */
    Messages followMessages (bool isNewMark);

private:
    struct Input
    {
        uint32_t params[kNumInputParams] = {};
        uint32_t levels[kNumBuses][2] = {};
        uint32_t dsp = 0;
        uint32_t spanTo = FW_SYNCH_IN_INVALID;
        uint32_t spanFrom = FW_SYNCH_IN_INVALID;
        CPluginInstance* plugins[2] = {};
    };

    using Lock = std::lock_guard<std::recursive_mutex>;

    bool isSpanTermination (const Input& input) const;
    const Input* spanOrigin (uint32_t input) const;
    ZTK2Status sendToDSP (uint32_t dsp, uint32_t word0, uint32_t word1, uint32_t word2, uint32_t word3);
    ZTK2Status sendToAll (uint32_t word0, uint32_t word1, uint32_t word2);

    /** To the DSP that hosts the input, and to the first one, which mixes all of them. */
    ZTK2Status sendForInput (const Input& input, uint32_t word0, uint32_t word1, uint32_t word2,
                             uint32_t word3);

    ZTK2Status setDSPInputParam (uint32_t input, uint32_t kind, uint32_t value, bool store);
    ZTK2Status setScale (uint32_t input, uint32_t value);
    ZTK2Status setDirectOutRoute (uint32_t input, uint32_t value);
    ZTK2Status setSpan (uint32_t input, uint32_t value, bool store);
    void sendInput (uint32_t input);
    ZTK2Status setPanelInputParam (uint32_t input, uint32_t kind, uint32_t value);

    mutable std::recursive_mutex m_lock; // spans make one operation call another
    IZTK2Device* m_device = nullptr;
    std::atomic<int32_t> m_mixerType{ -1 };
    uint32_t m_numInputs = 0;
    uint32_t m_numBuses = 0;
    int32_t m_lastPreampInput = -1;
    uint32_t m_busEnable[kNumBuses] = {};
    uint32_t m_sentTo = 0;  // bit d: DSP d got messages since the newest mark
    uint32_t m_awaited = 0; // the same of those before it, until they are taken
    Input m_inputs[kNumInputs];
    uint32_t m_otherParams[kNumOtherParams] = {};
};
