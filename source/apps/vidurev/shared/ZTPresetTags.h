#pragma once

/** The words that tell VST2's preset and bank files apart. They are big-endian, like all in such a file. */
namespace ZTPresetTags
{
constexpr int tag (const char (&t)[5]) { return (t[0] << 24) + (t[1] << 16) + (t[2] << 8) + t[3]; }

constexpr int fileTag = tag ("CcnK");
constexpr int formatVersion = 1;
constexpr int programNameBytes = 28;

/** The four contents such a file can have. */
enum Content : int
{
    kProgram = tag ("FxCk"),      ///< parameter values of one program
    kProgramChunk = tag ("FPCh"), ///< the plug-in's own data for one program
    kBank = tag ("FxBk"),         ///< a list of whole program files
    kBankChunk = tag ("FBCh")     ///< the plug-in's own data for all programs
};
} // namespace ZTPresetTags
