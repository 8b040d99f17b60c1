#include "core/payroll/periods/unsettled_nets.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/history_purge.h"
#include "core/payroll/periods/payments_made.h"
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

Reglement reglementDuMois(DonneesDePaie& donnees, int salarie, const Periode& mois)
{
    const DejaSorti sorti = netsSortis(donnees.owner(), salarie, mois);
    Reglement reglement{.paye = sorti.total(), .present = sorti.present()};
    const auto clos = donnees.file<F_HAFF>();
    PrepareCleHistoAffectation(*clos, salarie, mois.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(clos, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > mois.fin)
            break;
        // The next payslips take back what is below nothing.
        reglement.net += std::max(0.0, cumulDuBulletin(donnees, bulletin, Cumul::NetAPayer));
        reglement.mode = bulletin.HA_ModePaiement;
    }
    return reglement;
}

struct Ecart {
    QString ligne;
    Reglement reglement;
    bool attendu = false; // something went out to him, or to others who are paid in the same way
};

std::vector<Ecart> ecartsDuMois(DonneesDePaie& donnees, const Periode& mois, int fonction)
{
    const NiveauxVisibles visibles(fonction);
    std::set<int> modesPayes;
    std::vector<Ecart> ecarts;
    for (const F_SAL& salarie : records(donnees.file<F_SAL>(), 1)) {
        const Reglement reglement = reglementDuMois(donnees, salarie.SA_No_Salarie, mois);
        if (reglement.present)
            modesPayes.insert(reglement.mode);
        if (reglement.reste() == 0)
            continue;
        const QString nom = matriculeEtNom(salarie);
        const QString ligne = visibles.contient(salarie.SA_Confidentialite)
                                  ? programText(u"NETECA").arg(nom, formatAmount(reglement.paye),
                                                               formatAmount(reglement.net))
                                  : nom;
        ecarts.push_back({ligne, reglement});
    }
    for (Ecart& ecart : ecarts)
        ecart.attendu = ecart.reglement.present || modesPayes.contains(ecart.reglement.mode);
    return ecarts;
}

QString nomDuMois(DayNumber debut)
{
    return QLocale(QLocale::French).toString(toQDate(debut), u"MMMM yyyy");
}

// The line of a month that was left out whole, after one that was paid or as the first one here.
// Older versions noted no payment, and another program's are not known.
QString ligneDuMoisOublie(const Periode& mois, std::span<const Ecart> ecarts)
{
    const DayNumber paye = dernierNetSorti(Voie::Paiement, mois.fin);
    const bool follows = paye != 0 ? isBefore(paye, mois.debut) : mois.debut == premierMoisPaye();
    return follows && !ecarts.empty()
               ? programText(u"NETMOI").arg(nomDuMois(mois.debut)).arg(ecarts.size())
               : QString();
}

} // namespace

double resteARegler(DonneesDePaie& donnees, int salarie, const Periode& periode)
{
    return reglementDuMois(donnees, salarie, periode).reste();
}

QStringList netsARegler(const Periode& mois, int fonction, bool suivantPaye)
{
    DonneesDePaie donnees;
    QStringList lignes;
    const std::vector<Ecart> ecarts = ecartsDuMois(donnees, mois, fonction);
    for (const Ecart& ecart : ecarts) {
        if (ecart.attendu)
            lignes << ecart.ligne;
    }
    if (const QString oublie = ligneDuMoisOublie(mois, ecarts); suivantPaye && !oublie.isEmpty())
        lignes << oublie;
    return lignes;
}

QString moisPrecedentOublie(const Periode& mois, int fonction)
{
    const DayNumber fin = addDays(mois.debut, -1);
    if (isBefore(dernierNetSorti(Voie::Paiement, mois.fin), mois.debut))
        return {};
    const Periode precedent{DonneDebutDeMois(fin), fin};
    DonneesDePaie donnees;
    return ligneDuMoisOublie(precedent, ecartsDuMois(donnees, precedent, fonction));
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
