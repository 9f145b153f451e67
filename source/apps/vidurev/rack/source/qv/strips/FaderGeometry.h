#pragma once

/** Where the cap of a fader lies and how far it travels, in pixels. Positions run from 0 at the lower end to 1. */
struct FaderGeometry
{
    static constexpr int plainCap = 40; ///< without a skin record

    int margin = 0; ///< above and below the travel
    int cap = plainCap;
    int overlap = 0;          ///< how far the cap reaches past each end of the travel
    bool slotIsWhole = false; ///< the slot spans all but the margins

    float travel (int height) const;
    /** How far the position changes when the pointer moves down that many pixels; a fader too low to travel stays. */
    float PixelsToValueDelta (float pixels, int height) const;
    float GetFaderTop (float position, int height) const;
    bool capHolds (float y, float position, int height) const;

    int halfCap() const { return cap / 2; }
    int slotTop() const { return halfCap() + margin - overlap; }
    int slotBottom (int height) const { return height - slotTop(); }
};
