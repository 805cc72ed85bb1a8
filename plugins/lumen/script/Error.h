#pragma once
#include <stdexcept>
#include <string>

namespace qelt::script
{

/** Why a program has ended early, in words for its author. */
struct Error : std::runtime_error
{
    /** Lines count from 1; 0 stands for none. */
    Error (int line, const std::string& message)
        : std::runtime_error (line > 0 ? "Line " + std::to_string (line) + ": " + message : message) {}
};

} // namespace qelt::script
