#pragma once

#include "platform/aax/AAX_Types.h"

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <vector>

/** Between a parameter's own values and the range from 0 to 1 in which hosts keep them. */
struct AAX_CLinearTaper
{
    double minimum = 0, maximum = 1;
    bool isInteger = false;

    double NormalizedToReal (double normalized) const;
    double RealToNormalized (double real) const;
};

/** How a parameter's own value reads. */
using AAX_CDisplay = std::function<std::string (double real)>;
AAX_CDisplay AAX_CNumberDisplay();
AAX_CDisplay AAX_CBinaryDisplay (std::string falseText, std::string trueText);

/** One parameter that a host shows and automates. Its value may be read on any thread. */
class AAX_CParameter
{
public:
    AAX_CParameter (std::string identifier, std::string name, double defaultValue, const AAX_CLinearTaper&,
                    AAX_CDisplay, std::int32_t numberOfSteps, bool isDiscrete);

    const std::string& Identifier() const { return identifier; }
    const std::string& Name() const { return name; }
    std::int32_t GetNumberOfSteps() const { return numSteps; }
    bool IsDiscrete() const { return discrete; }

    double GetNormalizedValue() const { return value; }
    void SetNormalizedValue (double newValue);
    bool GetValueAsBool() const { return value >= 0.5; }
    double GetNormalizedDefaultValue() const { return defaultValue; }

    std::string GetTextFor (double normalized) const { return display (taper.NormalizedToReal (normalized)); }

private:
    const std::string identifier, name;
    const AAX_CLinearTaper taper;
    const AAX_CDisplay display;
    const std::int32_t numSteps;
    const bool discrete;
    const double defaultValue;
    std::atomic<double> value;
};

/** Owns an instance's parameters, in the order in which they were added. */
class AAX_CParameterManager
{
public:
    AAX_CParameter* AddParameter (std::unique_ptr<AAX_CParameter>);
    AAX_CParameter* GetParameterByID (const std::string& identifier) const;
    AAX_CParameter* GetParameter (std::int32_t index) const;
    std::int32_t NumParameters() const { return (std::int32_t) parameters.size(); }

private:
    std::vector<std::unique_ptr<AAX_CParameter>> parameters;
};
