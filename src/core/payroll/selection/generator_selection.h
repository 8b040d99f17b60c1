// Report-generator selections: up to 100 conditions on any field that the binders know, and up to
// 10 sort fields. Each is kept in "GA/<name>.SEL", the exact image of a SelectionGA.
#pragma once

#include "core/database/record_file.h"
#include "core/payroll/records/F_SGA.h"
#include "core/runtime/stored_types.h"

#include <functional>

namespace ravo {

enum class TypeValeurGA : Byte {
    Caracteres = 1,
    Chaine = 2,
    Octet = 3,
    Entier = 4,
    Mot = 5,
    EntierLong = 6,
    Reel48 = 7,
    Simple = 8,
    Double = 9,
    Etendu = 10,
    Booleen = 11,
    Ensemble = 12, // the lower bound holds the accepted values, 0 to 31, as bits
    Date = 13,
};

// Which field a condition or a sort is about.
struct ChampGA {
    static constexpr int maxSize = 30;

    Int32 identifiant; // conditions that share it are alternatives
    Byte groupe = 0;
    Byte numero = 0;
    TypeValeurGA type{};
    Byte taille = 0;
};

// Which of the employee's records, items or constants, and over which period.
struct OptionsGA {
    enum GenrePeriode : Byte { Aucune = 0, Mois = 2, Trimestre = 3, Annee = 4, Dates = 5 };

    std::array<Byte, 14> designation{}; // a 16-bit number, or the code of a constant
    Int16 numeroPeriode;
    Int16 anneesAvant;
    Day debut;
    Day fin;
    GenrePeriode periode = Aucune;

    int occurrence() const { return *reinterpret_cast<const Int16*>(designation.data()); }
    QString code() const { return std::bit_cast<ShortString<13>>(designation); }
    void setOccurrence(int numero)
    {
        *reinterpret_cast<Int16*>(designation.data()) = std::int16_t(numero);
    }
    void setCode(const QString& code)
    {
        designation = std::bit_cast<decltype(designation)>(ShortString<13>(code));
    }
};

struct ConditionGA {
    using Borne = std::array<Byte, ChampGA::maxSize + 1>; // in the value's own type

    ChampGA champ;
    Borne minimum{};
    Borne maximum{};
    OptionsGA options;
};

struct TriGA {
    ChampGA champ;
    Byte saut = 0;
    Byte rupture = 0; // break and total
    OptionsGA options;
};

struct SelectionGA {
    Byte nbConditions = 0;
    std::array<ConditionGA, 100> toutesConditions{};
    Byte nbTris = 0;
    std::array<TriGA, 10> tousTris{};
    std::array<Byte, 4> reserved{};

    std::span<const ConditionGA> conditions() const
    {
        return std::span(toutesConditions).first(nbConditions);
    }
    std::span<const TriGA> tris() const { return std::span(tousTris).first(nbTris); }
};
static_assert(sizeof(ConditionGA) == 93 && sizeof(TriGA) == 33 && sizeof(SelectionGA) == 9636);

// The criterion kind, 1 to 5, that a field amounts to; 0 for any other field.
int genreDAffectation(const ChampGA& champ);

// Those kinds among conditions or sort fields, each once.
template <typename Entry>
std::vector<int> affectationKinds(std::span<const Entry> entries)
{
    std::vector<int> kinds;
    for (const Entry& entry : entries) {
        const int kind = genreDAffectation(entry.champ);
        if (kind != 0 && std::ranges::find(kinds, kind) == kinds.end())
            kinds.push_back(kind);
    }
    return kinds;
}

// The two ways of SELGA_LitEcrit. False, with a beep, for a name that is a path and for a file that
// is missing or damaged: such a selection must never pass for one that selects everybody.
[[nodiscard]] bool SELGA_Lit(const QString& nom, SelectionGA& selection);
[[nodiscard]] bool SELGA_Ecrit(const QString& nom, const SelectionGA& selection);
// Writes the current selection, or an empty one, as the user's working copy "GA/<program>.<user>".
[[nodiscard]] bool SELGA_EcritSelection();

// The selection in force; null when there is none, and while it is suspended.
SelectionGA* selectionGACourante();
inline bool SelectionGAAbsente()
{
    return selectionGACourante() == nullptr;
}
// An empty one unless there already is one.
SelectionGA& SELGA_AlloueSelection();
void SELGA_RazSelection();
void SELGA_LibereSelection();

// Sets the selection aside for its own lifetime.
class SELGA_Suspend {
public:
    explicit SELGA_Suspend(bool suspend = true);
    ~SELGA_Suspend();
    SELGA_Suspend(const SELGA_Suspend&) = delete;

private:
    bool suspended_;
    std::unique_ptr<SelectionGA> setAside_;
};

// The catalogue of the selections, created when missing, on its first record: "everybody". The
// record that it stands on names the current selection.
[[nodiscard]] bool SELGA_OuvreListe();
void SELGA_FermeListe();
const File<F_SGA>& listeSelectionsGA();
QString nomSelectionGACourante();

// Lets the user choose a selection and loads it; true when he did. The report generator fills it.
extern std::function<bool()> ChoisitSelectionGA;

} // namespace ravo
