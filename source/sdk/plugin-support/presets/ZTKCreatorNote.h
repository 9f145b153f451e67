#pragma once

#include <cstdint>

/** Marks a plug-in's file as one of the maker's, readable without loading it, which runs its code. */
struct ZTKCreatorNote
{
    static constexpr char ownerName[8] = "Zentara";
    static constexpr uint32_t creatorType = 1;
    static constexpr uint32_t maker = 'Z' << 24 | 'T' << 16 | 'K' << 8 | '!';

    uint32_t nameSize = sizeof (ownerName);
    uint32_t contentSize = sizeof (creator);
    uint32_t type = creatorType;
    char name[8] = "Zentara";
    uint32_t creator = maker;
};

/** Stands once in a plug-in's sources, outside any namespace. */
#define ZTK_IS_MAKERS_PLUG_IN                                                                                \
    extern "C" __attribute__ ((used, aligned (4), section (".note.zentara")))                                \
    const ZTKCreatorNote ztkCreatorNote{};
