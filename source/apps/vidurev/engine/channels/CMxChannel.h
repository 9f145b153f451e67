#pragma once

#include "engine/model/CMxBase.h"

/** What inputs, aux buses and outputs share beyond being objects of the tree: channel-strip presets, and settings
    that stay with the unit. */
class CMxChannel : public CMxBase
{
public:
    using CMxBase::CMxBase;

    /** Loads the channel-strip preset that the cell names; a missing one changes nothing. */
    DMixer::Status SetChannelStripPreset (const DMixer::PropValue& name);
    DMixer::Status GetChannelStripPresetInfo (DMixer::PropValue&);

    std::unique_ptr<juce::UndoableAction> CreateUndoableAction (DMixer::Property,
                                                                const DMixer::PropValue& newValue) override;

protected:
    void LoadChannelStripEffects (const juce::XmlElement* channel);
    virtual bool ContainsPreampInfo (const juce::XmlElement*) { return false; }
    virtual void LoadChannelStripPreampEffect (const juce::XmlElement*) {}
    virtual void LoadChannelStripPreampProperties (const juce::XmlElement*) {}

    /** The pad switch that the settings keep for this channel of its unit; the hint decides when there is
        none. */
    bool GetPad (bool isOutput, bool hint);
    void SetPad (bool isOutput, bool on);

    /** Sets the tapered counterpart of a level, or the level of a tapered value, unless that one is the
        cause. */
    void SetCounterpart (DMixer::Property, float value, unsigned flags = 0);
    bool m_converting = false; ///< a level and its tapered counterpart are setting each other
};
