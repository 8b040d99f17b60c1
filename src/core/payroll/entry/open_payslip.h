// One employee's payslip while it is being entered: its heading, lines, cumuls, comments and
// absences are changed in memory, then stored together. The caller holds the employee's lock.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/calculation/payslip_calculation.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/absence_table.h"

#include <array>
#include <map>
#include <memory>
#include <set>
#include <tuple>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct F_CUMSAL;

// What payslip entry changes in the personnel record.
struct EnteteBulletin {
    Day debut;
    Day fin;
    Day dateDePaie;
    Byte type = 0;
    std::array<ShortString<60>, 3> commentaires;
    Day finChoisie; // the end that comes back with an earlier start

    bool operator==(const EnteteBulletin&) const = default;
};

// Printed under an item.
struct CommentaireRubrique {
    std::array<ShortString<30>, 2> lignes;
    Byte report = 0; // it survives the closing

    bool isEmpty() const { return lignes[0].isBlank() && lignes[1].isBlank(); }
    bool operator==(const CommentaireRubrique&) const = default;
};

// A cumul that the employee's model offers for entry.
struct VariableDePaie {
    QString groupe;
    F_CST constante;
};

class BulletinEnSaisie : public FileOwner {
public:
    BulletinEnSaisie();
    ~BulletinEnSaisie() override;

    // Forgets every change and reads that record of F_SAL. False when it cannot be read.
    bool load(RecordNumber salarie);
    bool recharge() { return load(position_); }

    const F_SAL& salarie() const { return *salarie_; }
    const F_RENSSAL& fiche() const { return *fiche_; }
    bool isModified() const;
    // The values of the lines are those of a calculation of what is entered now.
    bool isUpToDate() const;
    // Differs after anything was entered or read again.
    using Version = std::tuple<int, int, int, int, EnteteBulletin>;
    Version version() const;
    // Gives another owner this employee, with his lines and cumuls, as they are in memory.
    void copyInto(FileOwner& autre);

    EnteteBulletin entete;
    TTabABS absences{*this, OptionNature::AbsenceReelle};
    TTabABS absencesPrevues{*this, OptionNature::AbsencePrevue};

    // --- Lines

    // The items of the payslip, in the order of their calculation.
    const std::vector<F_RUB>& rubriques() const { return rubriques_; }
    LigneBulletin ligne(const F_RUB& rubrique);
    // False when the payslip is full.
    bool addRubrique(const F_RUB& rubrique);
    void removeRubrique(const F_RUB& rubrique);
    // The variable that gives the element, when it is a number.
    VariableDuNombre variable(const F_RUB& rubrique, Element element);
    // What was typed, on the line or in that variable; not entered when nothing was.
    Operand saisi(const F_RUB& rubrique, Element element);
    // An operand that is not entered gives the element back to the model or the item. `evenements`
    // is what dated events give the variable now, when that is known better than by the last
    // calculation.
    void enter(const F_RUB& rubrique, Element element, const Operand& operande,
               std::optional<double> evenements = {});
    // What the element takes when nothing is entered on the payslip.
    Operand operandeParDefaut(const F_RUB& rubrique, Element element);
    CommentaireRubrique commentaire(int rubrique) const;
    void commente(int rubrique, const CommentaireRubrique& commentaire);

    // --- Cumuls

    const std::vector<VariableDePaie>& variables() const { return variables_; }
    // Blank when the employee has none of that number.
    F_CUMSAL cumul(int numero);
    bool enterOneCumul(int numero, Operand operande);
    // Gives it back to the calculation.
    bool giveBackCumul(const F_CST& constante);

    // For a change made straight to the lines or cumuls of this owner.
    void markModifie() { ++changes_; }
    DemandeCalcul askCalcul() const;

    // --- Storing. A payslip that was calculated goes back to be calculated.

    // The two halves of a save: inside the caller's transaction, and once it has committed.
    [[nodiscard]] bool write();
    void apresEcriture();
    // Both, when something has changed.
    [[nodiscard]] bool save();
    // Saves, calculates and stores the result. The user is told why it could not. A departure's
    // indemnities may still be to come: he isn't asked for them then.
    bool compute(bool indemnitesAVenir = false);

private:
    bool calculateAndStore();
    QString natureSupprimee() const;
    bool writeAbsences(TTabABS& table);
    void listeRubriques();
    void listeVariables();
    bool rereadSalarie();
    bool writeCommentaire(int rubrique);
    void maintienSuit(bool indemnites);

    const File<F_SAL> salarie_ = files().add<F_SAL>();
    const File<F_RENSSAL> fiche_ = files().add<F_RENSSAL>();
    RecordNumber position_ = 0;
    std::unique_ptr<DonneesDePaie> plan_;
    F_RENSSAL lue_;
    EnteteBulletin enteteLu_;
    std::vector<F_RUB> rubriques_;
    std::vector<VariableDePaie> variables_;
    std::map<int, CommentaireRubrique> commentaires_;
    std::set<int> commentairesModifies_;
    int readings_ = 0;
    int changes_ = 0; // since the last reading
    bool maintienSuitIndemnites_ = false;
};

// Gives the payslip an active line for the item. False when there is no room.
bool activateRubrique(Class_BulletinSalarie& lignes, const F_RUB& rubrique);
void desactiveRubrique(Class_BulletinSalarie& lignes, const F_RUB& rubrique);

// What is typed on a line of the payslip that begins on that day. An amount that comes each month
// ends with his contract: typed once more, even the same one is due.
Operand saisiePour(const F_RENSSAL& fiche, DayNumber debut, Operand saisie);

// Daily benefits that were given to a payslip bring the salary that is kept during the stoppage, if
// it has that item without an amount.
void proposeMaintienAvec(DonneesDePaie& plan, Class_BulletinSalarie& lignes, const F_RUB& rubrique,
                         Element element, const Operand& donne);

// Whether that is such an amount, which nobody typed.
bool estPropose(const Operand& saisi);

// Whether a value may be typed for that element of the item's line.
bool elementSaisissable(const F_RUB& rubrique, const LigneBulletin& ligne, Element element);

} // namespace ravo
