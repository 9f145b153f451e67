#include "paint/builtin/ZTBuiltIn.h"

#include "paint/ZTFiles.h"

namespace
{
void writeBytes (juce::String& source, const juce::MemoryBlock& data)
{
    constexpr size_t perLine = 32;
    for (size_t i = 0; i < data.getSize(); ++i)
        source << (int) (juce::uint8) data[i] << (i % perLine == perLine - 1 ? ",\n" : ",");
}

bool writeNamespace (const juce::File& folder, const juce::String& name, const ZTBuiltIn::Files& files)
{
    juce::String header = "#pragma once\n\nnamespace " + name + "\n{\n";
    juce::String source = "#include <cstring>\n\n";
    juce::String names, lookup;
    source.preallocateBytes (1 << 22);

    for (const auto& file : files)
    {
        const auto bytes = "bytes_of_" + file.name;
        source << "static const unsigned char " << bytes << "[] = {\n";
        writeBytes (source, file.data);
        source << "0 };\n\n";
        header << "extern const char* " << file.name << ";\n";
        names << "    \"" << file.name << "\",\n";
        lookup << "    { \"" << file.name << "\", " << name << "::" << file.name << ", "
               << (int) file.data.getSize() << " },\n";
    }

    source << "namespace " << name << "\n{\n";
    for (const auto& file : files)
        source << "extern const char* " << file.name << ";\nconst char* " << file.name
               << " = (const char*) bytes_of_" << file.name << ";\n";
    source << "\nextern const char* namedResourceList[];\nconst char* namedResourceList[] = {\n"
           << names << "};\n"
           << "extern const int namedResourceListSize;\nconst int namedResourceListSize = "
           << (int) files.size() << ";\n\n"
           << "const char* getNamedResource (const char* name, int& sizeInBytes);\n"
           << "const char* getNamedResource (const char* name, int& sizeInBytes)\n{\n"
           << "    static const struct { const char* name; const char* data; int size; } all[] = {\n"
           << lookup << "    };\n"
           << "    for (const auto& each : all)\n        if (std::strcmp (each.name, name) == 0)\n        {\n"
           << "            sizeInBytes = each.size;\n            return each.data;\n        }\n"
           << "    sizeInBytes = 0;\n    return nullptr;\n}\n}\n";
    header << "\nextern const char* namedResourceList[];\nextern const int namedResourceListSize;\n\n"
           << "/** Null for a name that is not in the list. */\n"
           << "const char* getNamedResource (const char* name, int& sizeInBytes);\n}\n";
    return ZTFiles::writeText (folder.getChildFile (name + ".h"), header)
           && ZTFiles::writeText (folder.getChildFile (name + ".cpp"), source);
}
} // namespace

namespace ZTBuiltIn
{
File picture (const juce::String& name, float width, float height,
              const std::function<void (ZTCanvas&)>& paint, float scale)
{
    ZTCanvas canvas (width / scale, height / scale, scale);
    paint (canvas);
    juce::MemoryOutputStream data;
    juce::PNGImageFormat().writeImageToStream (canvas.image(), data);
    return { name + "_png", data.getMemoryBlock() };
}

void addForAllScreens (Files& files, const juce::String& name, float width, float height,
                       const std::function<void (ZTCanvas&)>& paint)
{
    files.push_back (picture (name, width, height, paint));
    files.push_back (picture (name + "_large", width * 2, height * 2, paint, 2));
}

File drawing (const juce::String& name, const juce::String& svg)
{
    return { name + "_svg", { svg.toRawUTF8(), svg.getNumBytesAsUTF8() } };
}

bool write (const juce::File& folder)
{
    return writeNamespace (folder, "Rack_Resources", console())
           && writeNamespace (folder, "ZTKLookAndFeelResources", toolkit())
           && writeNamespace (folder, "SnapshotEditorResources", recallPlugIn())
           && writeNamespace (folder, "PluginBarResources", plugInBar());
}
} // namespace ZTBuiltIn
