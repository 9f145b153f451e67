#pragma once

#include "driver/card/CardModel.h"
#include "driver/card/CardPrograms.h"
#include "driver/common/CZTPublished.h"

/** The programs in the strips of a card's mixer, by input. Both sides of a stereo strip have the same. */
struct CardStrips
{
    std::array<CardChain, CardSignal::kNumInputs> chains;
};

/** Follows the messages and the memory that tell a card which programs its strips have. For the thread that steps the
    DSPs; the sound sees what is published. */
class CardInserts
{
public:
    /** A DSP has the chain of a strip from now on, or no longer. */
    void setChain (CardMemory&, uint32_t input, uint32_t secondInput, uint32_t head);

    /** A DSP has carried out a command, which may have changed its programs. */
    void refresh (CardMemory&);

    const CZTPublished<CardStrips>& strips() const { return published; }

private:
    struct Place
    {
        const CardMemory* owner = nullptr;
        uint32_t secondInput = 0, head = 0;
    };

    void readChains (CardMemory&);

    std::array<Place, CardSignal::kNumInputs> places;
    CardStrips current;
    CZTPublished<CardStrips> published;
};
