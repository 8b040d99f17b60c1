// What a company brings of the pay that it made elsewhere: the totals of its employees' payslip
// lines and cumuls, their closed months, and their work stoppages.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/company/payroll_parameters.h"

#include <QStringList>

#include <array>
#include <functional>
#include <optional>
#include <set>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct LigneDeFiche;

namespace ReprisePaie {
// By the check of the employee's key.
enum : int { Ligne = 20, Cumul = 22, MoisRubrique = 23, MoisCumul = 24, Arret = 1409 };
} // namespace ReprisePaie

// What a line gives a value to: its kind, its item or cumul, and its day.
using ValeurDonnee = std::array<int, 3>;
// None for a stoppage. `affectation`: as for reprisePaie.
std::optional<ValeurDonnee> valeurDonnee(int genre, RecordBytes lue,
                                         const LigneDeFiche& affectation);

// The closed months that an import gives to an employee, whose lines may come in several parts.
class MoisRepris {
public:
    struct Ligne {
        ValeurDonnee valeur{};
        Periode jours; // that its payslip pays
    };
    static std::optional<Ligne> ligne(int genre, RecordBytes lue, const LigneDeFiche& affectation);

    // To call before they are written: what former imports gave for the same days, under another
    // date, makes way for them. False when a write failed.
    [[nodiscard]] bool remplace(ContexteEvaluation& contexte, const std::vector<Ligne>& lignes);
    // Once all are written: what was replaced, and what the same months still have of former
    // imports.
    QStringList remarques(DonneesDePaie& donnees, int salarie) const;

private:
    using Bulletin = std::pair<int, int>; // the first and the last of a ValeurDonnee

    std::set<ValeurDonnee> donnees_;
    std::set<Bulletin> bulletins_;
    std::set<Bulletin> remplaces_;
};

// Does it to the context's employee. Answers an error, or 0.
using TravailDePaie = std::function<int(ContexteEvaluation&)>;
// The record that a line of that kind fills.
const TableDescription& ficheDeReprise(int genre);
// After his closed months: the untaken leave that another program paid went with the pay that
// earned it, as it does in a closing. False when a write failed.
[[nodiscard]] bool soldeLeBrutDesConges(ContexteEvaluation& contexte);
// Around them: the hours of these months that the general reduction counts, which follow from the
// rest of them. Before they are written, none is `connues`. False when a write failed.
[[nodiscard]] bool compteLesHeuresReduites(ContexteEvaluation& contexte, bool connues);
// Around them too: the commissions and the like of these months, and the employer's share of the
// health cover, as their lines have them. What a workbook gave for such a cumul itself stands.
[[nodiscard]] bool compteSelonLesLignes(ContexteEvaluation& contexte, bool connus);
// After his closed months too: the first day that each of them pays. One that is the total of
// several may come without it, and would make them one month; those that come apart later take
// their days from it. `remarques` says what was found. False when a write failed.
[[nodiscard]] bool dateLesTotaux(ContexteEvaluation& contexte, QStringList& remarques);
// Makes its values blank: a number that no line gives.
void emptyValeurs(RecordBytes fiche, const TableDescription& table);
// `affectation` is where he worked in that month: a line of F_HAFF.
TravailDePaie reprisePaie(int genre, RecordBytes lue, const LigneDeFiche& affectation);

} // namespace ravo
