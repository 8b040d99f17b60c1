// What only some kinds of declaration ask of a period.
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HST_BTP.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/trade_category.h"
#include "features/dadsu/rules/generation/generator.h"

namespace ravo {
namespace {

enum Liste {
    UnitesDeTemps = 395,
    Affiliations = 427,
    GarantiesSalaires = 504,
    ExonerationsChomage = 505,
};

} // namespace

void Generateur::giveElection(F_TDU_PERIODE& p, const F_RENSSAL& fiche)
{
    constexpr Byte nonInscrit = 2;
    constexpr int vendredi = 5;
    p.DroitDuContrat = fiche.FP_InfosDADSU_.ElecContratDroit == 1 ||
                               (filtreGroupe_ && groupe_ == 1) || p.MotifDebut == "143" ||
                               p.MotifFin == "144" || (p.MotifDebut == "095" && p.MotifFin == "096")
                           ? "02"
                           : "01";
    if ((genre_ != GenreDADSU::Complete && genre_ != GenreDADSU::TDS) ||
        fiche.FP_Election_.College == nonInscrit || fiche.FP_InfosDADSU_.ElecContratDroit != 0)
        return;
    // The last Friday of the year.
    DayNumber day = JourDepuisDate(31, 12, DateDepuisJour(declaree_.fin).annee);
    while (toQDate(day).dayOfWeek() != vendredi)
        day = addDays(day, -1);
    const auto& presence = fiche.FP_Societe_;
    if (presence.DateDEmbauche == 0 || presence.DateDEmbauche > day ||
        (presence.DateDepart != 0 && presence.DateDepart < day))
        return;
    p.Electeur = 1;
    p.CollegeElectoral = QString("0%1").arg(fiche.FP_Election_.College + 1);
    if (fiche.FP_Election_.Section < 5)
        p.SectionElectorale = QString("0%1").arg(fiche.FP_Election_.Section + 1);
}

// What only some kinds of declaration ask for.
void Generateur::giveKindFields(PeriodeComplete& complete, Salarie& employee,
                                const Situation& situation)
{
    F_TDU_PERIODE& p = complete.periode;
    const F_RENSSAL& fiche = situation.fiche;
    const bool withHours = genre_ == GenreDADSU::Complete || genre_ == GenreDADSU::Institutions ||
                           genre_ == GenreDADSU::Retraite;
    const int unit = fiche.FP_InfosDADSUBTP_.CodeUniteTrav;
    if (withHours) {
        constexpr const char* units[] = {"01", "03", "07", "09"};
        p.UniteTemps = unit < int(std::size(units)) ? units[unit] : "";
        p.HeuresEffectives = unit == 0 ? std::max(0, int(p.HeuresEffectives)) : 0;
        p.ExonereAGFF = fiche.FP_ExonereDAGFF;
        for (const RubriqueDeclaree& item : rubriques_) {
            const int code = item.rubrique.RU_Rubrique;
            if (!item.isCotisation() || !employee.paie.contient(code, complete.paie) ||
                sensDeclare(item.rubrique, Declaration::DadsuTemps, 19) == 0)
                continue;
            p.CodeAGFF = "02";
            const LignePayee* line =
                employee.paie.derniereLigne(code, complete.paie, [](const LignePayee& each) {
                    return each.colonne(Colonne::TauxPatronal) != 0;
                });
            if (line)
                p.TauxAGFF += line->colonne(Colonne::TauxPatronal) * 100;
        }
        if (p.ExonereAGFF)
            p.CodeAGFF = "01";
    } else {
        p.HeuresEffectives = 0;
    }
    if (genre_ != GenreDADSU::Complete && genre_ != GenreDADSU::Institutions &&
        genre_ != GenreDADSU::Prevoyance)
        p.Embauche = 0;

    if (parametres_.avecEvenements &&
        (genre_ == GenreDADSU::Complete || genre_ == GenreDADSU::TDS) &&
        paysOrganisationOf(RetraitePublique, employee, complete.paie)) {
        const int plafond = fiche.FP_ZIRCANTEC_.Per_[0].PlafondSecu;
        if (plafond >= 1 && plafond <= 9 && plafond != 6)
            p.PlafondIrcantec = QString("0%1").arg(plafond < 6 ? plafond : plafond - 1);
        static const std::set<int> byTheHour{63, 65, 66, 68};
        if (byTheHour.contains(p.StatutProfessionnel.text().toInt()))
            p.HeuresStatut = int(evaluate(situation.salaire.HoraireHebdo, p.Fin));
    }
    if (genre_ == GenreDADSU::Mensuelle)
        giveMonthlyFields(complete, employee, fiche);
    else
        p.PreavisPaye.clear();
    if (genre_ == GenreDADSU::Conges)
        givePaidLeaveFields(complete, employee, situation);
}

void Generateur::giveMonthlyFields(PeriodeComplete& complete, Salarie& employee,
                                   const F_RENSSAL& fiche)
{
    F_TDU_PERIODE& p = complete.periode;
    const auto natures = file<F_GHR>();
    for (const F_GHRSAL& event : eventsOf(employee, {p.Debut, complete.paie.fin})) {
        const F_TAB* motif =
            event.TA_Motif.isBlank() ? nullptr : code(TypeTable::MotifAbsence, event.TA_Motif);
        if (!motif || motif->TA_Variable.CodeMotifDebutPer != "01")
            continue;
        p.ValeurSuspension += event.EV_Valeur;
        if (p.CodeSuspension.isEmpty())
            p.CodeSuspension =
                readNature(natures, event.NE_CodeNature) && natures->NE_UniteCaisseCP == 0 ? "16"
                                                                                           : "40";
    }
    p.AssujettiAGS = UGENUTIL_CodeListe(
        GarantiesSalaires, isOfficer(p) ? nonAssujetti : fiche.FP_CodeAssujettissementAGS);
    p.ExonereChomage = UGENUTIL_CodeListe(ExonerationsChomage, fiche.FP_CodeExonerationChomage);
    if (fiche.FP_Societe_.DateDepart == 0)
        return;
    // The pension schemes of who has left: G is that of both.
    const auto organismes = file<F_ETC>();
    PrepareCleAdresseOrganismeNumero(organismes, fiche.FP_Etab_.Code, 0);
    for (const F_ETC& each : recordsOf(organismes, 2, &F_ETC::ET_Code)) {
        const QString scheme = each.EC_OrgDestin.text().left(1);
        if (p.CaisseCadres.isEmpty() && (scheme == "A" || scheme == "G"))
            p.CaisseCadres = each.EC_OrgDestin;
        if (p.CaisseNonCadres.isEmpty() && (scheme == "C" || scheme == "G"))
            p.CaisseNonCadres = each.EC_OrgDestin;
    }
}

// What the paid leave funds of the building trade ask for.
void Generateur::givePaidLeaveFields(PeriodeComplete& complete, Salarie& employee,
                                     const Situation& situation)
{
    F_TDU_PERIODE& p = complete.periode;
    const F_RENSSAL& fiche = situation.fiche;
    const auto text = [](double number) { return QString::number(int(number)); };
    const auto hundredths = [](double number) { return int(arrondi(number * 100)); };

    DayNumber lastPaid = 0;
    for (const RubriqueDeclaree& item : rubriques_) {
        const int code = item.rubrique.RU_Rubrique;
        if (sensDeclare(item.rubrique, Declaration::Divers2, 14) == 0 || !item.isCotisation())
            continue;
        for (const BulletinPaye& bulletin : employee.paie.bulletins()) {
            const DayNumber date = bulletin.affectation.HA_Date;
            const LignePayee* line = bulletin.ligne(code);
            if (date <= lastPaid || date > complete.paie.fin || !line ||
                line->colonne(Colonne::MontantPatronal) == 0)
                continue;
            lastPaid = date;
            p.AffiliationConges = fundIn(fiche.FP_Etab_.Code, item.rubrique.RU_Caisse).affiliation;
        }
    }

    const int unit = fiche.FP_InfosDADSUBTP_.CodeUniteTrav;
    p.UniteConges = UGENUTIL_CodeListe(UnitesDeTemps, unit);
    p.HeuresConges = unit == 0 ? hundredths(complete.totaux.heuresTravaillees) : 0;
    p.AncienneteEntreprise = text(fiche.FP_Conges_.AncienneteSociete / 12);
    p.AncienneteProfession = text(yearsInTheTrade(employee, fiche, p.Fin));
    p.Assedic = fiche.FP_InfosDADSU_.CodeBenefAssedic == 0 ? "02" : "01";
    const int type = fiche.FP_Salaire_.Type;
    const bool monthly = type == 0;
    const bool hourly = type == TypeSalaire::Horaire;
    p.TypeSalaire = monthly ? "02" : hourly ? "01" : "03";
    p.TypeHoraire = monthly ? "02" : "01";
    const double hours = evaluate(situation.salaire.HoraireBase, p.Fin);
    const int pay = hundredths(complete.totaux.derniereLigne);
    if (monthly)
        p.MontantSalaire = pay;
    else if (hourly && hours != 0)
        p.MontantSalaire = int(pay / hours);
    const Operand& agreed =
        monthly ? situation.salaire.HoraireBase : situation.salaire.HoraireHebdo;
    p.HoraireSalarie = hundredths(evaluate(agreed, complete.paie.fin));
    p.HoraireCollectif = hundredths(collectiveHours(fiche.FP_Etab_.Code, p.Fin));
    const int famille = fiche.FP_Famille_.Situation;
    p.SituationFamille = famille == 7 ? "99" : famille > 7 ? "" : familyCode(famille);
    p.Enfants = fiche.FP_InfosDADSU_.EnfantsNonConnu ? 90 : fiche.FP_Famille_.NbEnfants;
    const double rate = fiche.FP_Fiscales_.DeductionSupp_.Taux;
    p.TauxAbattement = rate < 1 || rate > 98 ? 99 : int(rate);
    p.StatutCotisant =
        fiche.FP_InfosDADSUBTP_.StatutCot > 2 ? 90 : fiche.FP_InfosDADSUBTP_.StatutCot + 1;
    p.Metier = fiche.FP_InfosDADSUBTP_.CodeMetier.text().left(5);
    p.AffiliationRetraite = UGENUTIL_CodeListe(Affiliations, fiche.FP_CodeTypeAffRetComp);
    const QString classification = fiche.FP_CodeClassification.text().trimmed();
    if (fiche.FP_Convention != 0 && !classification.isEmpty())
        p.ConventionBTP =
            QString("%1").arg(int(fiche.FP_Convention), 2, 10, QChar('0')) + classification;
    p.UniteBTP = fiche.FP_UniteDeTempsBTP ? "02" : "01";
    p.BaseCSG = p.BaseCRDS = p.BaseFiscale = p.NetImposable = p.TauxAT = 0;
    p.SectionAT.clear();
    p.RisqueAT.clear();
    p.BureauAT.clear();
}

// Since he entered it, without the time spent as a worker.
int Generateur::yearsInTheTrade(const Salarie& employee, const F_RENSSAL& fiche, DayNumber end)
{
    const auto counts = [](Byte category) { return category != CategorieBTP::Ouvrier; };
    DayNumber since = fiche.FP_InfosDADSU_.DateEntreeProf;
    if (since == 0 || since >= end)
        return 0;
    int days = 0;
    const File<F_HST_BTP> history(
        HST_PrepareCle(owner_, TypeHistorique::BTP, employee.salarie.SA_Matricule, since));
    for (const F_HST_BTP& former : recordsOf(history, 1, &F_HST_BTP::SA_Matricule)) {
        if (former.ABT_Date > end)
            break;
        if (counts(ancienneCategorieBTP(former.ABT_CategorieProfessionnelle, fiche)))
            days += daysBetween(since, former.ABT_Date);
        since = former.ABT_Date;
    }
    if (counts(categorieBTP(fiche).value_or(CategorieBTP::Ouvrier)))
        days += daysBetween(since, end);
    return days / 365;
}

} // namespace ravo
