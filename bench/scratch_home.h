#pragma once
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

// A new folder that is the program's home, so that a benchmark touches none of the user's settings.
class ScratchHome {
public:
    ScratchHome()
    {
        if (!mkdtemp(m_path.data()))
            throw std::runtime_error("No temporary folder could be made.");
        setenv("HOME", m_path.c_str(), 1);
        unsetenv("XDG_CONFIG_HOME");
    }
    ScratchHome(const ScratchHome&) = delete;
    ~ScratchHome() { std::filesystem::remove_all(m_path); }

    const std::string& GetPath() const { return m_path; }

private:
    std::string m_path = std::filesystem::temp_directory_path() / "bench-XXXXXX";
};
