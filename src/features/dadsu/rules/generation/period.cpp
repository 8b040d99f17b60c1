// A period of activity, as the employee was on its last day.
#include "core/datamodel/company/company.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/salary_values.h"
#include "core/runtime/calendar.h"
#include "features/dadsu/rules/generation/generator.h"

namespace ravo {
namespace {

// Cut to whole units, or rounded to them.
constexpr Real F_TDU_PERIODE::*tronques[] = {
    &F_TDU_PERIODE::BaseFiscale,      &F_TDU_PERIODE::AvantagesNature,
    &F_TDU_PERIODE::RetenueAvantages, &F_TDU_PERIODE::FraisProfessionnels,
    &F_TDU_PERIODE::ChequesVacances,  &F_TDU_PERIODE::RetenueSource,
    &F_TDU_PERIODE::Expatriation,     &F_TDU_PERIODE::NetImposable,
    &F_TDU_PERIODE::EpargneRetraite,  &F_TDU_PERIODE::CongesPlafonnes,
    &F_TDU_PERIODE::Intemperies};
constexpr Real F_TDU_PERIODE::*arrondis[] = {
    &F_TDU_PERIODE::BaseBrute, &F_TDU_PERIODE::BasePlafonnee, &F_TDU_PERIODE::BaseCSG,
    &F_TDU_PERIODE::BaseCRDS,  &F_TDU_PERIODE::Impatriation,  &F_TDU_PERIODE::BaseForfaitSocial};

} // namespace

Periode payslipsOf(const HistoriqueDePaie& paie, const Periode& jours, DayNumber counted,
                   const QString& etablissement, DayNumber declared)
{
    Periode dates{std::max(jours.debut, addDays(counted, 1)), jours.fin};
    DayNumber month = DernierJour; // the last day of the one that pays for the end of the period
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        const F_HAFF& each = bulletin.affectation;
        if (each.HA_Date < jours.fin)
            continue;
        // A departure that was learnt late takes back hours that his last payslips paid.
        const auto hours = bulletin.cumuls.find(Cumul::HeuresPeriode);
        const bool isBack = hours != bulletin.cumuls.end() && hours->second < 0;
        if (isBack && etablissement.isEmpty() && each.HA_Date <= declared) {
            dates.fin = each.HA_Date;
            continue;
        }
        if (each.HA_Date > month || each.HA_DebutPaiement > jours.fin ||
            each.HA_FinPaiement < jours.debut)
            break;
        if (each.HA_Date > jours.fin && !etablissement.isEmpty() &&
            each.ET_Etablissement != etablissement)
            break;
        dates.fin = each.HA_Date;
        month = DonneFinDeMois(each.HA_Date);
    }
    return dates;
}

double Generateur::evaluate(const Operand& operand, DayNumber date)
{
    ContexteEvaluation contexte(owner_);
    contexte.dateDePaie = contexte.finPeriode = date;
    return CALCCST_CalculUneConstante(contexte, operand);
}

double Generateur::collectiveHours(const QString& etablissement, DayNumber date)
{
    const F_ETA* site = establishment(etablissement);
    Operand hours = site ? site->ET_HeureCollectif : Operand();
    if (!hours.isCode() && hours.value() == 0)
        hours = Operand::ofCode(u"HORAISOC"); // the company's
    return evaluate(hours, date);
}

PeriodeComplete Generateur::buildPeriod(Salarie& employee, const Coupure& coupure)
{
    PeriodeComplete complete;
    F_TDU_PERIODE& p = complete.periode;
    Situation situation = asOf(employee, coupure.jours.fin);
    F_RENSSAL& fiche = situation.fiche;
    if (fiche.FP_DAS_.CodeINSEE != employee.actuelle.fiche.FP_DAS_.CodeINSEE &&
        !fiche.FP_DAS_.CodeINSEE.isBlank())
        fiche.FP_CodeEmploi.clear();
    *file<F_RENSSAL>() = fiche; // for the constants

    p.TDU_Declaration = declaration_.IdDeclaration;
    p.NumeroSalarie = int(employee.salarie.SA_No_Salarie);
    p.Matricule = employee.salarie.SA_Matricule;
    p.NatureBase = "01";
    p.PreavisPaye = "02";
    p.MotifDebut = coupure.motifsDebut[0];
    p.MotifFin = coupure.motifsFin[0];
    p.Motif2 = coupure.motifsDebut[1];
    p.Motif3 = coupure.motifsDebut[2];
    p.Motif4 = coupure.motifsDebut[3];
    p.Debut = coupure.jours.debut;
    p.Fin = coupure.jours.fin;
    complete.apresDepart = coupure.apresDepart();
    if (complete.apresDepart) {
        p.Debut = p.Fin = declaree_.debut;
    } else if (employee.decale) {
        const CalendarDate month = DateDepuisJour(reference_);
        p.Debut = JourDepuisDate(1, month.mois, month.annee);
        p.Fin = reference_;
    }

    complete.paie = payslipsOf(employee.paie, coupure.jours,
                               employee.periodes.empty() ? 0 : employee.periodes.back().paie.fin,
                               coupure.etablissement, declaree_.fin);
    DayNumber paidOn = 0;
    for (const BulletinPaye& bulletin : employee.paie.bulletins()) {
        if (bulletin.affectation.HA_Date == complete.paie.fin)
            paidOn = bulletin.affectation.HA_DatePaiement;
    }
    p.DatePaiement = paidOn >= p.Debut ? paidOn : complete.paie.fin;

    describeEstablishment(p, fiche);
    describeJob(p, fiche);
    describeSchemes(p, fiche);
    describeWorkingTime(p, situation, coupure.jours.fin);
    describeDeparture(complete, fiche);
    describeSeniority(p, employee, fiche);
    p.Decalage = shiftCode(employee.decale, fiche);
    p.HeuresContrat = arrondi(evaluate(situation.salaire.HoraireHebdo, coupure.jours.fin));
    if (genre_ == GenreDADSU::Complete || genre_ == GenreDADSU::TDS)
        giveAccidentRate(complete, employee, fiche);
    if (!sansMontant_)
        sumAmounts(complete, employee);
    giveElection(p, fiche);
    giveKindFields(complete, employee, situation);

    for (const auto field : tronques)
        p.*field = DADSU_Tronque(p.*field);
    for (const auto field : arrondis)
        p.*field = arrondi(p.*field);
    if (!sansMontant_) {
        sumOtherAmounts(complete, employee);
        if (genre_ == GenreDADSU::Mensuelle)
            sumBonuses(complete, employee);
        addSpecificBases(complete, employee);
    }
    addOrganisations(complete, employee);
    addProvidentContracts(complete, employee);
    return complete;
}

void Generateur::describeEstablishment(F_TDU_PERIODE& p, const F_RENSSAL& fiche)
{
    const QString code = fiche.FP_Etab_.Code;
    const F_ETA* site = establishment(code);
    if (!site)
        return;
    rencontres_.insert(code);
    p.NIC = site->ET_NIC;
    if (fiche.FP_Etab_.LieuDifferent) {
        const QString siret = fiche.FP_InfosDADSU_.SiretLieuDeTrav;
        const TAdresseCourte& lieu = fiche.FP_Etab_.AL_;
        p.SirenTravail = siret.left(9);
        p.NicTravail = siret.mid(9);
        p.ComplementTravail = lieu.Rue2;
        p.VoieTravail = lieu.Rue1.text();
        p.CommuneTravail = enCapitales(lieu.Commune);
        p.CodePostalTravail = lieu.CodePostal;
        p.BureauTravail = enCapitales(lieu.BureauDistributeur);
        const auto [pays, nom] = country(lieu.Pays);
        p.CodePaysTravail = pays;
        p.PaysTravail = nom;
    }
    const QString payeur = fiche.FP_Fiscales_.EtabAgglomerant;
    if (payeur == code) {
        p.EtablissementPayeur = 1;
    } else if (const F_ETA* other = payeur.isEmpty() ? nullptr : establishment(payeur)) {
        p.EtablissementPayeur = 2;
        p.NicPayeur = other->ET_NIC;
    }
}

void Generateur::writePeriod(PeriodeComplete& complete)
{
    const int id = create(complete.periode).IdPeriode;
    const auto writeAll = [&](auto& records) {
        for (auto& record : records) {
            record.IdPeriode = id;
            create(record);
        }
    };
    const auto writeCoded = [&](auto& records) {
        for (auto& [code, record] : records) {
            record.IdPeriode = id;
            record.Code = code;
            create(record);
        }
    };
    writeAll(complete.organismes);
    writeCoded(complete.basesBrutes);
    writeCoded(complete.basesPlafonnees);
    writeCoded(complete.isolees);
    writeCoded(complete.exonerations);
    writeAll(complete.montants);
    writeAll(complete.preavis);
    writeAll(complete.primes);
    writeAll(complete.rappels);
    for (ContratDeLaPeriode& each : complete.contrats) {
        each.contrat.IdPeriode = id;
        const int contrat = create(each.contrat).IdContrat;
        const auto writeOfContract = [&](auto& records) {
            for (auto& record : records) {
                record.IdContrat = contrat;
                create(record);
            }
        };
        writeOfContract(each.motifs);
        writeOfContract(each.bases);
    }
}

} // namespace ravo
