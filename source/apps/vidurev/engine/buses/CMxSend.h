#pragma once

#include "engine/model/CMxBorrowing.h"

/** The node of one send of a channel. It shows five of the channel's properties under generic names and
    holds nothing itself. Not saved. */
class CMxSend : public CMxBorrowing<CMxBase>
{
public:
    /** The channel's properties behind the send's own, in this order: bypass, gain, tapered gain, pan,
        post-fader override. */
    struct Properties
    {
        DMixer::Property bypass, gain, gainTapered, pan, postFaderOverride;
    };

    CMxSend (const juce::String& name, const juce::String& identifier, CMxBase& channel, const Properties&);

    /** Announces a change of the channel on the first of its sends that shows the property. */
    static void AnnounceChange (CMxBase& channel, DMixer::Property, const DMixer::PropValue&);

    std::unique_ptr<juce::XmlElement> ToXml() override { return nullptr; }
    void GetExportedProperties (std::set<DMixer::Property>&) override;
};
