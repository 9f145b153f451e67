#pragma once

#include "engine/model/CMxBase.h"

class CMxEffect;
class ZTPlugInInstance;

/** The node of one parameter of a hosted plug-in. Not saved: the plug-in's own state holds the values. */
class CMxParameter : public CMxBase
{
public:
    /** @param steps the texts of a stepped parameter; fewer than two make it continuous */
    CMxParameter (CMxEffect& effect, const juce::String& name, int index, const juce::StringArray& steps);
    ~CMxParameter() override;

    /** Announces the current value, and during a gesture records the change for undo. */
    void ParameterChanged();
    /** The beginning and the end of a gesture in the plug-in's own editor. */
    void IncTouchCount();
    void DecTouchCount();

    std::unique_ptr<juce::XmlElement> ToXml() override { return nullptr; }
    bool ExportedAsString (DMixer::Property) override;
    bool CanUndo (DMixer::Property) override;
    void GetExportedProperties (std::set<DMixer::Property>&) override;
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;

private:
    juce::AudioProcessorParameter* GetParameter();
    bool IsStepped() const { return m_steps.size() >= 2; }
    float StepSize() const { return (float) (1.0 / (m_steps.size() - 1)); }
    void SetNormalizedValue (float value);

    CMxEffect& m_effect;
    const juce::StringArray m_steps;
    const int m_index;
    int m_touchCount = 0;
    float m_lastValue = 0.0f; ///< the normalised value last recorded for undo
};
