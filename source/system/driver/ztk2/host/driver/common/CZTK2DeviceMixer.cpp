/*
 * Keeps the mixer state of a unit and passes changes on to the DSPs, or to the unit's settings for
 * what is handled there. Inputs can be joined into spans, chains linked by spanFrom and spanTo, in
 * which the last input takes its levels and its direct output from the first. Changes to an input
 * run down its chain, so SetMixerBusParam and setDirectOutRoute call themselves. Public methods
 * take m_lock and some are called with it already held, so it has to be a recursive lock. What is
 * stored here can be sent once more with SendAgain.
 */
#include "driver/common/CZTK2DeviceMixer.h"

#include "driver/common/DeviceMixerSettings.h"
#include "interface/ZTK2MixerWords.h"
#include "interface/ZTK2Models.h"

namespace
{
/** Messages to the DSPs: code << 16 | number of words. */
enum MixerMessage : uint32_t
{
    kMsgSampleRate = 0x001A0002,
    kMsgBusEnable = 0x001C0003,
    kMsgLevel = 0x001D0004,
    kMsgInputParam = 0x001E0004
};

/** How the DSPs number the parameters of kMsgInputParam. */
enum DSPInputParam : uint32_t
{
    kDSPInputScale = 5,
    kDSPInputRoute = 7,
    kDSPInputSpan = 8
};

// This is 1.0 as the bits of a 32-bit float.
constexpr uint32_t kUnityGain = 0x3F800000;
constexpr uint32_t kNoRoute = 0x1FFFF;
constexpr uint32_t kSpanTarget = 0x3F;
// This flag lies above the six target bits and is taken off before a span value is stored or sent.
constexpr uint32_t kSpanClearBoth = 0x80;
constexpr int kMaxSpanSteps = 7;

/** By mixer type: inputs below this one scale in front of the converter. */
constexpr uint32_t firstDSPScaledInput[] = { 4, 0, 2, 0, 4, 0, 8, 2, 2, 2, 2, 4, 8, 0, 4, 2 };

template <class... Arguments>
void logMixer (uint32_t code, Arguments... arguments)
{
    ZTLogMessage (code, kZTK2FacDeviceMixer, 3, arguments...);
}
} // namespace

ZTK2Status CZTK2DeviceMixer::Initialize (IZTK2Device* device, ZTK2DeviceType deviceType)
{
    const Lock held (m_lock);
    m_device = device;
    if (const ZTK2Model* const model = ZTK2Models::Find (deviceType);
        model != nullptr && model->IsInterface())
    {
        m_mixerType = model->mixer.type;
        m_numInputs = model->mixer.numInputs;
        m_numBuses = model->mixer.numBuses;
        m_lastPreampInput = model->mixer.lastPreampInput;
    }
    else
    {
        ZTASSERT (0);
    }
    for (uint32_t& enabled : m_busEnable)
        enabled = 1;
    // Each input starts on its own: unity gain, no direct output and no span.
    for (Input& input : m_inputs)
    {
        input = Input();
        input.params[kZTK2InputScale] = kUnityGain;
        input.params[kZTK2InputDirectOutput] = kNoRoute;
        input.params[kZTK2InputSpan] = FW_SYNCH_IN_INVALID;
    }
    return kZTK2OK;
}

void CZTK2DeviceMixer::DetachDevice()
{
    const Lock held (m_lock);
    m_device = nullptr;
    // Nothing is left to wait for without a device, so followMessages reports none from here on.
    m_sentTo = m_awaited = 0;
}

// ---- messages ----

ZTK2Status CZTK2DeviceMixer::sendToDSP (uint32_t dsp, uint32_t word0, uint32_t word1, uint32_t word2,
                                        uint32_t word3)
{
    IZTK2DSP* const target = m_device != nullptr ? m_device->DSP (dsp) : nullptr;
    // A missing device or DSP counts as success: the callers have stored the value, and there is
    // nobody to send it to.
    if (target == nullptr)
        return kZTK2OK;
    // One bit per DSP, so DSP 2 sets 4. followMessages learns from these bits whom to wait for.
    m_sentTo |= 1u << dsp;
    return target->SendCommand (word0, word1, word2, word3);
}

ZTK2Status CZTK2DeviceMixer::sendToAll (uint32_t word0, uint32_t word1, uint32_t word2)
{
    const uint32_t numDSPs = m_device != nullptr ? m_device->NumDSPs() : 0;
    for (uint32_t dsp = 0; dsp < numDSPs; ++dsp)
        if (const ZTK2Status status = sendToDSP (dsp, word0, word1, word2, 0); ZTFAILED (status))
            return status;
    return kZTK2OK;
}

ZTK2Status CZTK2DeviceMixer::sendForInput (const Input& input, uint32_t word0, uint32_t word1, uint32_t word2,
                                           uint32_t word3)
{
    const ZTK2Status status = sendToDSP (input.dsp, word0, word1, word2, word3);
    // The first DSP mixes, so it has to know about inputs that live on another DSP too. An input
    // of DSP 0 is sent just once.
    return ZTSUCCEEDED (status) && input.dsp != 0 ? sendToDSP (0, word0, word1, word2, word3) : status;
}

/** DSPs that process sound get new commands all the time. So each is done once it had none left, whatever comes later. The
    first one mixes. Any other that never goes on must not hold up the mix for good. */
CZTK2DeviceMixer::Messages CZTK2DeviceMixer::followMessages (bool isNewMark)
{
    const Lock held (m_lock);
    // Marking moves the DSPs written to since the last mark into the awaited set. With DSPs 0 and
    // 2 that is binary 101; once DSP 0 has taken all, 100 remains and the answer is underWay. When
    // DSP 2 is done as well the answer is taken, and the next call without a new mark gives none.
    if (isNewMark)
        m_awaited |= std::exchange (m_sentTo, 0);
    if (m_awaited == 0)
        return Messages::none;
    const uint32_t numDSPs = m_device != nullptr ? m_device->NumDSPs() : 0;
    for (uint32_t index = 0; index < numDSPs; ++index)
        if (auto* const dsp = m_device->DSP (index);
            (m_awaited >> index & 1) != 0 && (dsp->HasTakenAll() || (index != 0 && dsp->IsHopeless())))
            m_awaited &= ~(1u << index);
    return m_awaited != 0 ? Messages::underWay : Messages::taken;
}

// ---- buses and levels ----

ZTK2Status CZTK2DeviceMixer::SetBusEnable (uint32_t bus, uint32_t enable)
{
    const Lock held (m_lock);
    if (bus >= kNumBuses || m_numBuses == 0)
        return kZTK2ErrInvalidArgument;
    // An unchanged value is not sent again. As the new value is stored before sending, repeating a
    // call that failed sends nothing; SendAgain does.
    if (m_busEnable[bus] == enable)
        return kZTK2OK;
    m_busEnable[bus] = enable;
    return sendToAll (kMsgBusEnable, bus, enable);
}

uint32_t CZTK2DeviceMixer::GetBusEnabled() const
{
    const Lock held (m_lock);
    uint32_t bits = 0;
    // With only buses 0 and 2 enabled the result is 5.
    for (uint32_t bus = 0; bus < kNumBuses; ++bus)
        bits |= m_busEnable[bus] != 0 ? 1u << bus : 0;
    return bits;
}

bool CZTK2DeviceMixer::isSpanTermination (const Input& input) const
{
    // The last input of a chain is fed by another and feeds none. One in the middle has both
    // links, the first only spanTo.
    return input.spanFrom != FW_SYNCH_IN_INVALID && input.spanTo == FW_SYNCH_IN_INVALID;
}

/** The input whose levels the end of a span uses; null for a broken chain. */
const CZTK2DeviceMixer::Input* CZTK2DeviceMixer::spanOrigin (uint32_t input) const
{
    uint32_t spanOrig = input;
    // In the chain 24, 25, 26 the search from 26 takes two steps and stops at 24, which nothing
    // feeds. The step limit ends the walk if the links should form a circle.
    for (int step = 0; step < kMaxSpanSteps && m_inputs[spanOrig].spanFrom != FW_SYNCH_IN_INVALID; ++step)
        spanOrig = m_inputs[spanOrig].spanFrom;
    // Still being fed after the last step, or feeding nothing, means that this is no start of a
    // chain.
    if (m_inputs[spanOrig].spanFrom != FW_SYNCH_IN_INVALID
        || m_inputs[spanOrig].spanTo == FW_SYNCH_IN_INVALID)
        spanOrig = FW_SYNCH_IN_INVALID;
    return ZTASSERT (spanOrig != FW_SYNCH_IN_INVALID) ? &m_inputs[spanOrig] : nullptr;
}

ZTK2Status CZTK2DeviceMixer::SetMixerBusParam (uint32_t input, uint32_t bus, uint32_t side, uint32_t level)
{
    const Lock held (m_lock);
    if (input >= m_numInputs || side > 1 || bus >= m_numBuses)
        return kZTK2ErrInvalidArgument;

    Input& target = m_inputs[input];
    if (isSpanTermination (target))
    {
        const Input* const origin = spanOrigin (input);
        if (origin == nullptr)
        {
            logMixer (0x30116, input, level);
            logMixer (0x30117);
            return kZTK2ErrBrokenSpan;
        }
        // The level passed in is dropped for the end of a span, which is why callers may hand over
        // 0.
        level = origin->levels[bus][side];
    }
    else
    {
        target.levels[bus][side] = level;
    }

    // Side and bus share a word: side 1 of bus 3 is 0x01000003.
    ZTK2Status status = sendForInput (target, kMsgLevel, input, side << 24 | bus, level);
    if (ZTSUCCEEDED (status) && target.spanTo != FW_SYNCH_IN_INVALID)
    {
        // Setting level L on input 24 of the chain 24, 25, 26 stores and sends L for 24, then
        // stores and sends 0 for 25. At 26 the 0 is replaced with the L of input 24.
        status = SetMixerBusParam (target.spanTo, bus, side, 0);
        ZTASSERT (ZTSUCCEEDED (status));
    }
    return status;
}

// ---- parameters of an input ----

ZTK2Status CZTK2DeviceMixer::SetInputParam (uint32_t input, uint32_t kind, uint32_t value)
{
    const Lock held (m_lock);
    if (kind >= kNumInputParams || input >= m_numInputs)
        return kZTK2ErrInvalidArgument;
    const bool scalesInDSP = input >= firstDSPScaledInput[m_mixerType];
    // These three kinds are the only ones that setDSPInputParam may get: its default branch treats
    // any other kind as a span.
    const bool forDSP =
        kind == kZTK2InputDirectOutput || kind == kZTK2InputSpan || (kind == kZTK2InputScale && scalesInDSP);
    return forDSP ? setDSPInputParam (input, kind, value, true) : setPanelInputParam (input, kind, value);
}

ZTK2Status CZTK2DeviceMixer::setDSPInputParam (uint32_t input, uint32_t kind, uint32_t value, bool store)
{
    switch (kind)
    {
        case kZTK2InputScale:
            return setScale (input, value);
        case kZTK2InputDirectOutput:
            return setDirectOutRoute (input, value);
        default:
            return setSpan (input, value, store);
    }
}

ZTK2Status CZTK2DeviceMixer::setScale (uint32_t input, uint32_t value)
{
    Input& target = m_inputs[input];
    // The end of a span keeps its own scale: the new value is neither stored nor sent, and the
    // call still succeeds.
    if (isSpanTermination (target))
        return kZTK2OK;
    target.params[kZTK2InputScale] = value;
    return sendForInput (target, kMsgInputParam, input, kDSPInputScale, value);
}

ZTK2Status CZTK2DeviceMixer::setDirectOutRoute (uint32_t input, uint32_t value)
{
    Input& target = m_inputs[input];
    if (isSpanTermination (target))
    {
        const Input* const origin = spanOrigin (input);
        if (origin == nullptr)
        {
            logMixer (0x30193, input, value);
            logMixer (0x30194);
            return kZTK2ErrBrokenSpan;
        }
        // As with the levels, the end of a span ignores the value it was given and repeats the
        // route of the first input.
        value = origin->params[kZTK2InputDirectOutput];
    }
    else
    {
        target.params[kZTK2InputDirectOutput] = value;
    }

    ZTK2Status status = sendForInput (target, kMsgInputParam, input, kDSPInputRoute, value);
    const uint32_t numDSPs = m_device != nullptr ? m_device->NumDSPs() : 0;
    // The route belongs on the input's own DSP and on the first one. The others are told that
    // there is none, so that a DSP which had the input before does not keep an old route.
    for (uint32_t dsp = 1; dsp < numDSPs && ZTSUCCEEDED (status); ++dsp)
        if (dsp != target.dsp)
            status = sendToDSP (dsp, kMsgInputParam, input, kDSPInputRoute, kNoRoute);
    if (ZTSUCCEEDED (status) && target.spanTo != FW_SYNCH_IN_INVALID)
        status = setDirectOutRoute (target.spanTo, 0);
    return status;
}

ZTK2Status CZTK2DeviceMixer::setSpan (uint32_t input, uint32_t value, bool store)
{
    logMixer (0x30205, input, value);
    Input& source = m_inputs[input];
    const bool clearBoth = (value & kSpanClearBoth) != 0;
    value &= ~kSpanClearBoth;
    // The end of a span cannot be given a target; the request is turned into one without a target.
    // Longer chains therefore grow from the far end: first 25 to 26, then 24 to 25.
    if (isSpanTermination (source) && (value & kSpanTarget) != FW_SYNCH_IN_INVALID)
    {
        value = (value & ~kSpanTarget) | FW_SYNCH_IN_INVALID;
        logMixer (0x3021F, input);
    }

    const uint32_t target = value & kSpanTarget;
    const bool ends = target == FW_SYNCH_IN_INVALID;
    // Targets must be inputs 24 to 31: 25 is 0x19 and passes the mask as 0x18, while 16 and 32 do
    // not. An input cannot feed itself either.
    bool refused = target == input || (! ends && (target & 0x38) != 0x18);

    // A target further up the same chain would close a circle.
    for (uint32_t upstream = source.spanFrom; ! refused && upstream != FW_SYNCH_IN_INVALID;
         upstream = m_inputs[upstream].spanFrom)
        refused = upstream == target;
    // This has to come before the target is used as an index into m_inputs.
    if (refused || (! ends && target >= m_numInputs))
    {
        logMixer (0x3022E, input, target);
        return kZTK2ErrInvalidArgument;
    }

    // MoveInputToDSP passes false so that the stored span survives the temporary removal and can
    // be set up again afterwards.
    if (store)
        source.params[kZTK2InputSpan] = value;
    ZTK2Status status = sendToDSP (source.dsp, kMsgInputParam, input, kDSPInputSpan, value);
    if (ZTFAILED (status))
        return status;

    if (source.spanTo != FW_SYNCH_IN_INVALID && source.spanTo != target)
    {
        // Both links go before the route is sent. The old target then no longer counts as the end
        // of a span, so kNoRoute is really stored and sent instead of being replaced with the
        // route of the first input.
        const uint32_t old = std::exchange (source.spanTo, FW_SYNCH_IN_INVALID);
        m_inputs[old].spanFrom = FW_SYNCH_IN_INVALID;
        status = setDirectOutRoute (old, kNoRoute);
    }
    if (ends)
    {
        // Normally only the link to the next input is cut. With the flag the link from the
        // previous one goes too, and the input stands alone.
        if (clearBoth && source.spanFrom != FW_SYNCH_IN_INVALID)
        {
            m_inputs[source.spanFrom].spanTo = FW_SYNCH_IN_INVALID;
            source.spanFrom = FW_SYNCH_IN_INVALID;
        }
        return status;
    }

    // An input can be fed by one other only, so an earlier source loses its link. If that is this
    // very input, its link is set again just below.
    if (const uint32_t other = m_inputs[target].spanFrom; other != FW_SYNCH_IN_INVALID)
        m_inputs[other].spanTo = FW_SYNCH_IN_INVALID;
    m_inputs[target].spanFrom = input;
    source.spanTo = target;
    // The links are in place by now, so the zeros are only a trigger: a target at the end of the
    // chain fetches the levels of the first input.
    for (uint32_t bus = 0; bus < m_numBuses && ZTSUCCEEDED (status); ++bus)
        for (uint32_t side = 0; side < 2 && ZTSUCCEEDED (status); ++side)
            status = SetMixerBusParam (target, bus, side, 0);
    return ZTSUCCEEDED (status) ? setDirectOutRoute (target, 0) : status;
}

ZTK2Status CZTK2DeviceMixer::setPanelInputParam (uint32_t input, uint32_t kind, uint32_t value)
{
    const auto packed =
        DeviceMixerSettings::packInputParam (m_mixerType, m_lastPreampInput, input, kind, value);
    // The value is remembered only if packInputParam says that it is to be written; otherwise just
    // its status goes back.
    if (packed.write)
    {
        m_inputs[input].params[kind] = value;
        WriteSetting (packed.word, packed.setting);
    }
    return packed.status;
}

// ---- parameters of the unit ----

ZTK2Status CZTK2DeviceMixer::SetOtherParam (uint32_t id, uint32_t value)
{
    const Lock held (m_lock);
    if (id >= kNumOtherParams || m_numInputs == 0)
        return kZTK2ErrInvalidArgument;
    // Unlike the input parameters, this is stored even if no setting gets written, so
    // GetOtherParam returns it all the same.
    m_otherParams[id] = value;
    const auto packed = DeviceMixerSettings::packOtherParam (m_mixerType, id, value);
    if (packed.write)
        WriteSetting (packed.word, packed.setting);
    return packed.status;
}

uint32_t CZTK2DeviceMixer::GetOtherParam (uint32_t id) const
{
    const Lock held (m_lock);
    return id < kNumOtherParams ? m_otherParams[id] : 0;
}

ZTK2Status CZTK2DeviceMixer::AckSampleRateChange (uint32_t rate)
{
    const Lock held (m_lock);
    return sendToAll (kMsgSampleRate, rate, 0);
}

bool CZTK2DeviceMixer::ClockSourceIsAvailable (const ZTK2ClockSourceInfo& source) const
{
    if (m_mixerType != 2 && m_mixerType != 6)
        return true;
    constexpr uint32_t kSPDIF = 5;
    const bool opticalIsSPDIF = (GetOtherParam (kZTK2UnitMode) & 0x10) != 0;
    // On these two types sources below 5 need the optical port in its other mode, source 5 needs
    // it as S/PDIF, and higher ones are available in both. With bit 0x10 set, source 5 is
    // available and source 4 is not.
    return source.source < kSPDIF ? ! opticalIsSPDIF : source.source != kSPDIF || opticalIsSPDIF;
}

// ---- which DSP does what ----

ZTK2Status CZTK2DeviceMixer::MoveInputToDSP (uint32_t input, uint32_t dsp, bool clearSpan)
{
    const Lock held (m_lock);
    if (input >= m_numInputs || m_device == nullptr || dsp >= m_device->NumDSPs())
        return kZTK2ErrInvalidArgument;
    logMixer (0x30613, input, dsp, clearSpan);

    Input& moved = m_inputs[input];
    // Clearing the stored span as well keeps it from being set up again below.
    if (clearSpan)
        moved.params[kZTK2InputSpan] = FW_SYNCH_IN_INVALID;
    // This must come before the input changes its DSP, because setSpan sends to the one the input
    // is on at that moment.
    setSpan (input, FW_SYNCH_IN_INVALID, false);

    if (moved.dsp == dsp)
    {
        logMixer (0x3062E, input);
        // The input stays where it is, so only what the removal above took away is put back.
        setSpan (input, moved.params[kZTK2InputSpan], true);
        return setDirectOutRoute (input, moved.params[kZTK2InputDirectOutput]);
    }
    moved.dsp = dsp;
    sendInput (input);
    return kZTK2OK;
}

/** With the lock held. */
void CZTK2DeviceMixer::sendInput (uint32_t input)
{
    const Input& sent = m_inputs[input];
    // Results are ignored here: one failed message does not keep the rest of the input from being
    // sent.
    for (uint32_t bus = 0; bus < m_numBuses; ++bus)
        for (uint32_t side = 0; side < 2; ++side)
            SetMixerBusParam (input, bus, side, sent.levels[bus][side]);
    logMixer (0x30652, input);
    // The scale of lower inputs is not the DSP's business; setPanelInputParam writes it to the
    // settings.
    if (input >= firstDSPScaledInput[m_mixerType])
        setScale (input, sent.params[kZTK2InputScale]);
    setDirectOutRoute (input, sent.params[kZTK2InputDirectOutput]);
    // The span comes last, so the target takes over levels and a route that have already been sent
    // for this input.
    setSpan (input, sent.params[kZTK2InputSpan], true);
}

void CZTK2DeviceMixer::SendAgain()
{
    const Lock held (m_lock);
    // The bus switches go out before the inputs, and unlike in SetBusEnable they are sent without
    // comparing them to an earlier value.
    for (uint32_t bus = 0; bus < m_numBuses; ++bus)
        sendToAll (kMsgBusEnable, bus, m_busEnable[bus]);
    for (uint32_t input = 0; input < m_numInputs; ++input)
        sendInput (input);
}

void CZTK2DeviceMixer::SetPluginForSynchMapping (uint32_t direction, uint32_t input, CPluginInstance* plugin)
{
    const Lock held (m_lock);
    // Direction 1 uses the first place and any other direction but 0 the second. Direction 0 has
    // no place and is ignored.
    if (direction != 0 && input < m_numInputs)
        m_inputs[input].plugins[direction == 1 ? 0 : 1] = plugin;
}

CPluginInstance* CZTK2DeviceMixer::GetPluginForSynchMapping (uint32_t direction, uint32_t input) const
{
    const Lock held (m_lock);
    if (direction != 0 && input < m_numInputs)
        return m_inputs[input].plugins[direction == 1 ? 0 : 1];
    // Asking for the invalid input is an ordinary way to get null; any other request that finds no
    // place is logged.
    if (input != FW_SYNCH_IN_INVALID)
        ZTLogMessage (0x30680, kZTK2FacDeviceMixer, 1, direction, input);
    return nullptr;
}
