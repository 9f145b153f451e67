#pragma once

#include <cstdint>

/** Marks a plug-in's file as one of the maker's, readable without loading it, which runs its code. */
struct ZTKCreatorNote
{
    uint32_t nameSize = sizeof (name);
    uint32_t contentSize = sizeof (creator);
    uint32_t type = 1;
    char name[8] = "Zentara";
    uint32_t creator = 0x5A544B21; // "ZTK!"
};

/** Stands once in a plug-in's sources, outside any namespace: the same note, word for word. A variable in its place
    would get room around it from the compiler's checks. */
#define ZTK_IS_MAKERS_PLUG_IN                                                                                \
    __asm__(".pushsection .note.zentara, \"a\", @note\n"                                                     \
            ".balign 4\n"                                                                                    \
            ".long 8, 4, 1\n"                                                                                \
            ".asciz \"Zentara\"\n"                                                                           \
            ".long 0x5A544B21\n"                                                                             \
            ".popsection");
