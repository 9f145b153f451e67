#include "plug/CZTKPlug.h"

void CZTKPlug::loadVSTPreset() {}
void CZTKPlug::saveVSTPreset() {}
void CZTKPlug::copyVSTPreset() {}
void CZTKPlug::pasteVSTPreset() {}
bool CZTKPlug::isClipboardPasteAvailable() { return false; }
