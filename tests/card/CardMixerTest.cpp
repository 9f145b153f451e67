#include "driver/card/VirtualCard.h"
#include "driver/pcie/PcieMixerRegisters.h"
#include "driver/pcie/PcieRegisters.h"
#include "support/Eventually.h"

#include <gtest/gtest.h>

/** Whoever waits for a quieter mix before he makes another one louder believes this. */
TEST (CardMixerTest, SettingsCountAsTakenWhenTheyAreHeard)
{
    constexpr uint32_t sent = kRegMixerWindow + kMixerHostSequence,
                       taken = kRegMixerWindow + kMixerConsumedSequence,
                       reported = kRegMixerWindow + kMixerReadbackReady;
    const auto clock = std::make_shared<CardClock>();
    VirtualCard card (CardModel::corvane(), 0x8000, clock);
    auto& sound = card.audioSide().cardStreams();

    clock->remove (sound);
    card.writeRegister (sent, 1);
    for (int round = 0; round < 3; ++round) // the firmware has long seen them
    {
        card.poke (reported, 0);
        ASSERT_TRUE (eventually ([&] { return card.peek (reported) == 1; }));
    }
    EXPECT_EQ (card.peek (taken), 0u) << "the sound stands still";

    clock->add (sound, 0);
    EXPECT_TRUE (eventually ([&] { return card.peek (taken) == 1; }));
}
