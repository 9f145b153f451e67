/*
 * Checks the skin on disk, a JSON file with its pictures, against the code that draws with it. The
 * JSON is parsed once and shared; forEachRecord walks its sections and hands each record to a
 * test, which loads the pictures that the record names. Two tests lay pictures on the palette's
 * strip colour and measure grey differences or text contrast, and the last compares the palette
 * with the colours that the look-and-feel gives out.
 */
#include "paint/Rack_LookAndFeel.h"
#include "paint/ZTPalette.h"
#include "shared/ZTKFilePaths.h"

#include <gtest/gtest.h>
#include <regex>
#include <set>

namespace
{
const juce::File& skinFolder()
{
    // Asked for once and kept for the whole process, so a later change to what GetZTKFilePath
    // would return is not seen here.
    static const juce::File folder (GetZTKFilePath (kPathLookAndFeel));
    return folder;
}

const juce::var& skin()
{
    // A file that is missing or cannot be parsed gives a var that is no object, which
    // forEachRecord reports.
    static const auto parsed = juce::JSON::parse (skinFolder().getChildFile ("LookAndFeel.txt"));
    return parsed;
}

template <typename Visit>
void forEachRecord (Visit&& visit)
{
    // A failed ASSERT leaves only this function: the calling test is marked as failed but runs on
    // with no record visited. Likewise a return inside a visitor ends just the visit to that one
    // record.
    ASSERT_TRUE (skin().isObject()) << "no skin in " << skinFolder().getFullPathName();
    for (const auto& section : skin().getDynamicObject()->getProperties())
        for (const auto& record : section.value.getDynamicObject()->getProperties())
            visit (section.name.toString(), record.name.toString(), record.value);
}

// Gives a null image both when the record lacks the key and when the file cannot be loaded.
// Callers that need to tell these apart must look at the keys themselves. The file is decoded
// again at each call.
juce::Image picture (const juce::var& record, const char* key)
{
    const auto name = record[key].toString();
    return name.isEmpty() ? juce::Image()
                          : juce::ImageFileFormat::loadFrom (skinFolder().getChildFile (name));
}

/** As the eye sees it on a strip, without colour. */
juce::Image onStripInGrey (const juce::Image& shown)
{
    // The strip lies beneath, so pictures that differ only in transparency are compared as they
    // look on screen. The grey is made last, after blending, and leaves red, green and blue equal.
    juce::Image ground (juce::Image::ARGB, shown.getWidth(), shown.getHeight(), true,
                        juce::SoftwareImageType());
    juce::Graphics g (ground);
    g.fillAll (ZTPalette::colour (ZTRole::strip));
    g.drawImageAt (shown, 0, 0);
    ground.desaturate();
    return ground;
}

double luminance (juce::Colour c)
{
    // Undoes the sRGB encoding, which is a straight line near black and a power curve above it.
    // The weights below add up to 1, so black gives 0 and white gives 1.
    const auto linear = [] (float v)
    { return v <= 0.04045f ? v / 12.92 : std::pow ((v + 0.055) / 1.055, 2.4); };
    return 0.2126 * linear (c.getFloatRed()) + 0.7152 * linear (c.getFloatGreen())
           + 0.0722 * linear (c.getFloatBlue());
}

double contrast (juce::Colour a, juce::Colour b)
{
    // The 0.05 keeps the divisor above zero and bounds the ratio: equal colours give 1, white and
    // black give 1.05 / 0.05 = 21. The order of the arguments does not matter.
    const double one = luminance (a) + 0.05, other = luminance (b) + 0.05;
    return juce::jmax (one, other) / juce::jmin (one, other);
}

juce::Colour fromText (const juce::String& text)
{
    // Expects three decimal numbers such as "255,128,0". A part that is absent reads as an empty
    // string and so counts as 0; the casts keep only the low eight bits.
    const auto parts = juce::StringArray::fromTokens (text, ",", {});
    return { (juce::uint8) parts[0].getIntValue(), (juce::uint8) parts[1].getIntValue(),
             (juce::uint8) parts[2].getIntValue() };
}
} // namespace

TEST (Skin, HasEveryRecordThatTheConsoleNames)
{
    std::set<juce::String> records;
    forEachRecord ([&] (const juce::String&, const juce::String& name, const juce::var&)
                   { records.insert (name); });

    // Record names are capitalised words with hyphens; views put some together from parts.
    const std::regex looksLikeName ("\"([A-Z][A-Za-z0-9]*(-[A-Za-z0-9]+)+)\"");
    // These match the pattern and are not all capitals, yet name no record.
    const std::set<juce::String> otherTexts = { "Hi-Z", "Plug-Ins" };
    int found = 0;
    const juce::File sources (juce::String::fromUTF8 (ZT_CONSOLE_SOURCES));
    for (const auto& file : sources.findChildFiles (juce::File::findFiles, true, "*.cpp;*.h"))
    {
        const auto source = file.loadFileAsString().toStdString();
        // The iterators point into source, so the text is held in a variable that outlives the
        // loop. The default-constructed end marks the end of the matches.
        for (std::sregex_iterator match (source.begin(), source.end(), looksLikeName), end; match != end;
             ++match)
        {
            const juce::String name ((*match)[1].str());
            if (name == name.toUpperCase())
                continue; // a caption
            // Searching inside the record names lets a part pass: the literal "A-B" is known if
            // there is a record "A-B-C". Upper and lower case must agree.
            const bool known =
                std::any_of (records.begin(), records.end(),
                             [&] (const juce::String& record) { return record.contains (name); });
            EXPECT_TRUE (known || otherTexts.count (name) != 0) << name << " in " << file.getFileName();
            ++found;
        }
    }
    // Without this a wrong source folder would yield no files, no matches and a test that passes
    // without having checked anything.
    EXPECT_GT (found, 100);
}

TEST (Skin, HasEveryPictureInTheSizeThatItsRecordSays)
{
    forEachRecord (
        [] (const juce::String& section, const juce::String& name, const juce::var& record)
        {
            // A key that is there but empty fails as well, since picture() then returns a null
            // image.
            for (const auto& key : record.getDynamicObject()->getProperties())
                if (key.name.toString().startsWith ("img"))
                    EXPECT_TRUE (picture (record, key.name.toString().toRawUTF8()).isValid())
                        << name << ": " << key.name.toString();

            const auto film = picture (record, "img-film");
            // The frames of a film lie one above another. With a frame height of 10, a film 610
            // pixels high has 61 frames, an odd number, and frame 30 has thirty on either side;
            // with 60 frames no frame would show the middle position.
            if (const int high = record["frame-height"]; film.isValid() && section == "Knobs")
            {
                EXPECT_EQ (film.getHeight() % high, 0) << name;
                EXPECT_EQ (film.getHeight() / high % 2, 1) << name << ": no frame is the exact middle";
                EXPECT_LE (film.getHeight(), 8192) << name;
                // The picture holds two pixels for each unit of the record's width: a width of 40
                // needs a film of 80.
                EXPECT_EQ (film.getWidth(), 2 * (int) record["width"]) << name;
            }
        });
}

TEST (Skin, TellsOnFromOffWithoutColour)
{
    forEachRecord (
        [] (const juce::String&, const juce::String& name, const juce::var& record)
        {
            const auto off = picture (record, "img-off"), on = picture (record, "img-on");
            // Needs both pictures; a record with only one of them has nothing to compare.
            if (off.isNull() || on.isNull())
                return;

            const auto greyOff = onStripInGrey (off), greyOn = onStripInGrey (on);
            int different = 0;
            for (int y = 0; y < off.getHeight(); ++y)
                for (int x = 0; x < off.getWidth(); ++x)
                    different +=
                        std::abs (greyOff.getPixelAt (x, y).getRed() - greyOn.getPixelAt (x, y).getRed())
                        >= 40;
            // At least one pixel in fifty has to differ clearly: 100 by 50 pixels need 100 such
            // pixels.
            EXPECT_GE (different * 50, off.getWidth() * off.getHeight()) << name;
        });
}

TEST (Skin, CanBeReadOnEveryKey)
{
    // Pairs each picture with the colour of the letters drawn on it; a key with a single picture
    // uses the off colour.
    constexpr const char* states[][2] = { { "img-off", "font-color-off" },
                                          { "img-on", "font-color-on" },
                                          { "img", "font-color-off" } };
    forEachRecord (
        [&] (const juce::String& section, const juce::String& name, const juce::var& record)
        {
            for (const auto& [image, colour] : states)
            {
                const auto plate = picture (record, image);
                if (section != "Buttons" || plate.isNull() || plate.getHeight() < 36
                    || ! record.hasProperty (colour))
                    continue;
                // Between the letters' place and the key's sides there is nothing but the plate.
                juce::Image ground (juce::Image::RGB, 1, 1, true, juce::SoftwareImageType());
                ground.setPixelAt (0, 0, ZTPalette::colour (ZTRole::strip));
                // The one-pixel image is a probe: the shift brings the plate's pixel at half its
                // width and three quarters of its height to 0, 0. For a plate of 80 by 40 that is
                // pixel 40, 30. The temporary Graphics ends with the statement, before the pixel
                // is read.
                juce::Graphics (ground).drawImageAt (plate, -plate.getWidth() / 2,
                                                     -plate.getHeight() * 3 / 4);
                // 4.5 to 1 is the least contrast that WCAG level AA asks for text of normal size.
                EXPECT_GE (contrast (ground.getPixelAt (0, 0), fromText (record[colour])), 4.5)
                    << name << ": " << image;
            }
        });
}

TEST (Skin, TakesItsColoursFromTheConsole)
{
    constexpr std::pair<int, ZTRole> same[] = {
        { 15, ZTRole::strip },    { 14, ZTRole::column }, { 17, ZTRole::well },   { 13, ZTRole::key },
        { 11, ZTRole::edge },     { 38, ZTRole::text },   { 37, ZTRole::value },  { 55, ZTRole::engaged },
        { 41, ZTRole::alarm },    { 48, ZTRole::signal }, { 54, ZTRole::chosen }, { 50, ZTRole::alternate },
        { 56, ZTRole::auxPlate }, { 19, ZTRole::third },
    };
    Rack_LookAndFeel look;
    // Comparing as text includes the alpha and makes a mismatch readable in the test's output.
    // Only colours listed above are checked.
    for (const auto& [number, role] : same)
        EXPECT_EQ (look.getColor ((ERackColor) number).toString(), ZTPalette::colour (role).toString())
            << number;
}
