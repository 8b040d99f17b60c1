// The callbacks through which a job pulls records from its caller, one set for each mask level.
#pragma once

#include <bitset>
#include <functional>
#include <initializer_list>

namespace ravo {

enum class DemandeFiche {
    Premiere = 0,     // go to the first record of the level
    NouvellePage = 1, // a page begins: stay on the current record and answer Prete
    Suivante = 2,     // the record is printed: go to the next
};

// The answers of a record callback.
namespace ReponseFiche {
constexpr int Fin = 0;
constexpr int Prete = 1;
constexpr int SurNouvellePage = 2;   // to Suivante: ready, and it starts a page
constexpr int TantQuIlYALaPlace = 3; // to Suivante: its blocks are repeated while they fit
// Added to an answer: the job returns to its caller, and goes on at the next call.
constexpr int Suspend = 128;

constexpr int preteSi(bool trouvee)
{
    return trouvee ? Prete : Fin;
}
} // namespace ReponseFiche

// A set of mask blocks: Blocs{1, 10}.
struct Blocs : std::bitset<64> {
    Blocs() = default;
    Blocs(std::initializer_list<int> numeros)
    {
        for (const int numero : numeros)
            set(numero);
    }
};

using LectureFiche = std::function<int(DemandeFiche)>;
// The blocks to print for the current record. It is asked again after a page break.
using ChoixBlocs = std::function<Blocs()>;
// Asked when a page or the level ends: true prints the blocks once more.
using Repetition = std::function<bool(int compte, const Blocs& blocsAvecHauteur)>;

// The answer of a record callback that walks a container, with `position` on the current record.
template <typename Container, typename Iterator>
int readFrom(Container& records, Iterator& position, DemandeFiche demande)
{
    if (demande == DemandeFiche::Premiere)
        position = records.begin();
    else if (demande == DemandeFiche::Suivante)
        ++position;
    return ReponseFiche::preteSi(position != records.end());
}

// Of a level that has a single record, where blocks are chosen.
inline int uneFiche(DemandeFiche demande)
{
    return ReponseFiche::preteSi(demande != DemandeFiche::Suivante);
}

struct NiveauEdition {
    LectureFiche lectureFiche{}; // without one, the level has a single record
    ChoixBlocs choixBlocs{};     // without one, every block prints
    Repetition repetition{};
};

} // namespace ravo
