#pragma once

#include "ZTToolkit.h"

class Ntwk_Socket;

/** Small things that servers, clients and the engine share. */
namespace Ntwk_Utils
{
/** This process's identity: random, made when first asked for. */
const juce::String& getProcessID();

/** The port the mixer server listens on and the console connects to: 4710, or $ZT_MIXER_PORT. */
int getMixerPort();

/** CRC-32. */
unsigned int checksum (const void* data, unsigned int length);

/** Takes one slash off the end of a path of at least two characters. */
void fixPath (juce::String& path);

/** The path of a URL, without its query and such a slash. */
juce::String getPath (const juce::URL& url);

/** The bits of a float as a hexadecimal number, and back; text that is no such number gives 0. */
std::string FloatToHex (float value);
float HexToFloat (const std::string& text);

/** The toolkit also takes halves of letters, and more bytes than one needs. */
bool isUTF8 (const char* data, size_t size);

/** Makes the value an empty array. */
void createJSONArray (juce::var& value);

void printServerInfo (const juce::String& title, const Ntwk_Socket& socket);

/** Where the network layer keeps the settings of that name, as a ZTSettingsFile. */
juce::File getPropertiesFile (const juce::String& name);
} // namespace Ntwk_Utils
