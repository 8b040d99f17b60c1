#include "app/programs/counted_memory.h"

#include "core/runtime/trace.h"

#include <atomic>
#include <cstdlib>
#include <mutex>
#include <new>
#include <unordered_map>

namespace ravo {
namespace {

struct Block {
    int size;
    int number;
};

// The table of the counted blocks stays out of the count.
template <typename T>
struct PlainMemory {
    using value_type = T;

    PlainMemory() = default;
    template <typename U>
    PlainMemory(const PlainMemory<U>&)
    {
    }
    bool operator==(const PlainMemory&) const { return true; }

    T* allocate(std::size_t count) { return static_cast<T*>(std::malloc(count * sizeof(T))); }
    void deallocate(T* memory, std::size_t) { std::free(memory); }
};

using Blocks = std::unordered_map<void*, Block, std::hash<void*>, std::equal_to<>,
                                  PlainMemory<std::pair<void* const, Block>>>;

std::atomic<bool> counting = false;
thread_local bool writing = false; // a line of the trace takes memory too
std::mutex guard;
int lastNumber = 0;

Blocks& blocks()
{
    // Never destroyed: the last blocks are given back after everything else.
    static Blocks& table = *new (PlainMemory<Blocks>().allocate(1)) Blocks;
    return table;
}

void write(QStringView text, const Block& block)
{
    writing = true;
    DEBUGW_EcritTraceCompteurs(text, block.size, 0, block.number);
    writing = false;
}

void DEBUGW_AlloueCompte(void* memory, std::size_t size)
{
    std::unique_lock lock(guard);
    const Block block = blocks()[memory] = {int(size), ++lastNumber};
    lock.unlock();
    write(u"A ALLOC", block);
}

void DEBUGW_LibereCompte(void* memory)
{
    std::unique_lock lock(guard);
    const auto counted = blocks().extract(memory);
    lock.unlock();
    if (counted)
        write(u"A FREE ", counted.mapped());
}

} // namespace

void DEBUGW_CompteMemoire()
{
    // The trace does not outlive the program's last steps.
    std::atexit([] { counting = false; });
    counting = true;
}

} // namespace ravo

// The other forms of new and delete call these.
void* operator new(std::size_t size)
{
    void* memory = std::malloc(size ? size : 1);
    while (!memory) {
        const std::new_handler handler = std::get_new_handler();
        if (!handler)
            throw std::bad_alloc();
        handler();
        memory = std::malloc(size ? size : 1);
    }
    if (ravo::counting && !ravo::writing)
        ravo::DEBUGW_AlloueCompte(memory, size);
    return memory;
}

void operator delete(void* memory) noexcept
{
    if (memory && ravo::counting && !ravo::writing)
        ravo::DEBUGW_LibereCompte(memory);
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept
{
    operator delete(memory);
}

// The standard library has these two as well, but AddressSanitizer's own would not go with ours.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    try {
        return operator new(size);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

void operator delete(void* memory, const std::nothrow_t&) noexcept
{
    operator delete(memory);
}
