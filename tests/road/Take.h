#pragma once

#include "road/CardCables.h"
#include "road/WalkedCard.h"
#include "stream/ProgramStream.h"

#include <memory>

/** A program that records what lies on the inputs of the first cards, as long as one exists. */
class Take
{
public:
    explicit Take (int numUnits = 1) : numChannels (channelOf (numUnits - 1, 18)) {}

    /** A card also has what its mixer sends to programs, before the next one follows. */
    static int channelOf (int unit, int input)
    {
        return unit == 0 ? input : WalkedCard::of (unit - 1).numTaken + channelOf (unit - 1, input);
    }

    /** False when the driver refuses. */
    bool start()
    {
        constexpr uint32_t period = 256;
        stream = ProgramStream::open (ProgramStream::kRecord);
        if (stream == nullptr || ! stream->allocate (uint32_t (numChannels), period, framesKept))
            return false;
        stream->start();
        return true;
    }

    /** False when the card has stood still, or is gone. */
    bool runs() const { return stream->state() == ProgramStream::kFine; }

    /** What it got meanwhile, which is some seconds at most. */
    CardRecording record (const std::function<void()>& meanwhile) const
    {
        const auto first = stream->position();
        meanwhile();
        return read (first, stream->position());
    }

    /** What it gets from now on is next. */
    void forget() { nextFrame = stream->position(); }

    /** What it has got since the last call. After more than two seconds only the end is left. */
    CardRecording next()
    {
        const auto first = std::exchange (nextFrame, stream->position());
        return read (nextFrame - std::min<uint64_t> (nextFrame - first, framesKept * 2 / 3), nextFrame);
    }

    /** The first two frames that don't follow each other, in words, where the channel numbers them (CardCables). */
    static std::string findGap (const CardRecording& take, int numberedChannel)
    {
        constexpr double step = CardCables::numberStep;
        for (size_t frame = 1; frame < take.numFrames(); ++frame)
        {
            const double before = take.at (frame - 1, numberedChannel),
                         now = take.at (frame, numberedChannel),
                         next = before > (CardCables::numberedFrames - 0.5) * step ? step : before + step;
            if (std::abs (now - next) > step / 10)
                return "  frame " + std::to_string (before / step) + " of the take is followed by "
                       + std::to_string (now / step) + "\n";
        }
        return {};
    }

private:
    CardRecording read (uint64_t first, uint64_t end) const
    {
        std::vector<int32_t> samples;
        for (auto frame = first; frame < end;)
        {
            auto count = uint32_t (end - frame);
            const float* const frames = stream->frames (frame, count);
            for (uint32_t i = 0; i < count * uint32_t (numChannels); ++i)
                samples.push_back (int32_t (std::clamp (frames[i], -1.0f, 1.0f) * 2147483520.0f));
            frame += count;
        }
        return CardRecording (std::move (samples), numChannels);
    }

    static constexpr uint32_t framesKept = 1 << 17;
    const int numChannels;
    std::unique_ptr<ProgramStream> stream;
    uint64_t nextFrame = 0;
};
