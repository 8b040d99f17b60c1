// Loadable modules. Each holds a private copy of the core, and shares no state with its caller: it
// opens the company again, by its path, and is to the caller what another workstation would be. So
// call it with no transaction in progress, and holding no record that it must write.
//
//     ravo_module(Example FILE EXAMPLE.DLL SOURCES example.cpp EXPORTS Run DEPENDS workstation)
//
//     extern "C" std::int16_t Run(Block* block)            // in the module
//     {
//         return moduleEntry([&] { Workstation workstation(WorkstationRole::Guest); ...; return 0;
//         });
//     }
//
//     const Module module("EXAMPLE.DLL");                  // in the caller
//     if (const auto run = module.entry<std::int16_t(Block*)>("Run"))
//         run(&block);
//
// Nothing that the module made may outlive it: copy the characters of a text, since a QString may
// point into the module.
#pragma once

#include <QString>

#include <cstdint>
#include <functional>

namespace ravo {

// Loaded for the life of this object.
class Module {
public:
    // The file is among the programs, whatever its case; never in the current folder.
    explicit Module(const QString& fileName);
    ~Module();
    Module(const Module&) = delete;
    Module& operator=(const Module&) = delete;

    explicit operator bool() const { return handle_ != nullptr; }

    // Null when the module is not loaded, or has no such entry.
    template <typename Function>
    Function* entry(const char* name) const
    {
        return reinterpret_cast<Function*>(address(name));
    }

private:
    void* address(const char* name) const;

    void* handle_ = nullptr;
};

// What an entry answers when its body did not. The reason is on standard error.
namespace ModuleFailure {
constexpr std::int16_t Fatal = -1;
constexpr std::int16_t Exception = -2;
} // namespace ModuleFailure

// The frame of every entry of a module. The first one gives the module its caller's product folder
// and switches or, under a program that is not ours, finds them. A module that keeps a session from
// one entry to the next gives `abandon`, which ends it after a failure.
std::int16_t moduleEntry(const std::function<int()>& body,
                         const std::function<void()>& abandon = {}) noexcept;

} // namespace ravo
