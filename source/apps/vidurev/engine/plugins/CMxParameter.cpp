#include "engine/plugins/CMxParameter.h"

#include "engine/channels/ValueEntry.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/CMxUndoableProperty.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/root/DMixer.h"

namespace
{
/** The hand in a plug-in's editor is nobody's that makes requests, whoever's is being worked on just then. */
struct StEditorsHand : ZTSrv_Client::StRequest
{
    StEditorsHand() : ZTSrv_Client::StRequest (nullptr) {}
};

void recordOneStep (bool begin)
{
    const StEditorsHand hand;
    if (auto* undo = DMixer::GetUndoManager())
        begin ? undo->BeginStep() : undo->EndStep();
}
} // namespace

CMxParameter::CMxParameter (CMxEffect& effect, const juce::String& parameterName, int index,
                            const juce::StringArray& steps)
    : CMxBase (kParameter, parameterName), m_effect (effect), m_steps (steps), m_index (index)
{
    if (auto* parameter = GetParameter())
        m_lastValue = parameter->getValue();
}

CMxParameter::~CMxParameter()
{
    if (m_touchCount > 0)
        recordOneStep (false);
}

juce::AudioProcessorParameter* CMxParameter::GetParameter()
{
    auto* plugIn = m_effect.getAudioPluginInstance();
    return plugIn != nullptr ? plugIn->getParameters()[m_index] : nullptr;
}

//======================================================================================================================
void CMxParameter::ParameterChanged()
{
    auto* parameter = GetParameter();
    if (parameter == nullptr)
        return;

    DoPropertyChangeCallbacks (kPropNormalizedValue);
    DoPropertyChangeCallbacks (kPropStringValue);
    if (IsStepped())
        DoPropertyChangeCallbacks (kPropStepValue);

    const float value = parameter->getValue();
    auto* undo = DMixer::GetUndoManager();
    const bool isTouched = m_touchCount > 0 && ZTSrv_Client::current() == nullptr;
    if (isTouched && undo != nullptr && value != m_lastValue)
        undo->AddUndoableAction (std::make_unique<CMxUndoableProperty> (
            CMxPathConverter::ObjectToPath (this), kPropNormalizedValue, (double) m_lastValue,
            (double) value));
    m_lastValue = value;
}

void CMxParameter::IncTouchCount()
{
    if (++m_touchCount == 1)
        recordOneStep (true);
}

void CMxParameter::DecTouchCount()
{
    if (m_touchCount > 0 && --m_touchCount == 0)
        recordOneStep (false);
}

//======================================================================================================================
bool CMxParameter::ExportedAsString (DMixer::Property property)
{
    return property == kPropStepValue ? IsStepped() : CMxBase::ExportedAsString (property);
}

/** A value can be undone when a hand moves it, in the plug-in's editor or at a client that records; never when it is
    automated, even while others record. */
bool CMxParameter::CanUndo (DMixer::Property property)
{
    const bool isValue =
        property == kPropStringValue || property == kPropNormalizedValue || property == kPropStepValue;
    auto* undo = DMixer::GetUndoManager();
    return (isValue && undo != nullptr && undo->HasOpenStep()) || CMxBase::CanUndo (property);
}

void CMxParameter::GetExportedProperties (std::set<DMixer::Property>& properties)
{
    CMxBase::GetExportedProperties (properties);
    if (IsStepped())
        properties.insert (kPropStepValue);
}

DMixer::Status CMxParameter::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    auto* parameter = GetParameter();
    const float normalized = parameter != nullptr ? parameter->getValue() : 0.0f;
    switch (property)
    {
        case kPropNormalizedValue:
            value.SetFloat (normalized);
            return DMixer::kStatusOk;
        case kPropStringValue:
            value.SetString (parameter != nullptr ? parameter->getCurrentValueAsText() : juce::String());
            return DMixer::kStatusOk;
        case kPropStepValue:
            value.SetInt (IsStepped() ? (int) (normalized / StepSize() + 0.5) : 0);
            return DMixer::kStatusOk;
        default:
            return CMxBase::GetProperty (property, value);
    }
}

DMixer::Status CMxParameter::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                          unsigned flags)
{
    switch (property)
    {
        case kPropNormalizedValue:
            SetNormalizedValue (value.GetFloat());
            return DMixer::kStatusOk;
        case kPropStepValue:
        {
            const int step = juce::jlimit (0, juce::jmax (0, m_steps.size() - 1), value.GetInt());
            if (IsStepped())
                SetNormalizedValue ((float) step * StepSize());
            return step == value.GetInt() ? DMixer::kStatusOk : DMixer::kStatusStoredDifferently;
        }
        default:
            return CMxBase::SetProperty (property, value, flags);
    }
}

void CMxParameter::SetNormalizedValue (float value)
{
    if (auto* parameter = GetParameter())
    {
        parameter->setValue (value);
        ParameterChanged();
    }
}

DMixer::Status CMxParameter::GetPropertyInfo (DMixer::Property property, DMixer::PropValue& value)
{
    if (property != kPropNormalizedValue && property != kPropStepValue)
        return CMxBase::GetPropertyInfo (property, value);
    if (property == kPropStepValue && ! IsStepped())
        return DMixer::kStatusOk;

    juce::DynamicObject::Ptr record = new juce::DynamicObject();
    if (property == kPropNormalizedValue)
    {
        record->setProperty ("type", "float");
        record->setProperty ("min", 0.0);
        record->setProperty ("max", 1.0);
        return writeVarToValue (record.get(), value);
    }

    juce::Array<juce::var> steps;
    for (int i = 0; i < m_steps.size(); ++i)
        steps.add (makeValueEntry (m_steps[i], i));
    record->setProperty ("type", "int");
    record->setProperty ("min", 0);
    record->setProperty ("max", m_steps.size() - 1);
    record->setProperty ("values", steps);
    return writeVarToValue (record.get(), value);
}
