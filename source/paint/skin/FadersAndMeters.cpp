/*
 * Describes faders, meters and insert slots as skin records: keys with sizes and colours, and
 * pictures that each carry a lambda to paint them. Tables hold what differs between similar
 * controls, and made() turns a row into a record. Building a record paints nothing. The lambdas
 * run once the records are written, after the functions here have returned, so what they use must
 * be captured by value or have static storage. The switches and the signal light stack their looks
 * in one tall picture, frame below frame.
 */
#include "paint/skin/ZTSkin.h"

using namespace ZTPalette;

namespace
{
constexpr float scaleText = 9;

// Where the records of faders, switches and meters start. It adds a plain font-color to the off
// and on colours that setFont writes, all three the same.
ZTSkinRecord withScale (const char* name)
{
    ZTSkinRecord record{ name, {}, {}, {} };
    ZTSkin::setFont (record, scaleText, colour (ZTRole::text), colour (ZTRole::text));
    record.set ("font-color", asSkinText (colour (ZTRole::text)));
    return record;
}

struct Fader
{
    const char* name;
    // Whole numbers, since made() casts them to int for the keys while the pictures use them as
    // they are.
    float capWidth, capHeight, slotWidth;
    juce::Colour cap;
};

const Fader faderRows[] = {
    { "Main-Input-Fader", 24, 40, 8, colour (ZTRole::edge) },
    { "Sends-Input-Fader", 24, 40, 8, mixed (colour (ZTRole::edge), colour (ZTRole::third), 0.35f) },
    { "Send-Overview-Fader", 9, 6, 3, raised (colour (ZTRole::edge), 35) },
};

/** Half transparent in its middle, so that the mark below its lower end shows. */
void paintSlot (ZTCanvas& c)
{
    // Tells the two kinds of slot apart by width: 8 is wide, 3 is not. A wide 8 by 60 slot leaves
    // a groove of 6 by 56, a narrow 3 by 16 one a groove of 2 by 16. made() uses the same limit of
    // 4 for the picture's height, so change both together.
    const bool wide = c.area.getWidth() > 4;
    const auto groove = c.area.reduced (wide ? 1 : 0.5f, wide ? 2 : 0);
    // A pale copy 0.8 lower goes first; the groove painted over it leaves a light edge at the
    // lower end.
    c.g.setColour (juce::Colours::white.withAlpha (0.07f));
    c.g.fillRoundedRectangle (groove.translated (0, 0.8f), groove.getWidth() / 2);
    c.g.setColour (colour (ZTRole::readout).withAlpha (wide ? 0.68f : 1.0f));
    c.g.fillRoundedRectangle (groove, groove.getWidth() / 2);
    if (wide)
    {
        c.g.setColour (colour (ZTRole::readout));
        // The line is 1.5 thick and moved in by half of that, so its outer edge meets the
        // groove's. It gives the half transparent middle a solid rim.
        c.g.drawRoundedRectangle (groove.reduced (0.75f), groove.getWidth() / 2 - 0.75f, 1.5f);
    }
}

ZTSkinRecord made (const Fader& row)
{
    auto record = withScale (row.name);
    const juce::String file = juce::String ("Faders/") + row.name;
    record.set ("width-cap", (int) row.capWidth);
    record.set ("height-cap", (int) row.capHeight);
    record.set ("width-slot", (int) row.slotWidth);
    record.set ("retna-slot", true);
    record.pictures.push_back (
        { "img-cap", file + "-cap.png", drawn (row.capWidth, row.capHeight),
          [row] (ZTCanvas& c)
          {
              // The margin of the large caps would take 4 of the 6 units of the smallest one. With
              // half a unit all round, its 9 by 6 becomes 8 by 5.
              const bool tiny = row.capHeight < 12;
              ZTPaint::faderCap (c.g, tiny ? c.area.reduced (0.5f, 0.5f) : c.area.reduced (1, 2), row.cap);
          } });
    record.pictures.push_back (
        { "img-slot", file + "-slot.png", drawn (row.slotWidth, row.slotWidth > 4 ? 60 : 16), paintSlot });
    return record;
}

/** A switch with several places; one frame for each. */
ZTSkinRecord placesSwitch (const char* name, int places)
{
    constexpr float width = 150, height = 24;
    auto record = withScale (name);
    record.set ("width-slot", (int) width);
    record.set ("height-slot", (int) height);
    record.set ("width-margin", 0);
    record.pictures.push_back (
        { "img-slot", juce::String ("Faders/") + name + ".png", drawn (width, height * (float) places),
          [places] (ZTCanvas& c)
          {
              const float step = width / (float) places;
              for (int frame = 0; frame < places; ++frame)
              {
                  const float top = height * (float) frame;
                  // The groove reaches 4 past the middles of the outer places. With three places a
                  // step is 50 and the middles are 25, 75 and 125, so it runs from 21 to 129.
                  ZTPaint::well (c.g, { step / 2 - 4, top + 9.5f, width - step + 8, 5 }, ZTRole::readout);
                  // Marks for all places go into each frame before the cap, which then covers the
                  // pair at its own place.
                  for (int place = 0; place < places; ++place)
                  {
                      const float middle = step * ((float) place + 0.5f);
                      c.g.setColour (colour (ZTRole::text).withAlpha (0.5f));
                      c.g.fillRect (middle - 0.75f, top + 2, 1.5f, 4.0f);
                      c.g.fillRect (middle - 0.75f, top + 18, 1.5f, 4.0f);
                  }
                  // Frame n has the cap at place n: frame 1 of three puts it around 75, from 67 to
                  // 83.
                  const ZTPaint::Area cap (step * ((float) frame + 0.5f) - 8, top + 2, 16, 20);
                  ZTPaint::plate (c.g, cap, colour (ZTRole::edge), ZTPaint::wellCorner,
                                  ZTPaint::Height::raised);
                  c.g.setColour (colour (ZTRole::value));
                  c.g.fillRect (cap.withSizeKeepingCentre (2, 18));
              }
          } });
    return record;
}

struct Meter
{
    const char* name;
    float width, height;
    // The space left free beside the bar. A right of 0 lets the bars of the halves of the bridge
    // reach their right edge, 5 wide out of 6.
    float left = 1, right = 1; ///< of the bar within it
    ZTRole ground = ZTRole::readout;
};

constexpr Meter meterRows[] = {
    { "Mono-Input-Meter", 12, 211 },
    { "Left-Input-Meter", 8, 211 },
    { "Right-Input-Meter", 8, 211 },
    { "Main-Meter-Bridge", 12, 23 },
    { "Left-Main-Meter-Bridge", 6, 23, 1, 0 },
    { "Right-Main-Meter-Bridge", 6, 23, 1, 0 },
    { "Monitor-Meter", 12, 300 },
    { "Monitor-Meter-Left", 16, 300 },
    { "Monitor-Meter-Center", 16, 300 },
    { "Monitor-Meter-Right", 16, 300 },
};

// The clip light takes the top 6, then come 2 of bare ground before the levels begin at 8. A meter
// 211 high has 211 - 8 - 1 = 202 left for levels.
constexpr float clipHeight = 6, contentTop = 8, contentBottom = 1;

/** From the top: above -6 dB, above -12 dB, below. */
void paintLevels (juce::Graphics& g, ZTPaint::Area bar, float light)
{
    // Bounds in elevenths of the bar, counted from the top. They meet without a gap and must end
    // at 11 to fill the bar. On one 202 high, a step is about 18.4, so the first two zones end
    // near 36.7 and 73.5.
    constexpr struct
    {
        ZTRole role;
        float from, to;
    } zones[] = { { ZTRole::engaged, 0, 2 }, { ZTRole::alternate, 2, 4 }, { ZTRole::signal, 4, 11 } };
    for (const auto& zone : zones)
    {
        g.setColour (dimmed (colour (zone.role), light));
        const float step = bar.getHeight() / 11;
        g.fillRect (bar.withTop (bar.getY() + step * zone.from).withHeight (step * (zone.to - zone.from)));
    }
}

// Writes x, y, width and height at double size, rounded. The levels of a meter 12 wide and 211
// high lie at 1, 8, 10, 202 and come out as "2 16 20 404".
juce::String inFilePixels (ZTPaint::Area area)
{
    const auto twice = (area * 2.0f).toNearestInt();
    return juce::String (twice.getX()) + " " + juce::String (twice.getY()) + " "
           + juce::String (twice.getWidth()) + " " + juce::String (twice.getHeight());
}

ZTSkinRecord made (const Meter& row)
{
    auto record = withScale (row.name);
    const ZTPaint::Area whole (row.width, row.height);
    const auto bar = whole.withTrimmedLeft (row.left).withTrimmedRight (row.right);
    // Both are cut from the same bar, so the clip light and the levels line up at the sides.
    const auto content = bar.withTrimmedTop (contentTop).withTrimmedBottom (contentBottom),
               clip = bar.withHeight (clipHeight);
    const juce::String file = juce::String ("Meters/") + row.name;

    record.set ("width", (int) row.width);
    record.set ("height", (int) row.height);
    record.set ("retna", true);
    record.set ("peak-height", 2);
    record.set ("bounds-content", inFilePixels (content));
    record.set ("bounds-clip", inFilePixels (clip));
    record.set ("inset-9-slice-content", "1 1 1 1");
    record.pictures = {
        { "img-background", file + "-unlit.png", drawn (row.width, row.height),
          [=] (ZTCanvas& c)
          {
              c.g.fillAll (colour (row.ground));
              // The unlit levels use the same rectangle that bounds-content names, and the lit
              // picture has exactly its size. Both go through paintLevels, so the zones of the two
              // meet at the same heights.
              paintLevels (c.g, content, 0.25f);
              c.g.setColour (dimmed (colour (ZTRole::alarm), 0.25f));
              c.g.fillRect (clip);
          } },
        { "img-content", file + "-lit.png", drawn (content.getWidth(), content.getHeight()),
          [] (ZTCanvas& c) { paintLevels (c.g, c.area, 1); } },
        { "img-clip", file + "-clip.png", drawn (clip.getWidth(), clip.getHeight()),
          [] (ZTCanvas& c) { c.g.fillAll (raised (colour (ZTRole::alarm), 20)); } },
    };
    return record;
}

/** A small light that brightens with the level. */
ZTSkinRecord signalPresent()
{
    constexpr float size = 5;
    constexpr int frames = 10;
    // Paints one state: a square of tray colour, a dark disc, and a lit disc 0.6 smaller all
    // round, which leaves a dark rim.
    const auto paint = [] (juce::Graphics& g, ZTPaint::Area area, juce::Colour lit)
    {
        g.setColour (colour (ZTRole::tray));
        g.fillRect (area);
        g.setColour (colour (ZTRole::readout));
        g.fillEllipse (area);
        g.setColour (lit);
        g.fillEllipse (area.reduced (0.6f));
    };

    auto record = withScale ("Signal-Present");
    record.set ("width", (int) size);
    record.set ("height", (int) size);
    // The cast binds before the product, so this is 5 * 2 = 10, twice the drawn height of a frame.
    record.set ("frame-height", (int) size * 2);
    record.set ("retna", true);
    record.pictures = {
        { "img-film", "Meters/Signal-Present.png", drawn (size, size * frames),
          [=] (ZTCanvas& c)
          {
              for (int frame = 0; frame < frames; ++frame)
                  paint (c.g, { 0, size * (float) frame, size, size },
                         mixed (colour (ZTRole::wellInTray), asLight (ZTRole::signal),
                                (float) frame / (frames - 1)));
          } },
        { "img-clip", "Meters/Signal-Present-clip.png", drawn (size, size),
          [=] (ZTCanvas& c) { paint (c.g, c.area, asLight (ZTRole::alarm)); }, 1 },
    };
    return record;
}
} // namespace

ZTSkinRecords ZTSkin::faders()
{
    ZTSkinRecords records;
    for (const auto& row : faderRows)
        records.push_back (made (row));
    records.push_back (placesSwitch ("DSP-Spanning-Slider-Desktop", 3));
    records.push_back (placesSwitch ("DSP-Spanning-Slider-Rackmount", 5));
    return records;
}

ZTSkinRecords ZTSkin::meters()
{
    ZTSkinRecords records;
    for (const auto& row : meterRows)
        records.push_back (made (row));
    records.push_back (signalPresent());
    return records;
}

ZTSkinRecords ZTSkin::inserts()
{
    struct Slot
    {
        const char* name;
        // The slot's height, and the side of the square picture with the plus.
        float height, plus;
    };
    constexpr Slot slots[] = { { "Small-Normal", 18, 9 }, { "Medium-Normal", 50, 14 } };

    // An empty slot, or one whose plug-in is off (grey) or can't run: that is red as a whole, since it is looked for among
    // dozens.
    const auto ground = [] (const ZTRole* mark)
    {
        return [mark] (ZTCanvas& c)
        {
            const auto well = colour (ZTRole::wellInTray);
            // Compares the role, not the pointer, so any mark with the alarm role turns the ground
            // red, with 0.45 of that colour mixed in.
            const bool isRed = mark != nullptr && *mark == ZTRole::alarm;
            ZTPaint::slot (c.g, c.area, isRed ? ZTPalette::mixed (well, colour (ZTRole::alarm), 0.45f) : well,
                           ZTPaint::Height::sunken, mark);
        };
    };
    // Static because the pictures hold their addresses after this function has returned; as plain
    // locals they would be gone by then.
    static constexpr ZTRole off = ZTRole::away, broken = ZTRole::alarm;

    ZTSkinRecords records;
    for (const auto& slot : slots)
    {
        ZTSkinRecord record{ slot.name, {}, {}, {} };
        setFont (record, 11, colour (ZTRole::value), colour (ZTRole::value));
        const juce::String file = juce::String ("Inserts/") + slot.name;
        record.pictures = {
            { "img-empty", file + "-empty.png", drawn (96, slot.height), ground (nullptr) },
            { "img-bypassed", file + "-off.png", drawn (96, slot.height), ground (&off) },
            { "img-disabled", file + "-broken.png", drawn (96, slot.height), ground (&broken) },
            { "img-plus", file + "-plus.png", drawn (slot.plus, slot.plus),
              [] (ZTCanvas& c)
              { ZTPaint::sign (c.g, ZTSign::plus, c.area, colour (ZTRole::text).withAlpha (0.6f)); } },
        };
        records.push_back (std::move (record));
    }
    return records;
}
