#include "driver/card/CardInserts.h"

void CardInserts::setChain (CardMemory& memory, uint32_t input, uint32_t secondInput, uint32_t head)
{
    if (input >= places.size() || (head == 0 && places[input].owner != &memory))
        return; // another DSP has taken the strip over already
    places[input] = { &memory, secondInput, head };
    readChains (memory);
}

void CardInserts::refresh (CardMemory& memory)
{
    if (memory.takeWatchedChange())
        readChains (memory);
}

void CardInserts::readChains (CardMemory& memory)
{
    CardStrips next;
    for (uint32_t input = 0; input < places.size(); ++input)
    {
        const Place& place = places[input];
        if (place.head == 0)
            continue;
        CardChain chain = current.chains[input];
        if (place.owner == &memory)
        {
            chain = CardChain::read (memory, place.head);
            chain.isInStrip = true;
            chain.owner = input | place.secondInput << 8;
            memory.watch (place.head);
            for (const CardProgram& program : chain.programs)
                memory.watch (program.block);
        }
        if (place.secondInput < places.size())
            next.chains[place.secondInput] = chain;
        next.chains[input] = std::move (chain);
    }
    memory.takeWatchedChange();
    if (next.chains == current.chains)
        return;
    current = std::move (next);
    published.publish (std::make_unique<CardStrips> (current));
}
