#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Types.h"
#include "client/MxClnt_ValueTable.h"
#include "client/ZTClnt_Values.h"

/** The copy of what is in each insert. With send false a setter changes the copy only. */
class MxClnt_EffectData
{
public:
    using String = juce::String;
    using Insert = ZTClnt_Place; ///< area, channel, insert

    MxClnt_EffectData (ZTClnt_ValueOwner&, MxClnt_Application&);
    virtual ~MxClnt_EffectData();

    int GetNumInserts (EChannelArea area, int channel, ENumInserts which) const;

    /** Whether there is a plug-in; a negative insert asks for any of the channel's. */
    virtual bool HasEffect (EChannelArea area, int channel, int insert);

    /** Empty for a free insert. Stripped, the name lacks its maker's prefix. */
    String GetEffectName (EChannelArea area, int channel, int insert, bool strip) const;
    bool SetEffectName (EChannelArea area, int channel, int insert, const String& name, bool send)
    {
        return effectName.Set ({ { area, channel }, insert }, name, send);
    }
    bool ClearEffect (EChannelArea area, int channel, int insert, bool send)
    {
        return SetEffectName (area, channel, insert, {}, send);
    }

    bool GetEffectPower (EChannelArea area, int channel, int insert) const
    {
        return effectPower.Get ({ { area, channel }, insert });
    }
    bool SetEffectPower (EChannelArea area, int channel, int insert, bool on, bool send)
    {
        return effectPower.Set ({ { area, channel }, insert }, on, send);
    }

    /** The plug-in itself, when it lives in this process; else null. */
    juce::AudioPluginInstance* GetEffectInstance (EChannelArea area, int channel, int insert) const;

    /** Why the plug-in doesn't run; empty when it does. */
    String GetEffectStatus (EChannelArea area, int channel, int insert) const
    {
        return effectStatus.Get ({ { area, channel }, insert });
    }

    bool GetEffectCanPastePluginBarSettings (EChannelArea area, int channel, int insert) const
    {
        return canPastePluginBarSettings.Get ({ { area, channel }, insert });
    }
    bool SetEffectCanPastePluginBarSettings (EChannelArea area, int channel, int insert, bool on, bool send)
    {
        return canPastePluginBarSettings.Set ({ { area, channel }, insert }, on, send);
    }

    /** Setting a preset loads it. */
    String GetEffectPreset (EChannelArea area, int channel, int insert) const
    {
        return effectPreset.Get ({ { area, channel }, insert });
    }
    bool SetEffectPreset (EChannelArea area, int channel, int insert, const String& path)
    {
        return effectPreset.Set ({ { area, channel }, insert }, path, true);
    }

private:
    ZTClnt_ValueOwner& owner;
    MxClnt_ApplicationRef refs;

public:
    ZTClnt_Values<Insert, String> effectName{ owner, kValueEffectName, {} };
    ZTClnt_Values<Insert, bool> effectPower{ owner, kValueEffectPower, true };
    /** The plug-in's number in the table of living instances. It is never looked up for another process. */
    ZTClnt_Values<Insert, long long> effectInstance{ owner, kValueEffectInstance, 0 };
    ZTClnt_Values<Insert, String> effectStatus{ owner, kValueEffectStatus, {} };
    ZTClnt_Values<Insert, bool> canPastePluginBarSettings{ owner, kValueCanPastePluginBarSettings, true };
    ZTClnt_Values<Insert, String> effectPreset{ owner, kValueEffectPreset, {} };
};
