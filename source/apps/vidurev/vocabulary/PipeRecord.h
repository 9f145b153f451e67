#pragma once

#include "vocabulary/CMxObject.h"

/** The kinds of record; on the wire each spells a word. */
enum PipeMessageType : juce::uint32
{
    kPipeCommand = 0x444e4d43,     ///< "CMND"
    kPipeResponse = 0x50534552,    ///< "RESP"
    kPipeNotification = 0x45544f4e ///< "NOTE"
};

enum PipeMessageCode : juce::uint32
{
    kPipeFindChild = 0,
    kPipeNumChildrenOfType = 1,
    kPipeGetProperty = 2,
    kPipeSetProperty = 3,
    kPipeAddPropertyChangeCallback = 4,
    kPipeRemovePropertyChangeCallback = 5,
    kPipeAddObjectChangeCallback = 6,
    kPipeRemoveObjectChangeCallback = 7,
    kPipeLoadFromSessionXml = 8,
    kPipeSaveToSessionXml = 9,
    kPipePropertyChangeNotification = 10,
    kPipeObjectChangeNotification = 11,
    kPipeRequestCommunicationPipe = 12,
    kPipePlugInNote = 13, ///< a PlugInNote as text, either way
    kPipePropertyInformation = 4096
};

/** The results of a connection's own operations. */
enum PipeStatus : int
{
    kPipeOK = 0,
    kPipeFailedToCreate = -1,
    kPipeFailedToConnect = -2,
    kPipeMessageTooLarge = -3,
    kPipeSequenceMismatch = -4,
    kPipeCodeMismatch = -5,
    kPipeInvalidResponseSize = -6,
    kPipeNotOpen = -7,
    kPipeResponseTimeout = -8,
    kPipeNotSent = -9
};

/** The attribute of a session's `mixer_tree` by which older plug-ins name the recording project whose mixer it is. They find it
    again in the sessions that they ask for. */
inline constexpr auto pipeProjectAttribute = "project";

const char* getPipeStatusStr (int status);
const char* getPipeMessageTypeStr (juce::uint32 type);
const char* getPipeMessageCodeStr (juce::uint32 code);

/** The value type of a property; -1 for an identifier that is none. */
int GetPropertyType (DMixer::Property property, PropertyType* out);

/** Lists travel as one block: its total size in four bytes, then the texts, each ended by a NUL. */
juce::MemoryBlock ConvertStringArrayToBlockOfMemory (const juce::StringArray& texts);
juce::MemoryBlock ConvertStringPairArrayToBlockOfMemory (const juce::StringPairArray& pairs);

/** Each reads as many texts or pairs as the block holds whole. */
juce::StringArray ConvertBlockOfMemoryToStringArray (const void* block, size_t size);
juce::StringPairArray ConvertBlockOfMemoryToStringPairArray (const void* block, size_t size);
