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

CardModel makeCorvane()
{
    CardModel model;
    model.name = "corvane";
    model.inputChannels = channels ({
        { in, 0, 2, 0x0001 },  // MIC/LINE/HIZ
        { in, 2, 2, 0x0103 },  // MIC/LINE
        { in, 4, 4, 0x0305 },  // LINE
        { in, 12, 4, 0x0401 }, // ADAT
        { in, 20, 4, 0x0405 },
        { in, 8, 2, 0x0501 },  // S/PDIF
        { in, 24, 8, 0x0701 }, // VIRTUAL
        { out, 0, 2, 0x0901 }, // MON
        { in, 16, 4, 0x0201 }, // AUX
    });
    model.outputChannels = channels ({
        { out, 0, 2, 0x0901 },      // MON
        { out, 8, 8, 0x0301 },      // LINE
        { out, 16, 8, 0x0401 },     // ADAT
        { out, 6, 2, 0x0501 },      // S/PDIF
        { in, 24, 8, 0x0701 },      // VIRTUAL
        { out, 2, 4, 0x0A01 },      // CUE 1 and 2
        { out, 24, 4, 0x0A05 },     // CUE 3 and 4
        { nullptr, 0, 10, 0x0C01 }, // RESERVED
    });
    // MIC/LINE, LINE, ADAT, S/PDIF; MONITOR, LINE, ADAT, S/PDIF, PHONES
    model.inputSockets = signals ({ { in, 0, 8 }, { in, 12, 4 }, { in, 20, 4 }, { in, 8, 2 } });
    model.outputSockets = signals ({ { out, 0, 2 }, { out, 8, 16 }, { out, 6, 2 }, { out, 28, 4 } });
    // ADAT 5 to 8, VIRTUAL, AUX2, CUE 3 and 4
    model.silentAtHighRates =
        signals ({ { in, 20, 4 }, { in, 24, 8 }, { in, 18, 2 }, { out, 20, 4 }, { out, 24, 4 } });
    return model;
}

template <typename Fits>
const CardModel* findModel (Fits&& fits)
{
    static const CardModel models[] = { makeCorvane() };
    const auto found = std::find_if (std::begin (models), std::end (models), fits);
    return found != std::end (models) ? found : nullptr;
}
} // namespace

CardModel CardModel::corvane() { return *find (kZTK2Corvane); }

const CardModel* CardModel::find (const std::string& name)
{
    return findModel ([&] (const CardModel& model) { return model.name == name; });
}

const CardModel* CardModel::find (ZTK2DeviceType type)
{
    return findModel ([&] (const CardModel& model) { return model.type == type; });
}
