#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

/** A home folder for one test process: what the code under test writes is seen by nobody else and goes with
    it. */
class PrivateHome
{
public:
    PrivateHome()
    {
        auto name = (std::filesystem::temp_directory_path() / "zt-test-XXXXXX").string();
        path = ::mkdtemp (name.data());
        ::setenv ("HOME", path.c_str(), 1);

        for (const auto* variable : { "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME",
                                      "XDG_RUNTIME_DIR", "XDG_DOCUMENTS_DIR" })
        {
            const auto folder = path / variable;
            std::filesystem::create_directory (folder);
            std::filesystem::permissions (folder, std::filesystem::perms::owner_all);
            ::setenv (variable, folder.c_str(), 1);
        }
    }

    ~PrivateHome()
    {
        std::error_code ignored;
        std::filesystem::remove_all (path, ignored);
    }

private:
    std::filesystem::path path;
};
