#include "engine/model/StPellaneXMLMode.h"

static bool isActive = false;

StPellaneXMLMode::StPellaneXMLMode() { isActive = true; }
StPellaneXMLMode::~StPellaneXMLMode() { isActive = false; }
bool StPellaneXMLMode::Active() { return isActive; }
