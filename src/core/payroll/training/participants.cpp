#include "core/payroll/training/participants.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/replaced_group.h"
#include "core/payroll/training/session_costs.h"
#include "core/payroll/training/wishes.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

using namespace Cout;

namespace {

const auto duParticipant = [](int participant) {
    return [participant](const auto& record) { return record.PA_IdPartic == participant; };
};

std::vector<F_PARTICCONVENTIONS> conventionsSelon(const F_FORMATION& session,
                                                  const LigneDeCout& financement)
{
    std::vector<F_PARTICCONVENTIONS> conventions;
    for (const auto& annee : session.FO_) {
        // A company may have no training period: the hours count all the same.
        if (annee.PeriodeDeCalcul == 0 && annee.Heures == 0 && annee.Jours == 0)
            continue;
        F_PARTICCONVENTIONS& c = conventions.emplace_back();
        c.PTC_PeriodeDeCalcul = annee.PeriodeDeCalcul;
        c.PTC_Annee = annee.Annee;
        c.PTC_NbHeures = annee.Heures;
        c.PTC_NbJours = annee.Jours;
        c.PTC_NbHeuresAbsenceSociete = annee.HeuresAbsenceSociete;
        c.PTC_CadreFonctionnement = session.FO_CadreFonctionnement;
        c.PTC_TypeFinancement = financement.typeFinancement;
        c.PTC_OrganismeFinancement = financement.organisme;
    }
    return conventions;
}

std::vector<DateDeParticipation> datesSelon(const SessionDeFormation& session,
                                            const LigneDeCout& financement)
{
    std::vector<DateDeParticipation> dates;
    for (const F_FORMDATESSESSIONS& jour : session.dates) {
        F_PARTICDATESSESSIONS d;
        d.PDS_DateDebut = jour.FDS_DateDebut;
        d.PDS_DateFin = jour.FDS_DateFin;
        d.PDS_HeureDebut = jour.FDS_HeureDebut;
        d.PDS_HeureFin = jour.FDS_HeureFin;
        d.PDS_NbHeures = jour.FDS_NbHeures;
        d.PDS_NbJours = jour.FDS_NbJours;
        d.PDS_NbHeuresAbsenceSociete = jour.FDS_NbHeuresAbsenceSociete;
        d.PDS_CadreFonctionnement = session.fiche.FO_CadreFonctionnement;
        d.PDS_TypeFinancement = financement.typeFinancement;
        d.PDS_OrganismeFinancement = financement.organisme;
        dates.push_back({d, absencesDeFormation(d, session.fiche.FO_StatutAbsence)});
    }
    return dates;
}

} // namespace

F_SAL salarieDe(const ShortString<10>& matricule)
{
    const auto salaries = openFile<F_SAL>();
    return !matricule.isBlank() && found(ChercheSalarie(salaries, matricule)) ? *salaries : F_SAL();
}

std::vector<F_PARTICCONVENTIONS> conventionsDe(int participant)
{
    const auto conventions = openFile<F_PARTICCONVENTIONS>();
    PrepareCleConventionParticipant(*conventions, participant, 0, 0);
    return readGroupe(conventions, 1, duParticipant(participant));
}

double Participation::heures() const
{
    return sumColumn(conventions, &F_PARTICCONVENTIONS::PTC_NbHeures);
}

double Participation::jours() const
{
    return sumColumn(conventions, &F_PARTICCONVENTIONS::PTC_NbJours);
}

F_PARTICIPANT ficheDInscription(const F_FORMATION& fiche, const F_SAL& salarie)
{
    F_PARTICIPANT p;
    p.SA_Matricule = salarie.SA_Matricule;
    p.FO_Formation = fiche.FO_Code;
    p.PA_Exercice = fiche.FO_Exercice;
    p.PA_DateObtention = fiche.FO_DateFin;
    p.PA_DateInscription = DonneDateDuJour();
    p.PA_MAJCompetencesSalarie = 1;
    p.PA_TypeConvention = fiche.FO_TypeConvention;
    p.PA_TypeDAction = fiche.FO_TypeDAction;
    p.PA_ClassificationAF = fiche.FO_ClassificationAF;
    const F_STAGE stage = stageDe(fiche.ST_Stage);
    p.PA_IntituleDiplome = stage.ST_Intitule.text().left(20);
    p.TG_Objectif = stage.TG_Objectif;
    attachToSouhait(p, souhaitPour(p.SA_Matricule, fiche));
    TBaseF files;
    if (salarie.SA_No_Salarie != 0 && LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Fiche))
        p.PA_CategorieDeclaration =
            ficheAuJour(*files.add<F_RENSSAL>(), fiche.FO_DateDebut).FP_FORM_CategorieDeclaration;
    return p;
}

Participation inscrit(const SessionDeFormation& session, const F_SAL& salarie)
{
    const F_FORMATION& fiche = session.fiche;
    Participation participation;
    participation.fiche = ficheDInscription(fiche, salarie);

    // A new line of pay starts from the session's budget, which shares it between its financings.
    for (const LigneDeCout& ligne : session.couts) {
        if (ligne.estVide() || ligne.collectif)
            continue;
        LigneDeCout& sienne = participation.couts.emplace_back(ligne);
        sienne.identifiant = 0;
        if (ligne.isOfSalaire())
            sienne.montants[ReelIndividuel] = ligne.montants[BudgetIndividuel];
        for (const int montant : {BudgetIndividuel, Budget, BudgetIndividuelDeductible,
                                  BudgetDeductible, Reel, ReelDeductible})
            sienne.montants[montant] = 0;
    }
    addAutomatiques(participation.couts, CoutsAutomatiques::Participants);
    for (LigneDeCout& ligne : participation.couts)
        ligne.cadre = fiche.FO_CadreFonctionnement;
    propageFinancement(participation.couts);

    const LigneDeCout financement =
        participation.couts.empty() ? LigneDeCout() : participation.couts.front();
    participation.conventions = conventionsSelon(fiche, financement);
    participation.dates = datesSelon(session, financement);
    computeCouts(participation.couts, reglesDe(participation, fiche));
    return participation;
}

Participation readParticipation(const F_PARTICIPANT& fiche)
{
    Participation participation{.fiche = fiche};
    const int id = fiche.IdPartic;
    participation.conventions = conventionsDe(id);
    const auto absences = openFile<F_ABSENCE_PARTIC>();
    PrepareCleAbsenceParticipation(*absences, id, 0, 0, "");
    const std::vector<F_ABSENCE_PARTIC> toutes = readGroupe(absences, 1, duParticipant(id));
    const auto dates = openFile<F_PARTICDATESSESSIONS>();
    PrepareCleDateSessionParticipant(*dates, id, 0, 0);
    for (const F_PARTICDATESSESSIONS& date : readGroupe(dates, 1, duParticipant(id))) {
        DateDeParticipation& lue = participation.dates.emplace_back(DateDeParticipation{date, {}});
        std::ranges::copy_if(toutes, std::back_inserter(lue.absences),
                             [&](const F_ABSENCE_PARTIC& absence) {
                                 return absence.PDS_IdDateSession == date.IdParticDatesSessions;
                             });
    }
    participation.couts = coutsDuParticipant(id);
    return participation;
}

DayNumber departAvantLaSession(const F_PARTICIPANT& fiche, const F_FORMATION& session)
{
    TBaseF files;
    const auto salaries = files.add<F_SAL>();
    if (!found(ChercheSalarie(salaries, fiche.SA_Matricule)) ||
        !LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Fiche))
        return 0;
    const DayNumber depart =
        sejourDu(*files.add<F_RENSSAL>(), session.FO_DateDebut).FP_Societe_.DateDepart;
    const bool manquee = depart != 0 && session.FO_DateDebut != 0 &&
                         isBefore(depart, session.FO_DateDebut) &&
                         !isBefore(depart, fiche.PA_DateInscription);
    return manquee ? depart : 0;
}

std::vector<Inscription> inscriptionsDe(const ShortString<10>& matricule,
                                        const std::function<bool(const F_FORMATION&)>& garde)
{
    std::vector<Inscription> toutes;
    const auto fiches = openFile<F_PARTICIPANT>();
    SVIDER(fiches);
    fiches->SA_Matricule = matricule;
    for (const F_PARTICIPANT& fiche : recordsOf(fiches, 1, &F_PARTICIPANT::SA_Matricule)) {
        const F_FORMATION session = formationDe(fiche.FO_Formation);
        if (!session.FO_Code.isBlank() && garde(session) &&
            departAvantLaSession(fiche, session) == 0)
            toutes.push_back({fiche, session});
    }
    std::ranges::stable_sort(toutes, {}, [](const Inscription& inscription) {
        return DayNumber(inscription.session.FO_DateDebut);
    });
    return toutes;
}

bool quitteSesSessions(const ShortString<10>& matricule, const std::function<bool()>& supprime)
{
    const std::vector<Inscription> siennes =
        inscriptionsDe(matricule, [](const F_FORMATION& session) { return !estClose(session); });
    Transaction transaction;
    return supprime() &&
           std::ranges::all_of(siennes,
                               [](const Inscription& inscription) {
                                   return PARTIC_G_ActualiseCoutsSession(inscription.session);
                               }) &&
           transaction.commit();
}

std::vector<F_PARTICIPANT> participantsDe(const ShortString<10>& session)
{
    if (session.isBlank())
        return {};
    const auto participants = openFile<F_PARTICIPANT>();
    PrepareCleParticipantFormation(*participants, session, "");
    return readGroupe(participants, 2,
                      [&](const F_PARTICIPANT& p) { return p.FO_Formation == session; });
}

void followHeures(Real& auTravail, double avant, double heures)
{
    if (auTravail == 0 || auTravail == avant)
        auTravail = heures;
}

bool followAnnees(F_PARTICDATESSESSIONS& jour, const std::vector<F_PARTICCONVENTIONS>& annees)
{
    using Annee = F_PARTICCONVENTIONS;
    const bool unCadre = !annees.empty() && std::ranges::all_of(annees, [&](const Annee& annee) {
        return annee.PTC_CadreFonctionnement == annees.front().PTC_CadreFonctionnement;
    });
    if (!unCadre || (jour.ZR_PDS_FlagInfosGenerales & dateVerrouillee))
        return false;
    jour.PDS_NbHeures = sumColumn(annees, &Annee::PTC_NbHeures);
    jour.PDS_NbJours = sumColumn(annees, &Annee::PTC_NbJours);
    jour.PDS_NbHeuresHorsTravail = sumColumn(annees, &Annee::PTC_NbHeuresHorsTravail);
    jour.PDS_NbJoursHorsTravail = sumColumn(annees, &Annee::PTC_NbJoursHorsTravail);
    jour.PDS_NbHeuresAbsenceSociete = sumColumn(annees, &Annee::PTC_NbHeuresAbsenceSociete);
    jour.PDS_CadreFonctionnement = annees.front().PTC_CadreFonctionnement;
    return true;
}

F_ABSENCE_PARTIC absenceDeNature(const ShortString<4>& code, const F_PARTICDATESSESSIONS& date)
{
    F_ABSENCE_PARTIC absence;
    absence.PA_IdPartic = date.PA_IdPartic;
    absence.PDS_IdDateSession = date.IdParticDatesSessions;
    absence.NE_CodeNature = code;
    absence.AB_PeriodeDebut = date.PDS_DateDebut;
    absence.AB_PeriodeFin = date.PDS_DateFin;
    const auto natures = openFile<F_GHR>();
    PrepareCleNatureEvenement(*natures, code);
    if (found(SCHERCHER(natures, 1)) &&
        natures->NE_BaseDeCalcul.test(OptionNature::AbsenceDeFormation))
        absence.AB_Nombre = natures->NE_NombreDefaut;
    return absence;
}

std::vector<F_ABSENCE_PARTIC> absencesDeFormation(const F_PARTICDATESSESSIONS& date,
                                                  Byte statutAbsence)
{
    constexpr Byte immediate = 0;
    constexpr Byte enAttente = 2;
    const F_TABGRH cadre = codeGRH(TypeTableGRH::CadreFonctionnement, date.PDS_CadreFonctionnement);
    std::vector<F_ABSENCE_PARTIC> absences;
    const auto ajoute = [&](const ShortString<4>& code, double heures) {
        if (code.isBlank() || heures == 0)
            return;
        absences.push_back(absenceDeNature(code, date));
        absences.back().AB_Statut = statutAbsence ? immediate : enAttente;
    };
    ajoute(cadre.TG_.NatureAbsenceSociete, date.PDS_NbHeures);
    ajoute(cadre.TG_.NatureHorsTempsTravail, date.PDS_NbHeuresHorsTravail);
    return absences;
}

bool writeDependants(const Participation& participation)
{
    const int id = participation.fiche.IdPartic;
    std::vector<F_PARTICCONVENTIONS> conventions = participation.conventions;
    for (F_PARTICCONVENTIONS& convention : conventions) {
        convention.IdParticConventions = 0;
        convention.PA_IdPartic = id;
    }
    std::vector<F_PARTICDATESSESSIONS> dates;
    for (const DateDeParticipation& d : participation.dates) {
        dates.push_back(d.date);
        dates.back().IdParticDatesSessions = 0;
        dates.back().PA_IdPartic = id;
    }
    const auto fichierConventions = openFile<F_PARTICCONVENTIONS>();
    PrepareCleConventionParticipant(*fichierConventions, id, 0, 0);
    const auto fichierDates = openFile<F_PARTICDATESSESSIONS>();
    PrepareCleDateSessionParticipant(*fichierDates, id, 0, 0);
    if (!replaceGroupe(fichierConventions, 1, duParticipant(id), conventions) ||
        !replaceGroupe(fichierDates, 1, duParticipant(id), dates))
        return false;

    std::vector<F_ABSENCE_PARTIC> absences;
    for (std::size_t i = 0; i < dates.size(); ++i) {
        for (const F_ABSENCE_PARTIC& absence : participation.dates[i].absences) {
            absences.push_back(absence);
            absences.back().PA_IdPartic = id;
            absences.back().PDS_IdDateSession = dates[i].IdParticDatesSessions;
        }
    }
    const auto fichierAbsences = openFile<F_ABSENCE_PARTIC>();
    PrepareCleAbsenceParticipation(*fichierAbsences, id, 0, 0, "");
    return replaceGroupe(fichierAbsences, 1, duParticipant(id), absences) &&
           writeCoutsDuParticipant(id, participation.couts);
}

bool saveInscription(Participation participation, const F_FORMATION& session)
{
    const auto participants = openFile<F_PARTICIPANT>();
    Transaction transaction;
    *participants = participation.fiche;
    if (!written(SCREER(participants)))
        return false;
    participation.fiche = *participants;
    return writeDependants(participation) && PARTIC_G_ActualiseCoutsSession(session) &&
           transaction.commit();
}

bool PARTIC_G_GenereDependants(const F_PARTICIPANT& fiche, const F_FORMATION& session)
{
    Participation participation = inscrit(readSession(session), salarieDe(fiche.SA_Matricule));
    participation.fiche = fiche;
    Transaction transaction;
    return writeDependants(participation) && transaction.commit();
}

} // namespace ravo
