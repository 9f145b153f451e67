/*
 * Holds the helpers that fill skin records, and writes the finished skin to a folder. write() goes
 * through the sections, turns their records into JSON objects, paints the pictures those name, and
 * saves the whole as LookAndFeel.txt at the end.
 */
#include "paint/skin/ZTSkin.h"

#include "paint/ZTFiles.h"
#include "paint/ZTTypefaces.h"

#include <set>

// Searches from the back, so the latest of several values for a key counts, as it does in
// asObject. An unknown key gives a void var.
juce::var ZTSkinRecord::get (const char* key) const
{
    const auto last = std::find_if (keys.rbegin(), keys.rend(),
                                    [&] (const ZTKey& each) { return juce::String (each.name) == key; });
    return last != keys.rend() ? last->value : juce::var();
}

namespace ZTSkin
{
void setFont (ZTSkinRecord& record, float size, juce::Colour off, juce::Colour on, const char* style)
{
    record.set ("font", ZTTypefaces::mainFamily);
    // Cuts off fractions: 9.5 becomes 9.
    record.set ("font-size", (int) size);
    record.set ("font-style", style);
    record.set ("font-color-off", ZTPalette::asSkinText (off));
    record.set ("font-color-on", ZTPalette::asSkinText (on));
}

void setSize (ZTSkinRecord& record, ZTSize size)
{
    record.size = size;
    // Other fits are only kept in the record and write no keys here.
    if (size.fit == ZTFit::fixed || size.fit == ZTFit::fixedStretched)
    {
        record.set ("width", (int) size.width);
        record.set ("height", (int) size.height);
    }
    if (size.fit == ZTFit::fixedStretched)
        record.set ("stretch", true);
}

void setOutline (ZTSkinRecord& record, juce::Colour colour, float corner, int inset)
{
    const juce::String side (inset);
    record.set ("color-outline", ZTPalette::asSkinText (colour));
    record.set ("outline-corner", corner);
    record.set ("outline-thickness", 2);
    record.set ("inset-outline", side + " " + side + " " + side + " " + side);
}

namespace
{
juce::var asObject (const ZTSkinRecord& record)
{
    juce::DynamicObject::Ptr object = new juce::DynamicObject();
    for (const auto& key : record.keys)
        object->setProperty (key.name, key.value);
    // Comes after the keys, so a picture replaces a plain value of the same name.
    for (const auto& picture : record.pictures)
        object->setProperty (picture.key, picture.file);
    return object.get();
}

bool writePicture (const juce::File& folder, const ZTSkinPicture& picture)
{
    ZTCanvas canvas (picture.size.width, picture.size.height, picture.scale);
    picture.paint (canvas);
    return ZTFiles::writePicture (folder.getChildFile (picture.file), canvas.image());
}
} // namespace

bool write (const juce::File& folder)
{
    juce::DynamicObject::Ptr skin = new juce::DynamicObject();
    std::set<juce::String> written;
    bool good = true;

    for (const auto& section : sections)
    {
        juce::DynamicObject::Ptr records = new juce::DynamicObject();
        for (const auto& record : section.records())
        {
            records->setProperty (record.name, asObject (record));
            for (const auto& picture : record.pictures)
                if (written.insert (picture.file).second)
                    good = writePicture (folder, picture) && good;
        }
        skin->setProperty (section.name, records.get());
    }
    return ZTFiles::writeText (folder.getChildFile ("LookAndFeel.txt"), juce::JSON::toString (skin.get()))
           && good;
}
} // namespace ZTSkin
