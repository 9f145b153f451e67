#include "client/ZTClnt_Values.h"

#include "client/ZTClnt_Value.h"

#define APPLY(K, T) template class ZTClnt_Values<K, T>;
#define APPLY_SINGLE(T) template class ZTClnt_Value<T>;
#include "client/ZTClnt_ValueTypes.inc"
