// The dictionary of the fields that selections, lists, letters and forms of the report generator
// may use. It is a tree: a source of records, its groups, their fields.
#pragma once

#include "core/payroll/selection/generator_selection.h"
#include "core/session/records/F_CRT.h"

#include <vector>

namespace ravo {

struct DefinedColumn;
struct NamedField;

namespace SourceGA {
constexpr int Racine = 255; // the group of all the sources
constexpr int Salaries = 11;
} // namespace SourceGA

// The groups whose fields need to be told which of the employee's records, items or constants.
namespace GroupeGA {
constexpr int Tables = 7, Constantes = 12, Rubriques = 24, Bulletins = 47, Evenements = 63,
              Lignes = 101, CoutsDeFormation = 161, Calculs = 249;
constexpr int Affectation = 34, formationRestante = 71;
constexpr int Conges = 37, reposRestant = 1, congesRestants = 2, congesEnCours = 4,
              dernierSolde = 5;
constexpr int champCalcul = 200; // of Calculs: a column that is computed from others
// What the editors of letters and forms insert by commands of their own: it is about the print, and
// not about an employee.
constexpr int Totaux = 236, Effectifs = 237, Ruptures = 239, Textes = 254;
constexpr int libelleDuTotal = 1, effectif = 23, codeDeRupture = 1, libelleDeRupture = 2, saut = 25,
              liste = 253, texteLibre = 255;
} // namespace GroupeGA
bool hasSeveralFiches(int groupe);
// Whether a column may say which nature of training costs it is about, or must say which group of
// them; 0 for neither, else the type of that code among the HR tables.
int tableDuCout(const F_CRT& champ);
// Whether its value is that of a period: an amount of an item, a constant, a cost.
bool hasPeriode(const F_CRT& champ);
// Whether it is a balance, which payslips carry on. Only that of the current month is known.
bool isSolde(const F_CRT& champ);

// Writes the program's file from its source. Throws on a failure, and on an entry that is no field.
void installDictionnaireGA();
// Reads it, and gives it to fieldDictionary() and HistoriqueDuChampGA. False when it is unusable.
[[nodiscard]] bool loadDictionnaireGA();

// By record number, from 1, which is what selections and templates store.
const std::vector<F_CRT>& dictionnaireGA();
const F_CRT* entreeDictionnaire(RecordNumber numero);
const F_CRT* entreeDictionnaire(int groupe, int numero);
// How to write a field of a company file. The schema tells it of one that is not in the dictionary.
DefinedColumn colonneDuChamp(const NamedField& champ);
// What the chooser shows of a group, in its order. `ligne` is the type of a list: some groups are
// about its lines.
std::vector<const F_CRT*> contenuDuGroupe(int groupe, int ligne = 0);

// The type of the lists whose lines alone have that field; 0 for a field of any list.
int ligneDuChamp(const F_CRT& champ);

inline bool isGroupe(const F_CRT& entree)
{
    return entree.CR_Code != entree.CR_Parent;
}
ChampGA champDe(const F_CRT& entree);

} // namespace ravo
