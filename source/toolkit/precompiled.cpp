#include "ZTToolkit.h"
