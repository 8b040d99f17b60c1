// The grids of a payslip being entered. Each declares its values, handlers and commands on the
// context that it is a member of, and passes what is typed straight on to the payslip.
#pragma once

#include "core/datamodel/records/F_CUMSAL.h"
#include "core/forms/handlers.h"
#include "core/payroll/entry/payslip_figures.h"
#include "toolkit/screens/lists/memory_rows.h"

#include <array>

namespace ravo {

class ContexteStandard;

// Those that change the rows of a grid.
namespace CommandeGrille {
constexpr int AjouterRubrique = 210;
constexpr int RetirerRubrique = 211;
constexpr int DetailRubrique = 212;
constexpr int SupprimerAbsence = 151;
constexpr int SupprimerAbsencePrevue = 251;
} // namespace CommandeGrille

// The lines, laid out as on paper: list 1, group 210.
class GrilleLignes {
public:
    GrilleLignes(ContexteStandard& contexte, BulletinEnSaisie& bulletin,
                 ChiffresDuBulletin& chiffres);

    // Null on an empty payslip.
    const F_RUB* rubriqueCourante() const;

private:
    // Their numbers in the group. The employee's amount is in one of Gain and Retenue.
    enum Colonne { Nombre = 10, Base, Taux, Gain, Retenue, TauxPatronal, MontantPatronal, Fin };

    void load(const F_RUB& rubrique);
    // With its comment, and marked when its amount is in no total.
    QString titreDe(const F_RUB& rubrique) const;
    // Pays or withholds nothing, and nothing was typed there.
    bool isIdle() const;
    std::optional<Element> elementDe(int colonne) const;
    Answer showCell(FieldCall& call);
    Answer validateCell(FieldCall& call);
    ScreenAnswer add();
    ScreenAnswer remove();
    ScreenAnswer detaille();

    const ContexteStandard& contexte_;
    BulletinEnSaisie& bulletin_;
    ChiffresDuBulletin& chiffres_;
    MemoryRows rows_;
    int code_ = 0;
    QString intitule_;
    std::array<double, Fin - Nombre> valeurs_{};
    bool idle_ = false;
};

// The cumuls (amounts kept from month to month, such as hours) that are entered each month: list 2,
// group 211.
class GrilleVariables {
public:
    GrilleVariables(ContexteStandard& contexte, BulletinEnSaisie& bulletin,
                    ChiffresDuBulletin& chiffres);

private:
    void load(int row);
    Answer showEntered(FieldCall& call);
    Answer validate(FieldCall& call);

    BulletinEnSaisie& bulletin_;
    ChiffresDuBulletin& chiffres_;
    MemoryRows rows_;
    QString groupe_;
    F_CST constante_;
    F_CUMSAL cumul_;
};

// An absence table: that of the payslip, of rank 1, or that of the planned absences, of rank 2. The
// first is list 15, group 225, handlers 121 to 128 and commands 150 and 151; the second list 25,
// group 226, handlers 221 to 228 and commands 250 and 251.
class GrilleAbsences {
public:
    GrilleAbsences(ContexteStandard& contexte, TTabABS& table, int rang = 1);

private:
    void load(int row);
    // Shows what the table made of the value.
    Answer accepted(FieldCall& call);
    Answer validateNature(FieldCall& call);
    Answer validateNombre(FieldCall& call);
    Answer validateMotif(FieldCall& call);

    TTabABS& table_;
    MemoryRows rows_;
    F_GHRSAL ligne_;
    QString nature_;
    QString motif_;
};

// Among those that the table takes; the list opens on `code`.
std::optional<F_GHR> chooseNature(const TTabABS& table, const QString& code = {});

// Whether the user is willing to lose the absences that he left incomplete, if there are any.
bool confirmeAbsences(BulletinEnSaisie& bulletin);

} // namespace ravo
