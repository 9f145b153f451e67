#pragma once

#include "engine/channels/IOTypes.h"
#include "engine/model/CMxBase.h"

#include "interface/ZTK2Records.h"

#include <array>

class CMxMixer;
struct SIOMapEntry;

/** The driver's codes for what a channel is physically. */
enum ZTChanType : unsigned
{
    kChanMicLineHiZ = 0,
    kChanMicLine = 1,
    kChanAux = 2,
    kChanLine = 3,
    kChanADAT = 4,
    kChanSPDIF = 5,
    kChanAESEBU = 6,
    kChanVirtual = 7,
    kChanMADI = 8,
    kChanMon = 9,
    kChanCue = 10,
    kChanTalkback = 11,
    kChanLLMDisk = 12,
    kChanUnknown = 255
};

/** The node of one route of the driver: which channel of which unit stands behind one of the audio channels
    that the operating system sees.

    The driver's table is the truth: every read asks it and every set writes it, and the saved I/O map with
    it. During a bulk transfer the sets are collected and sent at its end. Not saved in sessions.
*/
class CMxIORoutes : public CMxBase
{
public:
    static constexpr unsigned kMaxRoutes = 192; ///< in each direction

    static juce::String ChannelTypeName (unsigned channelType);    ///< "None" for an unknown code
    static DMixer::IOType ChannelTypeIndex (unsigned channelType); ///< the I/O type of a driver's code
    static ZTChanType ZTChanTypeFromIOType (int ioType);
    static ZTChanType ConvertStringToChannelType (const juce::String&); ///< ignores case
    static juce::String GetChanTypeAsString (int ioType);

    /** Remembers the size of a table and, when asked, sets it in the driver. Returns the driver's status. */
    static int SetInputRoutesCount (unsigned count, bool send);
    static int SetOutputRoutesCount (unsigned count, bool send);
    static unsigned mInputRoutesCount;
    static unsigned mOutputRoutesCount;

    /** While set, routes read and write the bulk tables. */
    static bool s_BulkTransferMode;
    /** Sends the bulk tables and ends the bulk transfer. */
    static void FinishBulkIOSettings();

    /** The map no longer is as the current preset has it: the next start leaves the preset alone. */
    static void LeavePreset();
    static void LeaveDefault();

    /** For whoever looks at many routes: while one lives they are read from a copy of the driver's tables, which is made
        when it is needed, and anew after a route was set. */
    class StReadTogether
    {
    public:
        StReadTogether();
        ~StReadTogether();

    private:
        JUCE_DECLARE_NON_COPYABLE (StReadTogether)
    };

    /** Takes a route from the saved I/O map. */
    DMixer::Status SetFromSavedIOMap (const SIOMapEntry*);

    std::unique_ptr<juce::XmlElement> ToXml() override { return nullptr; }
    bool ExportedAsString (DMixer::Property) override;
    void UpdatePropertyStates() override;
    bool CanUndo (DMixer::Property) override;

protected:
    CMxIORoutes (DMixer::ObjectType, const juce::String& name, ZTK2AudioDirection);

    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    bool TrackChanges (DMixer::Property) override { return false; }

private:
    /** This route as the bulk table or the driver has it; false when there is no such route. */
    bool Read (ZTK2DriverIoRouting& record, bool fromDriver, DMixer::Status& status) const;
    /** Keeps the record in the bulk table and, outside a bulk transfer, hands it to the driver. */
    bool Write (const ZTK2DriverIoRouting& record);
    void AnnounceRecord (const ZTK2DriverIoRouting& record);
    DMixer::Status SendRoutingToIOMap (const ZTK2DriverIoRouting& record);

    const ZTK2AudioDirection m_direction;
};

class CMxIORoutesDriverInputs : public CMxIORoutes
{
public:
    CMxIORoutesDriverInputs();
};

class CMxIORoutesDriverOutputs : public CMxIORoutes
{
public:
    CMxIORoutesDriverOutputs();
};
