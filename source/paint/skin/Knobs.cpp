/*
 * Describes the knobs, each as a film of all its positions in one tall picture. A row gives size,
 * number of frames, ring and colour; knobs() makes the record from it, and paintFilm draws the
 * frames when the picture is painted. The keys and the film depend on the same row, so the frames
 * stay where frame-height expects them.
 */
#include "paint/skin/ZTSkin.h"

namespace
{
struct Row
{
    const char* name;
    float size;
    // At least 2, since the position is divided by one less. An odd count has a frame exactly in
    // the middle: 31 of 63 gives 31 / 62 = 0.5.
    int frames;
    ZTPaint::Arc arc;
    ZTRole lit;
    float top = 0, bottom = 0; ///< rows that stay empty
    float light = 1;           ///< of the ring: its colour; 0 is dark, 2 white
};

using ZTPaint::Arc;

constexpr float caption = 11, level = 18, out = 0.3f;

constexpr Row rows[] = {
    { "Level-Small", 40, 63, Arc::left, ZTRole::text },
    { "Main-Level-Small", 40, 63, Arc::left, ZTRole::text },
    { "Pan", 40, 63, Arc::top, ZTRole::text },
    { "Pan-Small", 40, 63, Arc::top, ZTRole::text },
    { "Input-Pan-Small", 40, 63, Arc::top, ZTRole::text },
    { "Small-Green-Input", 36, 63, Arc::left, ZTRole::signal },
    { "Large-Green-Input", 46, 63, Arc::left, ZTRole::signal },
    { "Small-Orange-Input", 36, 63, Arc::left, ZTRole::engaged },
    { "Large-Orange-Input", 46, 63, Arc::left, ZTRole::engaged },
    // These tell which speakers play. Who takes red for green tells them apart by their brightness.
    { "Monitor-Green", 80, 49, Arc::left, ZTRole::signal, caption, level },
    { "Monitor-Red", 80, 49, Arc::left, ZTRole::alarm, caption, level, 0.75f },
    { "Monitor-Amber", 80, 49, Arc::left, ZTRole::engaged, caption, level, 1.2f },
    { "Monitor-Yellow", 80, 49, Arc::left, ZTRole::alternate, caption, level, 1.65f },
    { "Monitor-Green-Dim", 80, 49, Arc::left, ZTRole::signal, caption, level, out },
    { "Monitor-Red-Dim", 80, 49, Arc::left, ZTRole::alarm, caption, level, out },
    { "Monitor-Amber-Dim", 80, 49, Arc::left, ZTRole::engaged, caption, level, out },
    { "Monitor-Yellow-Dim", 80, 49, Arc::left, ZTRole::alternate, caption, level, out },
};

/** The largest knob between the empty rows: its ring is open below, so the cap's lower edge bounds it. */
void paintFilm (ZTCanvas& film, const Row& row)
{
    constexpr float capToRing = 0.72f, air = 1.5f;
    const float room = row.size - row.top - row.bottom;
    // Limited by the width or by the height, whichever is tighter. For 80 with 11 and 18 empty,
    // room is 51 and the radius (51 - 1.5) / 1.72, about 28.8. The middle is then at 39.8 and the
    // cap ends near 60.5, which is 1.5 above the lower empty rows.
    const float radius = juce::jmin (row.size / 2 - air, (room - air) / (1 + capToRing));
    const float y = row.bottom > 0 ? row.top + radius : row.size / 2 + radius * 0.06f;
    const auto lit = ZTPalette::colour (row.lit);
    // Above 1 the ring goes towards white, so 1.65 mixes in 0.65 of it. Up to 1 it comes out of
    // the dark readout colour, so 0.3 keeps little of its own.
    const auto ring = row.light > 1 ? ZTPalette::mixed (lit, juce::Colours::white, row.light - 1)
                                    : ZTPalette::mixed (ZTPalette::colour (ZTRole::readout), lit, row.light);

    for (int frame = 0; frame < row.frames; ++frame)
    {
        // A small picture each: shapes cost as much as the picture is high.
        ZTCanvas knob (row.size, row.size);
        ZTPaint::knob (knob.g, { row.size / 2, y }, radius, (float) frame / (float) (row.frames - 1), row.arc,
                       ring);
        // Frames lie one size apart without gaps, so the film needs size times frames in height:
        // 80 * 49 = 3920.
        film.add (knob, 0, row.size * (float) frame);
    }
}
} // namespace

ZTSkinRecords ZTSkin::knobs()
{
    ZTSkinRecords records;
    for (const auto& row : rows)
    {
        ZTSkinRecord record{ row.name, {}, {}, {} };
        setSize (record, fixed (row.size, row.size));
        record.set ("frame-height", (int) row.size * 2);
        // Only knobs with empty rows below get places for text, each 2 less than its rows: 11 and
        // 18 give 9 and 16.
        if (row.bottom > 0)
        {
            constexpr int air = 2;
            record.set ("text-above", (int) row.top - air);
            record.set ("text-below", (int) row.bottom - air);
        }
        record.pictures.push_back ({ "img-film", "Knobs/" + record.name + ".png",
                                     drawn (row.size, row.size * (float) row.frames),
                                     [row] (ZTCanvas& c) { paintFilm (c, row); } });
        records.push_back (std::move (record));
    }
    return records;
}
