#include "core/payroll/periods/unsettled_nets.h"
#include "core/payroll/employees/taken_over_months.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/late_payslips.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/history_purge.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <QLocale>

#include <set>

namespace ravo {

namespace {

struct Reglement {
    double paye = 0;
    double net = 0;
    bool present = false; // something is noted as paid, even when it adds up to nothing
    int mode = 0;

    double reste() const // below nothing when he has had too much
    {
        return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, net - paye);
    }
};

// What is handed over in cash leaves no note, unless he was to have it in another way then.
double netARegler(DonneesDePaie& donnees, const F_HAFF& bulletin, SansNote sansNote)
{
    constexpr int cheque = 1; // after a transfer, the last way to pay that is noted
    // The next payslips take back what is below nothing.
    const double net = std::max(0.0, cumulDuBulletin(donnees, bulletin, Cumul::NetAPayer));
    if (sansNote == SansNote::Du || bulletin.HA_ModePaiement <= cheque)
        return net;
    const PieceVersee piece{.salarie = bulletin.SA_No_Salarie,
                            .bulletin = bulletin.HA_Date,
                            .typeDuBulletin = bulletin.HA_TypeDuBulletin};
    return std::min(net, dejaSorti(donnees.owner(), piece).total());
}

Reglement reglementDuMois(DonneesDePaie& donnees, int salarie, const Periode& mois,
                          SansNote sansNote = SansNote::Verse)
{
    const DejaSorti sorti = netsSortis(donnees.owner(), salarie, mois);
    Reglement reglement{.paye = sorti.total(), .present = sorti.present()};
    const auto clos = donnees.file<F_HAFF>();
    PrepareCleHistoAffectation(*clos, salarie, mois.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(clos, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > mois.fin)
            break;
        if (isRepris(bulletin)) // the program that made it has paid it
            continue;
        const double net = netARegler(donnees, bulletin, sansNote);
        reglement.net += net;
        if (net != 0)
            reglement.mode = bulletin.HA_ModePaiement;
    }
    return reglement;
}

struct Ecart {
    QString ligne;
    Reglement reglement;
    bool attendu = false; // something went out to him, or to others who are paid in the same way
};

// The months before that one of which he had a payslip closed within it.
std::set<DayNumber> moisEnRetard(DonneesDePaie& donnees, int salarie, const Periode& mois)
{
    std::set<DayNumber> debuts;
    for (const F_HAFF& bulletin : bulletinsEnRetard(donnees.owner(), salarie, mois))
        debuts.insert(DonneDebutDeMois(bulletin.HA_Date));
    return debuts;
}

QString nomDuMois(DayNumber debut)
{
    return QLocale(QLocale::French).toString(toQDate(debut), u"MMMM yyyy");
}

enum class Retards : Byte { Omis, Compris };

std::vector<Ecart> ecartsDuMois(DonneesDePaie& donnees, const Periode& mois, int fonction,
                                Retards retards = Retards::Omis)
{
    const NiveauxVisibles visibles(fonction);
    std::set<int> modesPayes;
    std::vector<Ecart> ecarts;
    const auto compare = [&](const F_SAL& salarie, const Reglement& reglement,
                             const QString& debut) {
        if (reglement.reste() == 0)
            return;
        const QString nom = matriculeEtNom(salarie);
        const QString ligne = visibles.contient(salarie.SA_Confidentialite)
                                  ? programText(u"NETECA").arg(nom, formatAmount(reglement.paye),
                                                               formatAmount(reglement.net))
                                  : nom;
        ecarts.push_back({debut + ligne, reglement});
    };
    for (const F_SAL& salarie : records(donnees.file<F_SAL>(), 1)) {
        const int numero = salarie.SA_No_Salarie;
        const Reglement reglement = reglementDuMois(donnees, numero, mois);
        if (reglement.present)
            modesPayes.insert(reglement.mode);
        compare(salarie, reglement, {});
        if (retards == Retards::Omis)
            continue;
        for (const DayNumber debut : moisEnRetard(donnees, numero, mois)) {
            Reglement late = reglementDuMois(donnees, numero, {debut, DonneFinDeMois(debut)});
            late.present = false; // it was to be paid with this month, if anybody is yet
            compare(salarie, late, nomDuMois(debut) + ", ");
        }
    }
    for (Ecart& ecart : ecarts)
        ecart.attendu = ecart.reglement.present || modesPayes.contains(ecart.reglement.mode);
    return ecarts;
}

} // namespace

double resteARegler(DonneesDePaie& donnees, int salarie, const Periode& periode, SansNote sansNote)
{
    return reglementDuMois(donnees, salarie, periode, sansNote).reste();
}

QStringList netsARegler(const Periode& mois, int fonction)
{
    DonneesDePaie donnees;
    QStringList lignes;
    for (const Ecart& ecart : ecartsDuMois(donnees, mois, fonction, Retards::Compris)) {
        if (ecart.attendu)
            lignes << ecart.ligne;
    }
    return lignes;
}

namespace {

// By the first day of their months.
std::map<DayNumber, std::vector<Ecart>> ecartsOublies(DonneesDePaie& donnees, DayNumber avant,
                                                      int fonction)
{
    const DayNumber paye = dernierNetSorti(Voie::Paiement, addDays(avant, -1));
    const DayNumber premier = paye != 0 ? AjouteMois(DonneDebutDeMois(paye), 1) : premierMoisPaye();
    if (premier == PremierJour) // older versions noted no payment
        return {};
    std::map<DayNumber, std::vector<Ecart>> oublies;
    for (DayNumber debut = premier; isBefore(debut, avant); debut = AjouteMois(debut, 1)) {
        std::vector<Ecart> dus = ecartsDuMois(donnees, {debut, DonneFinDeMois(debut)}, fonction);
        if (!dus.empty())
            oublies[debut] = std::move(dus);
    }
    return oublies;
}

} // namespace

QStringList moisOublies(DayNumber avant, int fonction)
{
    DonneesDePaie donnees;
    QStringList lignes;
    for (const auto& [debut, dus] : ecartsOublies(donnees, avant, fonction))
        lignes << programText(u"NETMOI").arg(nomDuMois(debut)).arg(dus.size());
    return lignes;
}

Periode moisAPayer(const Periode& clos, const std::set<int>& modes)
{
    const auto attendus = [&](const std::vector<Ecart>& ecarts) {
        return std::ranges::any_of(ecarts, [&](const Ecart& ecart) {
            return ecart.reglement.reste() > 0 && modes.contains(ecart.reglement.mode);
        });
    };
    DonneesDePaie donnees;
    if (attendus(ecartsDuMois(donnees, clos, 0, Retards::Compris)))
        return clos;
    std::optional<Periode> oublies;
    for (const auto& [debut, dus] : ecartsOublies(donnees, clos.debut, 0)) {
        if (attendus(dus))
            oublies = {oublies ? oublies->debut : debut, DonneFinDeMois(debut)};
    }
    return oublies.value_or(clos);
}

QStringList netsAvantPurge(DayNumber limite, int fonction)
{
    const std::set<DayNumber> payes = moisPayes(limite);
    std::set<DayNumber> mois = payes;
    for (DayNumber debut = addDays(bornesDePurge().basse, 1); debut <= limite;
         debut = AjouteMois(debut, 1))
        mois.insert(debut);
    DonneesDePaie donnees;
    QStringList lignes;
    for (const DayNumber debut : std::views::reverse(mois)) {
        const QString nom = nomDuMois(debut);
        std::vector<Ecart> dus =
            ecartsDuMois(donnees, {debut, std::min(DonneFinDeMois(debut), limite)}, fonction);
        std::erase_if(dus, [](const Ecart& ecart) { return ecart.reglement.reste() < 0; });
        if (!payes.contains(debut) && !dus.empty())
            lignes << programText(u"NETMOI").arg(nom).arg(dus.size());
        for (const Ecart& ecart : dus) {
            if (ecart.attendu)
                lignes << nom + ", " + ecart.ligne;
        }
    }
    return lignes;
}

} // namespace ravo
