#include "driver/card/CardSockets.h"

#include "driver/card/CardSamples.h"
#include <algorithm>

CardSockets::CardSockets (const CardModel& cardModel)
    : model (cardModel), frames (size_t (CardDesk::kMaxFrames) * cardModel.outputSockets.size())
{
}

template <class Change>
void CardSockets::change (Change&& apply)
{
    const std::lock_guard<std::mutex> held (lock);
    auto changed = std::make_unique<Cables> (*cables.read());
    apply (*changed);
    cables.publish (std::move (changed));
}

void CardSockets::lay (std::shared_ptr<const CardSound> sound, bool hasBand)
{
    change (
        [&] (Cables& changed)
        {
            changed.sound = std::move (sound);
            changed.soundStart = numHeard;
            changed.hasBand = hasBand;
        });
}

void CardSockets::connect (std::shared_ptr<CardSoundDevice> speakers,
                           std::shared_ptr<CardSoundDevice> microphone)
{
    change (
        [&] (Cables& changed)
        {
            changed.speakers = std::move (speakers);
            changed.microphone = std::move (microphone);
        });
}

void CardSockets::feed (std::shared_ptr<const CardSound> sound) { lay (std::move (sound), false); }
void CardSockets::feedBand() { lay (nullptr, true); }
void CardSockets::feedNothing() { lay (nullptr, false); }

bool CardSockets::feed (const std::string& name, std::string& error)
{
    if (name == "off")
        feedNothing();
    else if (name == "band")
        feedBand();
    else if (auto sound = CardSound::load (name, error))
        feed (std::move (sound));
    else
        return false;
    return true;
}

std::shared_ptr<CardRecorder> CardSockets::record (std::shared_ptr<CardRecorder> recorder)
{
    change ([&] (Cables& changed) { std::swap (changed.recorder, recorder); });
    return recorder;
}

bool CardSockets::hasDevice() const
{
    const auto current = cables.read();
    return current->speakers != nullptr || current->microphone != nullptr;
}

void CardSockets::fillInputs (CardDesk& desk, uint32_t numFrames, uint32_t sampleRate)
{
    const auto current = cables.read();
    const CardSound* const sound = current->sound.get();
    const uint32_t numChannels = sound != nullptr ? sound->numChannels : 0;
    const uint64_t first = numHeard - current->soundStart;
    for (uint32_t channel = 0; channel < model.inputSockets.size(); ++channel)
    {
        float* const samples = desk.input (model.inputSockets[channel].index);
        if (channel < numChannels)
            for (uint32_t i = 0; i < numFrames; ++i)
                samples[i] = CardSample::toFloat (sound->sample (first + i, channel));
        else if (current->hasBand && channel < CardBand::kNumMusicians)
            band.play (channel, samples, numFrames, sampleRate);
        else
            std::fill_n (samples, numFrames, 0.0f);
    }
    if (current->microphone != nullptr && sound == nullptr && ! current->hasBand)
        current->microphone->record (desk.input (model.inputSockets[0].index),
                                     desk.input (model.inputSockets[1].index), numFrames, sampleRate);
    numHeard += numFrames;
}

void CardSockets::takeOutputs (const CardDesk& desk, uint32_t numFrames, uint32_t sampleRate)
{
    const auto current = cables.read();
    const auto output = [&] (uint32_t socket)
    { return desk.output (model.outputSockets[socket].index - CardSignal::kNumInputs); };
    if (current->speakers != nullptr)
        current->speakers->play (output (0), output (1), numFrames, sampleRate);
    if (current->recorder == nullptr)
        return;
    const auto numChannels = uint32_t (model.outputSockets.size());
    for (uint32_t channel = 0; channel < numChannels; ++channel)
    {
        const float* const samples = output (channel);
        for (uint32_t i = 0; i < numFrames; ++i)
            frames[size_t (i) * numChannels + channel] = CardSample::fromFloat (samples[i]);
    }
    current->recorder->write (frames.data(), numFrames, numChannels);
}
