#include "plug/PlugSettings.h"

std::string PlugSettings::getText (const char* name)
{
    char text[256] = {};
    unsigned int size = sizeof (text) - 1;
    return OsDataGetBuf (kSettings, name, kXRegString, text, &size, 0) == 0 ? text : "";
}
