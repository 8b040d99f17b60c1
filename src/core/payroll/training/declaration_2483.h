// The yearly declaration of the training expenses, over the sessions that a filter accepts: what
// the payslips, the sessions and their participants give it, then what the user enters. Only
// Enregistre writes, and one declaration is kept: the last one.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_CERFA2483.h"
#include "core/datamodel/records/F_FORMATION.h"

#include <functional>
#include <vector>

namespace ravo {

class TForm2483 {
public:
    F_CERFA2483 fiche;

    // What follows from the record, and is printed with it.
    struct Derivees {
        int hommes = 0;
        int femmes = 0;
        int hommesFormes = 0;
        int femmesFormees = 0;
        double heures = 0;
        int salariesDIF = 0;
        double heuresDIF = 0;
        double heuresOuvertesDIF = 0;
        double cifDu = 0;
        double soldeCIF = 0;
        double profDu = 0;
        double soldeProf = 0;
        double participationDue = 0;
        double versementsOrganismes = 0;
        double depenses = 0;
        double excedent = 0;
        double insuffisance = 0;
        double report2 = 0;
        double report3 = 0;
        double reports = 0;
        double insuffisanceApresReport = 0;
        double cddDu = 0;
        double soldeCDD = 0;
        double majoration = 0;
        double sousTotalTresor = 0;
        double totalTresor = 0;
    } derivees;

    // What the sessions cost, and no declaration says: the last Calcule found it.
    enum class Raison { SansParticipant, SansTypeDAction, HorsPeriode };
    struct CoutNonDeclare {
        ShortString<10> session;
        double montant = 0;
        Raison raison = Raison::SansParticipant;
    };
    std::vector<CoutNonDeclare> nonDeclares;

    int sansBulletin = 0; // the employees some of whose payslips it could not find

    using Filtre = std::function<bool(const F_FORMATION&)>;

    // From the payroll, and from the sessions as they are stored. The identity that was entered for
    // the last declaration stays. False when `avance`, called after each employee, gives up, or
    // when a file can't be read.
    [[nodiscard]] bool Calcule(const Periode& periode, const Filtre& filtre,
                               const std::function<bool()>& avance);
    // The stored declaration; false when there is none.
    bool Consulte();
    [[nodiscard]] bool Enregistre() const;

    void CalculeTotaux();
    // The expenses of outside training are those computed, unless the user enters others.
    void CalculeMontants(bool recalculeExterne);
    // What it lacks of who declares, to whom and for which period, by the names of the fields.
    QStringList manquants() const;
};

} // namespace ravo
