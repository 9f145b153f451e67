#include "platform/aax/AAX_CParameterManager.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

double AAX_CLinearTaper::NormalizedToReal (double normalized) const
{
    const double real = minimum + std::clamp (normalized, 0.0, 1.0) * (maximum - minimum);
    return isInteger ? std::round (real) : real;
}

double AAX_CLinearTaper::RealToNormalized (double real) const
{
    return maximum > minimum ? std::clamp ((real - minimum) / (maximum - minimum), 0.0, 1.0) : 0.0;
}

AAX_CDisplay AAX_CNumberDisplay()
{
    return [] (double real)
    {
        char text[32];
        std::snprintf (text, sizeof (text), "%.2f", real);
        return std::string (text);
    };
}

AAX_CDisplay AAX_CBinaryDisplay (std::string falseText, std::string trueText)
{
    return [falseText = std::move (falseText), trueText = std::move (trueText)] (double real)
    { return real >= 0.5 ? trueText : falseText; };
}

//======================================================================================================================
AAX_CParameter::AAX_CParameter (std::string id, std::string shownName, double realDefault,
                                const AAX_CLinearTaper& itsTaper, AAX_CDisplay itsDisplay, std::int32_t steps,
                                bool isDiscrete)
    : identifier (std::move (id)), name (std::move (shownName)), taper (itsTaper),
      display (std::move (itsDisplay)), numSteps (steps), discrete (isDiscrete),
      defaultValue (taper.RealToNormalized (realDefault)), value (defaultValue)
{
}

void AAX_CParameter::SetNormalizedValue (double newValue) { value = std::clamp (newValue, 0.0, 1.0); }

AAX_CParameter* AAX_CParameterManager::AddParameter (std::unique_ptr<AAX_CParameter> parameter)
{
    return parameters.emplace_back (std::move (parameter)).get();
}

AAX_CParameter* AAX_CParameterManager::GetParameterByID (const std::string& identifier) const
{
    const auto found =
        std::find_if (parameters.begin(), parameters.end(),
                      [&] (const auto& parameter) { return parameter->Identifier() == identifier; });
    return found != parameters.end() ? found->get() : nullptr;
}

AAX_CParameter* AAX_CParameterManager::GetParameter (std::int32_t index) const
{
    return index >= 0 && index < NumParameters() ? parameters[(size_t) index].get() : nullptr;
}
