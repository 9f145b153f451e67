#pragma once

#include "paint/Rack_Images.h"
#include "paint/Rack_OpenGLTextureForProgram.h"
#include "paint/ZTLRUCache.h"

/** Pictures that a program keeps as textures, by name, and those draws that wait for the flush of their batch.

    Draws that look alike and have the same picture are one call of the card.
*/
template <typename DrawParams>
class Rack_OpenGLBatches
{
public:
    explicit Rack_OpenGLBatches (size_t mostTextures) : textures (mostTextures) {}

    std::shared_ptr<Rack_OpenGLTextureForProgram> texture (const std::string& name, const juce::Image& image)
    {
        auto found = textures.Find (name);
        if (found == nullptr)
        {
            found = std::make_shared<Rack_OpenGLTextureForProgram> (image);
            textures.Add (name, found);
        }
        return found;
    }

    /** Where draws of this batch, picture and look gather. */
    DrawParams& gather (unsigned batch, const std::string& name, const juce::Image& image, float alpha,
                        bool filled, juce::Colour fill)
    {
        const BatchImageKey key{ batch, Rack_Images::GetNameHash (name), alpha, filled,
                                 filled ? fill.getARGB() : 0 };
        auto& params = pending[key];
        if (params == nullptr)
        {
            const auto emptied = spare.find (key);
            params = emptied != spare.end() ? std::move (emptied->second) : std::make_shared<DrawParams>();
            if (emptied != spare.end())
                spare.erase (emptied);
        }
        if (params->texture == nullptr)
            params->texture = texture (name, image);
        return *params;
    }

    /** Draws what waits for this batch, unless an earlier one still waits. False when that is nothing. */
    template <typename Draw>
    bool flush (unsigned batch, Draw&& draw)
    {
        if (pending.empty() || pending.begin()->first.batch != batch)
            return false;

        while (! pending.empty() && pending.begin()->first.batch == batch)
        {
            auto gathered = pending.extract (pending.begin());
            auto& params = gathered.mapped();
            if (params->vertices.count > 0)
                draw (*params);
            params->Reset();
            spare.insert (std::move (gathered));
        }

        // A colour that is never drawn again needs no memory kept for it.
        if (spare.size() > mostSpare)
            spare.clear();
        return true;
    }

private:
    static constexpr size_t mostSpare = 512;

    struct BatchImageKey
    {
        unsigned batch;
        juce::uint64 name;
        float alpha;
        bool filled;
        juce::uint32 colour;

        bool operator<(const BatchImageKey& other) const
        {
            return std::tie (batch, name, alpha, filled, colour)
                   < std::tie (other.batch, other.name, other.alpha, other.filled, other.colour);
        }
    };

    std::map<BatchImageKey, std::shared_ptr<DrawParams>> pending, spare;
    ZTLRUCache<std::string, Rack_OpenGLTextureForProgram> textures;
};
