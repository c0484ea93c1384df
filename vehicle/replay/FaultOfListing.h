#pragma once
#include <filesystem>
#include <string>

// Why a folder's files can't be listed; empty when they can, or when there is no such folder.
inline std::string FaultOfListing(const std::string& folder)
{
    std::error_code fault;
    const std::filesystem::directory_iterator files(folder, fault);
    return fault && fault != std::errc::no_such_file_or_directory ? fault.message() : std::string();
}
