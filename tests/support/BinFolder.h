#pragma once

#include <filesystem>
#include <string>

/** Where the programs and libraries of this build lie: beside the test that runs. */
inline std::string BinFolder()
{
    return std::filesystem::read_symlink ("/proc/self/exe").parent_path().string();
}
