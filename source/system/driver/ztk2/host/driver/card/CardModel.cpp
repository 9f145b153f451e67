#include "driver/card/CardModel.h"

#include <algorithm>

namespace
{
using Signal = CardSignal (*) (uint32_t);
constexpr Signal in = CardSignal::input, out = CardSignal::output;

/** Signals or channels that follow each other. */
struct Run
{
    Signal signal; ///< null for channels that lead nowhere
    uint32_t first, count;
    uint16_t firstChannel = 0;
};

std::vector<CardSignal> signals (std::initializer_list<Run> runs)
{
    std::vector<CardSignal> all;
    for (const Run& run : runs)
        for (uint32_t i = 0; i < run.count; ++i)
            all.push_back (run.signal (run.first + i));
    return all;
}

std::vector<CardModel::Channel> channels (std::initializer_list<Run> runs)
{
    std::vector<CardModel::Channel> all;
    for (const Run& run : runs)
        for (uint32_t i = 0; i < run.count; ++i)
            all.push_back ({ uint16_t (run.firstChannel + i),
                             run.signal != nullptr ? run.signal (run.first + i) : CardSignal::none() });
    return all;
}

/** The rack interfaces with ADAT and S/PDIF, whatever their line inputs can do besides. */
CardModel makeRack (ZTK2DeviceType type, uint32_t numReserved)
{
    CardModel model (type);
    model.inputChannels = channels ({
        { in, 0, 2, 0x0001 },  // MIC/LINE/HIZ
        { in, 2, 2, 0x0103 },  // MIC/LINE
        { in, 4, 4, 0x0305 },  // LINE, or MIC/LINE
        { in, 12, 4, 0x0401 }, // ADAT
        { in, 20, 4, 0x0405 },
        { in, 8, 2, 0x0501 },  // S/PDIF
        { in, 24, 8, 0x0701 }, // VIRTUAL
        { out, 0, 2, 0x0901 }, // MON
        { in, 16, 4, 0x0201 }, // AUX
    });
    model.outputChannels = channels ({
        { out, 0, 2, 0x0901 },               // MON
        { out, 8, 8, 0x0301 },               // LINE
        { out, 16, 8, 0x0401 },              // ADAT
        { out, 6, 2, 0x0501 },               // S/PDIF
        { in, 24, 8, 0x0701 },               // VIRTUAL
        { out, 2, 4, 0x0A01 },               // CUE 1 and 2
        { out, 24, 4, 0x0A05 },              // CUE 3 and 4
        { nullptr, 0, numReserved, 0x0C01 }, // RESERVED
    });
    // MIC/LINE, LINE, ADAT, S/PDIF; MONITOR, LINE, ADAT, S/PDIF, PHONES
    model.inputSockets = signals ({ { in, 0, 8 }, { in, 12, 4 }, { in, 20, 4 }, { in, 8, 2 } });
    model.outputSockets = signals ({ { out, 0, 2 }, { out, 8, 16 }, { out, 6, 2 }, { out, 28, 4 } });
    // ADAT 5 to 8, VIRTUAL, AUX2, CUE 3 and 4
    model.silentAtHighRates =
        signals ({ { in, 20, 4 }, { in, 24, 8 }, { in, 18, 2 }, { out, 20, 4 }, { out, 24, 4 } });
    return model;
}

/** With sixteen lines each way, and no phones. */
CardModel makeLineRack (ZTK2DeviceType type)
{
    CardModel model (type);
    model.inputChannels = channels ({
        { in, 0, 8, 0x0301 }, // LINE
        { in, 12, 4, 0x0309 },
        { in, 20, 4, 0x030D },
        { in, 8, 2, 0x0601 },  // AES/EBU
        { in, 24, 8, 0x0701 }, // VIRTUAL
        { out, 0, 2, 0x0901 }, // MON
        { in, 16, 4, 0x0201 }, // AUX
    });
    model.outputChannels = channels ({
        { out, 0, 2, 0x0901 },      // MON
        { out, 8, 16, 0x0301 },     // LINE
        { out, 6, 2, 0x0601 },      // AES/EBU
        { in, 24, 8, 0x0701 },      // VIRTUAL
        { out, 2, 4, 0x0A01 },      // CUE 1 and 2
        { out, 24, 4, 0x0A05 },     // CUE 3 and 4
        { nullptr, 0, 16, 0x0C01 }, // RESERVED
    });
    model.inputSockets = signals ({ { in, 0, 8 }, { in, 12, 4 }, { in, 20, 4 }, { in, 8, 2 } });
    model.outputSockets = signals ({ { out, 0, 2 }, { out, 8, 16 }, { out, 6, 2 } });
    model.silentAtHighRates = signals ({ { in, 24, 8 }, { in, 18, 2 }, { out, 24, 4 } });
    return model;
}

/** The desktop interface. Its first cues leave through the phones and through lines 3 and 4. */
CardModel makeDesktop (ZTK2DeviceType type)
{
    CardModel model (type);
    model.inputChannels = channels ({
        { in, 0, 2, 0x0001 },  // MIC/LINE/HIZ and MIC/LINE
        { out, 0, 2, 0x0901 }, // MON
        { in, 24, 4, 0x0701 }, // VIRTUAL
        { in, 12, 4, 0x0401 }, // ADAT
        { in, 20, 4, 0x0405 },
        { in, 8, 2, 0x0501 },  // S/PDIF
        { in, 16, 4, 0x0201 }, // AUX
        { in, 2, 2, 0x0B01 },  // TALKBACK
    });
    model.outputChannels = channels ({
        { out, 0, 2, 0x0901 },      // MON
        { out, 4, 2, 0x0A03 },      // CUE 2, in lines 3 and 4
        { in, 24, 4, 0x0701 },      // VIRTUAL
        { out, 2, 2, 0x0A01 },      // CUE 1, in the phones
        { nullptr, 0, 10, 0x0C01 }, // RESERVED
    });
    // MIC/LINE, ADAT, S/PDIF, TALKBACK; MONITOR, PHONES, LINE 3 and 4
    model.talkback = in (2);
    model.inputSockets = signals ({ { in, 0, 2 }, { in, 12, 4 }, { in, 20, 4 }, { in, 8, 2 }, { in, 2, 1 } });
    model.outputSockets = signals ({ { out, 0, 2 }, { out, 28, 4 } });
    model.silentAtHighRates = signals ({ { in, 14, 2 }, { in, 20, 4 }, { in, 24, 4 }, { in, 18, 2 } });
    model.alternates[0] = 30;
    return model;
}

CardModel addGainBypass (CardModel model)
{
    model.canBypassMonitorGain = true;
    return model;
}

/** The racks that one can talk from. */
CardModel makeTalkbackRack (ZTK2DeviceType type)
{
    CardModel model = makeRack (type, 16);
    model.hasMonitorReferences = true;
    model.talkback = in (10);
    model.inputSockets.push_back (model.talkback);
    const auto more = channels ({ { in, 10, 2, 0x0B01 } });
    model.inputChannels.insert (model.inputChannels.end(), more.begin(), more.end());
    return model;
}

template <typename Fits>
const CardModel* findModel (Fits&& fits)
{
    static const CardModel models[] = { makeRack (kZTK2Corvane, 10),
                                        addGainBypass (makeRack (kZTK2CorvaneBlack, 16)),
                                        addGainBypass (makeLineRack (kZTK2C16Black)),
                                        makeTalkbackRack (kZTK2Talvik4),
                                        makeTalkbackRack (kZTK2Talvik8),
                                        makeDesktop (kZTK2Kelmoor) };
    const auto found = std::find_if (std::begin (models), std::end (models), fits);
    return found != std::end (models) ? found : nullptr;
}
} // namespace

CardModel::CardModel (ZTK2DeviceType deviceType)
    : name (ZTK2Models::Find (deviceType)->picture), type (deviceType)
{
    constexpr uint32_t isNewFormat = 1u << 31, revision = 1 << 4, familyNamedBySerial = 15;
    const ZTK2Model& model = *ZTK2Models::Find (type);
    const auto& identity = model.identity;
    const uint32_t numDSPs = model.Has (ZTK2Model::sixDSPs) ? 6 : std::max (model.cards[0].numDSPs, 1u);
    descriptor = isNewFormat | (identity.family != 0 ? identity.family : familyNamedBySerial) << 20
                 | numDSPs << 8 | revision;
    if (identity.serial[0] != 0)
        serial.replace (4, 4, identity.serial);
}

CardModel CardModel::corvane() { return *find (kZTK2Corvane); }

const CardModel* CardModel::find (const std::string& name)
{
    return findModel ([&] (const CardModel& model) { return model.name == name; });
}

const CardModel* CardModel::find (ZTK2DeviceType type)
{
    return findModel ([&] (const CardModel& model) { return model.type == type; });
}
