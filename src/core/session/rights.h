// What the user may do. Each function of the program has a number (a command's is the command
// times 100), and each user holds a word of 16 rights for it.
#pragma once

#include <QString>

#include <cstdint>
#include <vector>

namespace ravo {

// Besides the rights 0 to 15, a test may ask for:
constexpr int TousLesDroits = 254;
constexpr int UnDroit = 255;

constexpr std::uint16_t noRights = 0;
constexpr std::uint16_t allRights = 0xFFFF;

struct RightsTable {
    struct Entry {
        std::uint16_t function = 0;
        std::uint16_t rights = 0;
        std::uint8_t flag = 0;
        bool operator==(const Entry&) const = default;
    };

    std::vector<Entry> entries;

    // Null for a function that the table does not list.
    const Entry* find(int function) const;
    void set(int function, std::uint16_t rights);

    // A function that the table does not list is allowed.
    bool allows(int function, int right) const;

    bool operator==(const RightsTable&) const = default;
};

// Those of the user who has logged in. Empty, so allowing everything, until then.
RightsTable& currentRights();

bool UFILED_FonctionAutorisee(int function, int right = UnDroit);
bool UFILED_FonctionConnue(int function);

// The same test; a refusal beeps and says so.
bool requireRight(int function, int right = UnDroit);
void reportMissingRight();

// The administrator is the user with the blank code.
bool isAdministrator();

} // namespace ravo
