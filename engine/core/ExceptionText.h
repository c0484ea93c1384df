#pragma once
#include <cstdlib>
#include <cxxabi.h>
#include <exception>
#include <memory>
#include <string>
#include <typeinfo>

// "std::runtime_error: what it says"
inline std::string ExceptionText(const std::exception& fault)
{
    const char* const coded = typeid(fault).name();
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(coded, nullptr, nullptr, nullptr), std::free);
    return std::string(name ? name.get() : coded) + ": " + fault.what();
}
