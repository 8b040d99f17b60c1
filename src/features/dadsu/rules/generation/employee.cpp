// One employee: who he is, the periods into which his changes cut the declared one, his absences.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "features/dadsu/rules/generation/generator.h"

namespace ravo {
namespace {

constexpr Byte civiliteMonsieur = 0;
enum Activite : Byte { Poursuivie = 0, Interrompue = 1, Reprise = 2 };
constexpr auto motifEmbauche = "001"; // of a change

QString civilityCode(int civilite)
{
    return civilite <= 2 ? QString::number(civilite + 1) : QString();
}

// His stays in the company that may reach that day, the last one first. The one that he is in has
// no end.
std::vector<TPresenceSociete> staysOf(F_RENSSAL fiche, DayNumber since)
{
    std::vector<TPresenceSociete> stays;
    for (; fiche.FP_Societe_.DateDEmbauche != 0; fiche = avantSonRetour(fiche)) {
        stays.push_back(fiche.FP_Societe_);
        if (stays.back().DateDEmbauche < since)
            break;
    }
    return stays;
}

} // namespace

F_TDU_SALARIE Generateur::employeeRecord(Salarie& employee)
{
    const F_RENSSAL& fiche = employee.actuelle.fiche;
    const auto& identite = fiche.FP_Identite_;
    F_TDU_SALARIE s;
    s.TDU_Declaration = declaration_.IdDeclaration;
    s.NumeroSalarie = int(employee.salarie.SA_No_Salarie);
    s.Matricule = employee.salarie.SA_Matricule;
    // The norm's placeholder for one who has no number yet.
    s.NIR = !fiche.FP_Secu_.Numero.isBlank()
                ? fiche.FP_Secu_.Numero.text()
                : (identite.Civilite == civiliteMonsieur ? "1" : "2") + QString(12, '9');

    const auto& famille = asOf(employee, declaree_.fin).fiche.FP_Identite_;
    s.Prenoms = enCapitales((famille.Prenom.text() + ' ' + identite.Prenom2.text()).trimmed());
    s.PrenomUsage = enCapitales(fiche.FP_InfosDADSU_.PrenomUsage);
    s.Surnom = enCapitales(fiche.FP_InfosDADSU_.Surnom);
    s.Civilite = civilityCode(famille.Civilite);
    s.NomNaissance = enCapitales(nomDeNaissance(famille));
    s.Nom = enCapitales(identite.Nom);
    copyAddress(s, fiche.FP_Adr_, fiche.FP_CodeInseeCommune);

    s.DateNaissance = fiche.FP_Naissance_.Date;
    s.CommuneNaissance = enCapitales(fiche.FP_Naissance_.Commune);
    s.DepartementNaissance = departementDeNaissance(fiche);
    const auto countryName = [this](const QString& pays) {
        const F_TAB* entry = code(TypeTable::Pays, pays);
        return !entry ? QString()
                      : enCapitales(genre_ == GenreDADSU::Conges ? entry->TA_CodeISO2.text()
                                                                 : entry->TA_Intitule.text());
    };
    s.PaysNaissance = countryName(fiche.FP_CodePays);
    const QString nation =
        codeDeTableComplet(TypeTable::Nationalite, QString::number(fiche.FP_.Nation));
    if (const F_TAB* entry = code(TypeTable::Nationalite, nation))
        s.Nationalite = countryName(entry->TA_Variable.CodeTableLiee);
    if (fiche.FP_Naissance_.Date != 0) {
        const CalendarDate born = DateDepuisJour(fiche.FP_Naissance_.Date);
        const int unknown = fiche.FP_InfoDateDeNaissance;
        const auto digits = [](bool known, int value) {
            return known ? QString("%1").arg(value, 2, 10, QChar('0')) : QString("99");
        };
        s.JourNaissance = digits(unknown != 1 && unknown != 3, born.jour);
        s.MoisNaissance = digits(unknown != 2 && unknown != 3, born.mois);
        s.AnneeNaissance = QString::number(born.annee);
    }

    for (const PeriodeComplete& each : employee.periodes) {
        for (std::size_t i = 0; i < sommesAnnuelles.size(); ++i)
            s.*sommesAnnuelles[i] += each.annuels[i];
    }
    s.ADeclarerANouveau = sansMontant_;
    return s;
}

// DADSU_MotifPeriode
std::array<ShortString<3>, 4> Generateur::motifsOf(const F_HST_CHANGEMENT& change, bool start)
{
    const QString codes[] = {change.ACH_CodeMotifDADSU, change.ACH_CodeMotifDADSU2,
                             change.ACH_CodeMotifDADSU3, change.ACH_CodeMotifDADSU4};
    std::array<ShortString<3>, 4> motifs;
    for (std::size_t i = 0; i < motifs.size(); ++i) {
        const F_TAB* entry = codes[i].isEmpty() ? nullptr : code(TypeTable::MotifPeriode, codes[i]);
        if (entry)
            motifs[i] =
                start ? entry->TA_Variable.CodeMotifDebutPer : entry->TA_Variable.CodeMotifFinPer;
    }
    return motifs;
}

// The changes of the declared period, as his record and his payslips bear them out: a departure has
// an end though no reason was typed, and who was paid on as if nothing had happened never left.
std::vector<F_HST_CHANGEMENT> Generateur::changesOf(Salarie& employee)
{
    std::vector<F_HST_CHANGEMENT> changes;
    const File<F_HST_CHANGEMENT> history(HST_PrepareCle(
        owner_, TypeHistorique::Changement, employee.salarie.SA_Matricule, declaree_.debut));
    const DayNumber nextDay = addDays(declaree_.fin, 1);
    for (const F_HST_CHANGEMENT& change : recordsOf(history, 1, &F_HST_CHANGEMENT::SA_Matricule)) {
        if (change.ACH_Date > nextDay)
            break;
        changes.push_back(change);
    }

    const auto departureOn = [&](DayNumber date) {
        return asOf(employee, date).fiche.FP_Societe_.DateDepart.get();
    };
    // Older versions dated the end of what was paid after a departure a day late.
    std::erase_if(changes, [&](F_HST_CHANGEMENT& change) {
        if (change.ACH_Date != nextDay)
            return false;
        const DayNumber departure = departureOn(declaree_.fin);
        change.ACH_Date = declaree_.fin;
        return change.ACH_Activite != Interrompue || departure == 0 || departure >= declaree_.fin;
    });
    const std::vector<TPresenceSociete> stays = staysOf(employee.actuelle.fiche, declaree_.debut);
    const auto complete = [&](DayNumber date, Byte activity, const QString& motif) {
        const bool known = std::ranges::any_of(changes, [=](const F_HST_CHANGEMENT& change) {
            return change.ACH_Date == date && change.ACH_Activite == activity;
        });
        if (known || date < declaree_.debut || date > declaree_.fin)
            return;
        F_HST_CHANGEMENT& change = changes.emplace_back();
        change.ACH_Date = date;
        change.ACH_Activite = activity;
        change.ACH_CodeMotifDADSU = motif;
    };
    for (const TPresenceSociete& stay : stays) {
        const F_TAB* why = code(TypeTable::MotifDepart, stay.MotifDepart);
        complete(stay.DateDEmbauche, Reprise, motifEmbauche);
        complete(stay.DateDepart, Interrompue, why ? why->TA_CodeDADSU.text() : QString());
    }
    // Who came for a day came before he left.
    std::ranges::stable_sort(changes, {}, [](const F_HST_CHANGEMENT& change) {
        return std::pair(change.ACH_Date.get(), change.ACH_Activite == Interrompue);
    });

    const auto neverLeft = [&](const F_HST_CHANGEMENT& change) {
        if (change.ACH_Activite != Interrompue ||
            std::ranges::find(stays, change.ACH_Date, &TPresenceSociete::DateDepart) != stays.end())
            return false;
        const auto back = std::ranges::find_if(changes, [&](const F_HST_CHANGEMENT& each) {
            return each.ACH_Date > change.ACH_Date && each.ACH_Activite == Reprise;
        });
        const DayNumber until = back != changes.end() ? addDays(back->ACH_Date, -1) : declaree_.fin;
        return std::ranges::any_of(employee.paie.bulletins(), [&](const BulletinPaye& each) {
            const F_HAFF& bulletin = each.affectation;
            return bulletin.HA_DebutPaiement > change.ACH_Date && bulletin.HA_Date <= until &&
                   departureOn(bulletin.HA_Date) == 0;
        });
    };
    std::vector<F_HST_CHANGEMENT> real;
    for (const F_HST_CHANGEMENT& change : changes) {
        // What is corrected in the record of who has left does not bring him back.
        const bool away = !real.empty() && real.back().ACH_Activite == Interrompue;
        if (!neverLeft(change) && !(away && change.ACH_Activite == Poursuivie))
            real.push_back(change);
    }
    return real;
}

// DADSU_ConstruitPeriodes. Time that has payslips is always in a period.
void Generateur::cutPeriods(Salarie& employee)
{
    const std::vector<F_HST_CHANGEMENT> changes = changesOf(employee);
    Coupure next{{declaree_.debut, 0}, {"097"}, {}};
    std::array<ShortString<3>, 4> lastMotifs{"098"};
    auto change = changes.begin();
    if (change != changes.end() && change->ACH_Date == declaree_.debut &&
        change->ACH_Activite != Interrompue) {
        next.motifsDebut = motifsOf(*change, true);
        ++change;
    } else if (change != changes.end() && change->ACH_Date == declaree_.fin &&
               change->ACH_Activite == Poursuivie) {
        lastMotifs = motifsOf(*change, false); // it ends the last day, and no period of its own
    }

    DayNumber counted = 0; // the last payslip that a period has
    const auto add = [&](Coupure coupure) {
        if (coupure.motifsFin[0] == "096" && coupure.motifsDebut[0].isEmpty())
            coupure.motifsDebut = {"095"};
        counted =
            payslipsOf(employee.paie, coupure.jours, counted, coupure.etablissement, declaree_.fin)
                .fin;
        employee.coupures.push_back(coupure);
    };
    const auto isPaid = [&](const Periode& jours) {
        return std::ranges::any_of(employee.paie.bulletins(), [&](const BulletinPaye& each) {
            const DayNumber date = each.affectation.HA_Date;
            return date > counted && date >= jours.debut && date <= jours.fin;
        });
    };

    Byte lastActivity = Poursuivie;
    bool any = false;
    for (; change != changes.end(); ++change) {
        const Byte activity = change->ACH_Activite;
        if (change->ACH_Date == declaree_.fin && activity == Poursuivie)
            break;
        next.jours.fin =
            activity == Interrompue ? change->ACH_Date.get() : addDays(change->ACH_Date, -1);
        next.motifsFin = motifsOf(*change, false);
        // Who comes back was away: that time is no period, unless he had another contract, or was
        // still paid for the one that he had left.
        if (activity == Reprise && lastActivity == Interrompue)
            next.motifsFin = {"096"};
        else if (activity == Reprise)
            next.motifsFin = {"902"};
        if (activity != Interrompue)
            next.etablissement = asOf(employee, next.jours.fin).fiche.FP_Etab_.Code;
        const bool wasCounted = next.motifsFin[0] == "096" && counted >= next.jours.debut;
        if (next.jours.debut <= next.jours.fin &&
            ((activity != Reprise && !wasCounted) || isPaid(next.jours)))
            add(next);
        any = true;
        lastActivity = activity;
        next = {{addDays(activity == Interrompue ? change->ACH_Date.get() : next.jours.fin, 1), 0},
                motifsOf(*change, true),
                {}};
    }

    const F_RENSSAL& lastRecord = asOf(employee, declaree_.fin).fiche;
    const DayNumber departure = lastRecord.FP_Societe_.DateDepart;
    const DayNumber knownSince =
        sejourDu(employee.actuelle.fiche, declaree_.fin).FP_Societe_.DateDepart;
    // What he is still paid after his departure, as for a non-competition clause, is no work.
    const bool isLatePay =
        next.motifsDebut[0] == "095" && departure != 0 && departure < declaree_.fin;
    const bool paidAfterLeaving =
        lastActivity == Interrompue && lastRecord.FP_PortabiliteCouverture &&
        lastRecord.FP_EtatPaieComplementaire == EtatComplementaire::EnCours && knownSince != 0 &&
        knownSince < declaree_.fin;
    next.jours.fin = declaree_.fin;
    const bool isLeft = next.jours.debut <= declaree_.fin; // unless a change ended the last day
    if (isLeft && !isLatePay && (!any || lastActivity != Interrompue || paidAfterLeaving)) {
        if (paidAfterLeaving)
            next.motifsDebut = {"143"};
        next.motifsFin = lastMotifs;
        add(next);
    } else if (isPaid(next.jours)) {
        next.motifsFin = {"096"};
        add(next);
    }
    if (!employee.coupures.empty())
        employee.actif = {employee.coupures.front().jours.debut,
                          employee.coupures.back().jours.fin};
}

PeriodeComplete* Generateur::Salarie::dernierePeriode()
{
    const auto last =
        std::ranges::find(periodes.rbegin(), periodes.rend(), false, &PeriodeComplete::apresDepart);
    return last == periodes.rend() ? nullptr : &*last;
}

void Generateur::giveTotalsOfTheYear(Salarie& employee)
{
    PeriodeComplete* const last = employee.dernierePeriode();
    if (!last || sansMontant_)
        return;
    F_TDU_PERIODE& p = last->periode;
    TotauxPeriode year;
    for (const PeriodeComplete& each : employee.periodes) {
        year.basesTaxeNormale += each.totaux.basesTaxeNormale;
        year.basesTaxeMajoree += each.totaux.basesTaxeMajoree;
        year.basesTaxeSecond += each.totaux.basesTaxeSecond;
        year.montantTaxe += each.totaux.montantTaxe;
        year.fondsCompensation += each.totaux.fondsCompensation;
        if (each.totaux.fondsCompensation != 0)
            p.AffiliationFNC = asOf(employee, each.periode.Fin).fiche.FP_InfosDADSUBTP_.NoAffilFNC;
    }
    p.BaseTaxe = DADSU_Tronque(year.basesTaxeNormale);
    p.BaseTaxe1 = DADSU_Tronque(year.basesTaxeMajoree);
    p.BaseTaxe2 = DADSU_Tronque(year.basesTaxeSecond);
    p.MontantTaxe = DADSU_Tronque(year.montantTaxe);
    p.MontantFNC = arrondi(year.fondsCompensation);
    if (genre_ != GenreDADSU::Mensuelle)
        giveEntitlements(employee, p);
}

// UGENUTIL_CodesOuvertureDroits: the hours and pay of the last months, for the sickness benefits.
void Generateur::giveEntitlements(Salarie& employee, F_TDU_PERIODE& last)
{
    constexpr double heuresAnnee = 1200;
    constexpr double heuresTrimestre = 120;
    constexpr double heuresMois = 60;
    constexpr double smicsAnnee = 2030;
    last.Droits1200 = "01";
    last.DroitsTrimestre = last.DroitsMois = "98";

    const double smic = evaluate(Operand::ofCode(u"SMIC"), declaree_.fin);
    const int type = asOf(employee, declaree_.fin).fiche.FP_Salaire_.Type;
    const auto payOf = [&](const Periode& jours) {
        if (type != TypeSalaire::Horaire)
            return type == TypeSalaire::Aucun ? 0
                                              : employee.paie.cumul(Cumul::SalaireMensuel, jours);
        double pay = 0;
        for (const BulletinPaye& bulletin : employee.paie.bulletins()) {
            const DayNumber date = bulletin.affectation.HA_Date;
            const auto rate = bulletin.cumuls.find(Cumul::SalaireHoraire);
            if (date >= jours.debut && date <= jours.fin && rate != bulletin.cumuls.end())
                pay += rate->second * sumOfCumuls(employee.paie, das_.D0_DefCode1200_, jours,
                                                  [&](const F_HAFF& each) {
                                                      return &each == &bulletin.affectation;
                                                  });
        }
        return pay;
    };
    double hours = 0;
    for (const PeriodeComplete& each : employee.periodes)
        hours += each.periode.HeuresPayees;
    if (last.MotifDebut == "143" || last.MotifFin == "144" || hours >= heuresAnnee ||
        payOf(declaree_) >= smicsAnnee * smic)
        return;

    last.Droits1200 = "99";
    struct Mois {
        int numero;
        double heures;
        double paie;
    };
    std::vector<Mois> months; // the latest first
    for (Periode month{0, declaree_.fin}; month.fin >= declaree_.debut && months.size() < 12;
         month.fin = addDays(month.debut, -1)) {
        const CalendarDate date = DateDepuisJour(month.fin);
        month.debut = JourDepuisDate(1, date.mois, date.annee);
        months.push_back(
            {date.mois, sumOfCumuls(employee.paie, das_.D0_DefCode1200_, month), payOf(month)});
    }
    const auto number = [](int month) { return QString("%1").arg(month, 2, 10, QChar('0')); };
    for (std::size_t first = 0; first < months.size(); ++first) {
        const std::size_t latest = first < 2 ? 0 : first - 2;
        double hours = 0;
        double pay = 0;
        for (std::size_t month = latest; month <= first; ++month) {
            hours += months[month].heures;
            pay += months[month].paie;
        }
        if (hours >= heuresTrimestre || pay >= heuresTrimestre * smic) {
            last.DroitsTrimestre = number(months[latest].numero);
            return;
        }
    }
    last.DroitsTrimestre = last.DroitsMois = "99";
    for (const Mois& month : months) {
        if (month.heures >= heuresMois || month.paie >= heuresMois * smic) {
            last.DroitsMois = number(month.numero);
            return;
        }
    }
}

} // namespace ravo
