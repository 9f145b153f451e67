#include "engine/session/CMxFileMgr.h"

namespace DMixer
{
CMxFileMgr* CMxFileMgr::sFileMgr = nullptr;

CMxFileMgr::~CMxFileMgr() { sFileMgr = nullptr; }
} // namespace DMixer
