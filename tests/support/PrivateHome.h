#pragma once

#include "support/BinFolder.h"

#include <cstdlib>
#include <filesystem>
#include <string>

/** A home folder for one test process: what the code under test writes is seen by nobody else and goes with
    it. The plug-ins that come with the programs are not there; a test has those that it installs. */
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
        hideInstalledPlugIns();
    }

    ~PrivateHome()
    {
        // threads that go on until the program is gone may write meanwhile
        std::error_code error;
        for (int attempt = 0; attempt < 20; ++attempt)
            if (std::filesystem::remove_all (path, error); ! error)
                break;
    }

private:
    void hideInstalledPlugIns()
    {
        const auto support = path / "support";
        std::filesystem::create_directory (support);
        ::setenv ("ZTK_INSTALL_SUPPORT", support.c_str(), 1);

        std::error_code ignored;
        const auto installed = std::filesystem::path (BinFolder()).parent_path() / "share" / "Zentara Audio";
        for (const auto& entry : std::filesystem::directory_iterator (installed, ignored))
            if (entry.path().filename() != "Corvane")
                std::filesystem::create_directory_symlink (entry.path(), support / entry.path().filename());
    }

    std::filesystem::path path;
};
