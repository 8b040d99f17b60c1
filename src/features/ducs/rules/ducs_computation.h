// The computation of the declarations to the funds: what each establishment owes each fund for a
// period. It works everything out before it writes, in one transaction:
//
//   1. the payslips are read                                        computation/payslips.h
//   2. the period of each fund is found, if none was asked for      computation/undeclared.h
//      what is owed becomes declarations                            computation/due.h
//      they take the place of the earlier ones, or are deducted     computation/replacement.h
//   3. what has changed is written                                  ducs_register.h
//
// The states of a declaration, and who decides each:
//
//   due         the payslips owe what none holds    periodesADeclarer (ducs_next_period.h)
//   calculated  and nobody has touched it since     estIntacte (ducs_declared.h)
//   printed     it changes only when somebody       estRemise (ducs_next_period.h), noted once the
//               agrees                              paper is there: markImprimees (ducs_records.h)
//   in a file   the same, and another file leaves   estEnvoyee (ducs_next_period.h)
//               it out
//   sent        the same, noted once the service has it or the file is ready: markTransmises
//               (ducs_records.h)
//   answered    not kept: a refusal is shown, and the declaration is not sent (ducs_assistant.cpp)
//   paid        what it asks for is taken as paid, and the longer ones deduct it:
//               versementsDesParties (ducs_declared.h)
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "features/ducs/rules/ducs_headers.h"
#include "features/ducs/rules/ducs_range.h"
#include "features/ducs/rules/ducs_tables.h"

namespace ravo {

struct F_SAL;

// The accident or other rate of an item changed on that day: an annual declaration then shows each
// part of the year.
struct ChangementDeTaux {
    Int16 rubrique;
    ShortString<30> intitule;
    Day date;
    Int16 caisse;
    ShortString<5> code;
    bool operator==(const ChangementDeTaux&) const = default;
};

struct OptionsDUCS {
    PlageDUCS plage = {};
    GenreDUCS genre = GenreDUCS::SelonCaisse;
    Periode periode; // with SelonCaisse, each fund has its own (ducs_next_period.h)
    int rupture = RuptureDUCS::SelonRattachement;
    bool edi = false;
    bool neant = false;
    bool recapitulatifUrssaf = false;
    bool recapitulatifAssedic = false;
    std::array<ChangementDeTaux, 4> changements{};

    bool recapitulatif() const { return recapitulatifUrssaf || recapitulatifAssedic; }
};

// An amount that is owed to a fund and that no declaration takes.
struct MontantNonDeclare {
    enum Raison { SansCode, SansRattachement, CodeInconnu, TauxSansLigne, SansCaisse };

    QString etablissement;
    int rubrique = 0;
    Raison raison = SansCode;
    bool operator<(const MontantNonDeclare& other) const
    {
        return std::tie(etablissement, rubrique, raison) <
               std::tie(other.etablissement, other.rubrique, other.raison);
    }
};

struct BilanDUCS {
    enum Issue { Calculee, Rien, Interrompue, Echec };

    Issue issue = Rien;
    std::vector<F_DUCS1> faites{}; // as their keys tell them
    Periode periode = {};          // that of the payslips it is about
    // Each fund was left its own period, and none has any left up to that day.
    DayNumber toutDeclare = 0;
    // Of these, the period that goes on owes something, and nothing is due before its end.
    std::vector<F_DUCS1> aVenir{};
    // Finished periods that are left for the next runs, and those of the year that are older than
    // a fund's first declaration here.
    std::vector<F_DUCS1> suivantes{};
    std::vector<F_DUCS1> anterieures{};
    std::map<MontantNonDeclare, double> oublis{};
    // "establishment, fund": those whose payments name an account that is incomplete.
    QStringList sansPaiement{};
    // The same: a longer declaration held the period, and was computed again.
    QStringList dejaDeclarees{};
    // The same: months that the company took over were declared by another program.
    QStringList ailleurs{};
    // The same: payslips of the period are missing, purged or of before the company's first month.
    QStringList incompletes{};
    // The same: the fund would not know whose they are.
    QStringList sansAffiliation{};
    // The same: no payslip leads to them since the purge, and they stay.
    QStringList purgees{};
    // "establishment, fund: period": what the year's declaration takes, as no other held it.
    QStringList reprises{};
    // As above: those of the period that this computation has not made, nor an earlier one alone.
    QStringList autres{};
    // As above, but deducted: they were declared before they joined another.
    QStringList deduites{};
    // "establishment, fund: amounts": those that the user keeps, though the payslips give another
    // total.
    QStringList depassees{};
    // As above: electronic recapitulations of the year, which have to be made again.
    QStringList recapitulatifs{};
    // "establishment, fund: amounts": those that had gone out, and now ask for another amount. No
    // file takes them again.
    QStringList changeesApresEnvoi{};
    // The same, of forms that were printed: they may still be printed again.
    QStringList changeesApresImpression{};

    int declarations() const { return int(faites.size()); }
};

// Called after each employee; false stops the run. Nothing is being written then.
using SuiviDUCS = std::function<bool(const F_SAL& salarie, int total)>;

// Asked before declarations that somebody has changed or sent are replaced, with their total and
// that of the payslips where they differ. Without an answer they stay, and are named.
using AccordDUCS = std::function<bool(const QStringList& declarations)>;

BilanDUCS DUCS_E_LanceCalcul(const OptionsDUCS& options, const SuiviDUCS& suivi = {},
                             const AccordDUCS& accord = {});

// What is left to pay of a declaration that had gone out, or to take back; empty when it asks for
// the same as then.
QString changementApresRemise(const QString& nom, const F_DUCS1& remise, double avant,
                              double apres);

// D1_TypeDUCS, by the organisation of the fund.
int DUCS_E_TypeDeclaration(const OptionsDUCS& options, const QString& organisme);

} // namespace ravo
