#include "presets/ZTKCreatorNote.h"
#include "presets/ZTKHostServices.h"

#include "platform/ZTSafeName.h"

#include <cstring>
#include <dlfcn.h>
#include <elf.h>
#include <fstream>
#include <memory>
#include <vector>

struct ZTKBundle
{
    void* library;
    ZTVst2::PluginMain pluginMain;
};

namespace
{
constexpr size_t maxNameBytes = 251;
constexpr uint64_t maxNoteBytes = 65536;

template <typename Record>
bool read (std::ifstream& file, uint64_t position, Record* records, size_t count = 1)
{
    file.seekg ((std::streamoff) position);
    return bool (file.read (reinterpret_cast<char*> (records), std::streamsize (sizeof (Record) * count)));
}

/** A note's parts begin at multiples of 4. */
constexpr size_t padded (size_t size) { return (size + 3) & ~size_t (3); }

bool holdsMakersNote (const std::vector<char>& notes)
{
    const ZTKCreatorNote own;
    for (size_t at = 0; at + sizeof (Elf64_Nhdr) <= notes.size();)
    {
        if (at + sizeof (own) <= notes.size() && std::memcmp (&notes[at], &own, sizeof (own)) == 0)
            return true;
        Elf64_Nhdr note;
        std::memcpy (&note, &notes[at], sizeof (note));
        at += sizeof (note) + padded (note.n_namesz) + padded (note.n_descsz);
    }
    return false;
}

bool isMakersFile (const std::string& path)
{
    std::ifstream file (path, std::ios::binary);
    Elf64_Ehdr header;
    if (! read (file, 0, &header) || std::memcmp (header.e_ident, ELFMAG, SELFMAG) != 0
        || header.e_phentsize != sizeof (Elf64_Phdr))
        return false;

    std::vector<Elf64_Phdr> segments (header.e_phnum);
    if (! read (file, header.e_phoff, segments.data(), segments.size()))
        return false;
    for (const auto& segment : segments)
    {
        if (segment.p_type != PT_NOTE || segment.p_filesz > maxNoteBytes)
            continue;
        std::vector<char> notes (segment.p_filesz);
        if (read (file, segment.p_offset, notes.data(), notes.size()) && holdsMakersNote (notes))
            return true;
    }
    return false;
}
} // namespace

uint8_t FindMachOPlugin (const char* name, const FSRef* folder, ZTKBundle** bundle, uint8_t,
                         uint8_t skipCreatorCheck)
{
    const auto fileName = std::string (name).substr (0, maxNameBytes) + ".vst";
    const auto path = std::string (folder->path) + "/" + fileName;
    if (! ZTSafeName::isSafePart (fileName) || (! skipCreatorCheck && ! isMakersFile (path)))
        return 0;

    void* const library = ::dlopen (path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (library == nullptr)
        return 0;
    const auto pluginMain = reinterpret_cast<ZTVst2::PluginMain> (::dlsym (library, "VSTPluginMain"));
    if (pluginMain == nullptr)
    {
        ::dlclose (library);
        return 0;
    }
    *bundle = new ZTKBundle{ library, pluginMain };
    return 1;
}

ZTVst2::AEffect* LoadMachOPlugin (ZTVst2::audioMasterCallback host, ZTKBundle* bundle, int* resources)
{
    auto* const effect = bundle->pluginMain (host);
    const bool isUsable = effect == nullptr || effect->magic == ZTVst2::kEffectMagic;
    *resources = isUsable ? 0 : -1;
    return isUsable ? effect : nullptr;
}

bool UnloadMachOPlugin (ZTKBundle* bundle, int)
{
    ::dlclose (bundle->library);
    delete bundle;
    return false;
}

void* getPluginClassObject (ZTVst2::AEffect* effect) { return effect != nullptr ? effect->object : nullptr; }
