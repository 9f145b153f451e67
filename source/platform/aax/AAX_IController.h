#pragma once

#include "platform/aax/AAX_Types.h"

/** The host's time line. */
class AAX_ITransport
{
public:
    virtual ~AAX_ITransport() = default;
    virtual bool IsTransportPlaying() const = 0;
    virtual double GetCurrentTempo() const = 0;
    virtual void GetCurrentMeter (std::int32_t& numerator, std::int32_t& denominator) const = 0;
    virtual std::int64_t GetCurrentNativeSampleLocation() const = 0;

    /** 960000 ticks to a quarter note. */
    virtual std::int64_t GetCurrentTickPosition() const = 0;

    /** The rate is an index from 0 to 7. */
    virtual void GetTimeCodeInfo (std::int32_t& rateIndex, std::int32_t& offset) const = 0;
};

/** What a host does for one instance of a plug-in. */
class AAX_IController
{
public:
    virtual ~AAX_IController() = default;
    virtual double GetSampleRate() const = 0;
    virtual AAX_EStemFormat GetInputStemFormat() const = 0;
    virtual AAX_EStemFormat GetOutputStemFormat() const = 0;

    virtual void SetSignalLatency (std::int32_t samples) = 0;
    virtual std::int32_t GetSignalLatency() const = 0;

    /** The plug-in turns a parameter: the host records it and answers with UpdateParameterNormalizedValue(). */
    virtual void SetParameter (AAX_CParamID, double normalizedValue) = 0;
    virtual void TouchParameter (AAX_CParamID) = 0;
    virtual void ReleaseParameter (AAX_CParamID) = 0;

    virtual const AAX_ITransport& GetTransport() const = 0;
};
