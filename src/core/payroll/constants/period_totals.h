// What closing and opening both do to the employee in memory: going through the month, quarter and
// year totals of his lines and cumuls, and clearing what belongs to one payslip.
#pragma once

#include "core/datamodel/company/closing_modes.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAISIEGARDEE.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/payroll_data.h"

#include <functional>
#include <map>

namespace ravo {

// Shows the employee being processed, one of `total`; false stops the processing.
using Avancement = std::function<bool(const F_SAL& salarie, int total)>;

// The twelve free counters: the cumuls that feed counter i, from 0, and its bits in
// PP_GHR_ModeCalcul_Compteurs.
namespace CompteurLibre {
constexpr int Nombre = 12;
constexpr int PremierPris = 232;
constexpr int PremierAcquis = 244;
constexpr Byte ReporteLeReste = 0x01;
constexpr Byte SoldeCourant = 0x02;
} // namespace CompteurLibre

// Bits of PP_ReportConges.
constexpr Byte reporteLesConges = 0x01;
constexpr Byte conserveLesVentilations = 0x02;

// Whether the current pay month is the last of a quarter, or of a year, of that mode.
bool finDeTrimestre(int mode = ModeTotaux::AnneeDePaie, int moisClotureConges = 0);
bool finDAnnee(int mode = ModeTotaux::AnneeDePaie, int moisClotureConges = 0);
// From 1 to 12.
int rangDansAnneeDePaie(int mois);

// Neither out of the pay run nor dormant.
bool isActif(const F_SAL& salarie);
// How many of them stand in each EtatPaie. It reads them all.
std::map<int, int> salariesParEtat();

// What his payslips keep from one to the next, by item and element.
using SaisiesGardees = std::map<std::pair<int, int>, Operand>;
SaisiesGardees saisiesGardees(const File<F_SAISIEGARDEE>& file, int salarie);

// An amount of the open payslip, and its totals over the closed ones.
struct Totaux {
    double periode;
    Real& mois;
    Real& trimestre;
    Real& annee;
};

// The totals of an item or a cumul, by its mode, in which a closed payslip of that day counts: that
// of the month joins the others when the month is closed.
struct TotauxDuJour {
    bool mois = false;
    bool trimestre = false;
    bool annee = false;

    explicit operator bool() const { return mois || annee; }
    template <typename Value>
    void add(double montant, Value& duMois, Value& duTrimestre, Value& deLAnnee) const
    {
        duMois += mois ? montant : 0;
        duTrimestre += trimestre ? montant : 0;
        deLAnnee += annee ? montant : 0;
    }
};
TotauxDuJour totauxDuJour(DayNumber jour, int mode, int moisClotureConges, Byte etatDePaie);

// The employee of a file set, read with LireSal::Tout.
class SalarieEnPaie {
public:
    explicit SalarieEnPaie(FileOwner& fichiers, DonneesDePaie& donnees);

    // Reads him again from the F_SAL record on which the set stands.
    [[nodiscard]] bool read();
    // Writes his two records, his lines and his cumuls.
    [[nodiscard]] bool write();

    // Every total of his lines and cumuls, with the mode of its item or of its definition.
    void pourChaqueTotal(const std::function<void(const Totaux&, int mode)>& change);
    // The items that have a line on his payslip.
    std::vector<const F_RUB*> rubriques() const;
    int modeDuCumul(int numero) const;
    // Zeros when he has no such cumul.
    TValeursPeriodes cumul(int numero) const;
    // Clears the values of the open payslip, and the operands that their items do not keep.
    [[nodiscard]] bool emptyPeriode(bool garderTaux);
    // Gives their defaults to the cumuls that are entered afresh each month, and drops the comments
    // that are not carried over.
    [[nodiscard]] bool BCLO_G_InitialiseCumuls();

    DonneesDePaie& donnees;
    TBaseF& set;
    const File<F_SAL> salarie;
    F_RENSSAL& fiche;
    Class_BulletinSalarie& bulletin;
    Class_CumulSalarie& cumuls;

private:
    bool dropOpenComments();
};

// All days of a stoppage are proposed as those whose salary is kept. Once the payslip is known to
// keep none, lists and totals count none of them.
void oublieLesJoursNonMaintenus(DonneesDePaie& donnees, Class_BulletinSalarie& bulletin,
                                Class_CumulSalarie& cumuls);

struct SoldeConges {
    double enCours = 0;
    double restants = 0;
};

// The record's balances are those of the last closing. These are the payslip's: the days and hours
// of the month count, those of the open payslip included.

// What a leaver was paid for comes off the older balance, then off the other.
SoldeConges soldeDesConges(const F_RENSSAL& fiche, const Class_CumulSalarie& cumuls);
// As he reads it: the days that he took in advance come off those that he is earning.
SoldeConges sansAvance(const SoldeConges& solde);
// The hours of rest that his overtime has earned and he has not taken.
double reposDu(const F_RENSSAL& fiche, const Class_CumulSalarie& cumuls);
// The hours of training that he has earned and not taken.
double formationDue(const F_RENSSAL& fiche, const Class_CumulSalarie& cumuls);

// What a reference year has earned is due in whole days (article L3141-7 of the labour code). A
// month's share such as 2.917 stands for 35 days a year: what twelve of them have more is no day.
double joursEntiers(double earned, double parMois = 0);
// Those of a leave year: its weeks may earn more than its months (article L3141-4). A balance that
// lacks more than a month was typed for another reason.
double joursEntiersDeLAnnee(double earned, double byWeeks, double parMois);

} // namespace ravo
