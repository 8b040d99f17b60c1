// Training: sessions, participants and their costs.
#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/record_marks.h"
#include "core/datamodel/records/F_EFFECTIFPARCATEGORIE.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_FORMDATESSESSIONS.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PARCAL.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "core/datamodel/records/F_STAGEEFFECTIFCATEGORIE.h"
#include "core/datamodel/records/F_STAGENATURESCOUTS.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/replaced_group.h"
#include "core/payroll/training/session_costs.h"
#include "core/payroll/training/wishes.h"
#include "core/runtime/dates.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/report.h"

namespace ravo {

using namespace ErreurImportation;

namespace {

bool isCategorie(const FicheLue& ligne, const ShortString<10>& code)
{
    constexpr int categorie = 3;
    return UTILGA_ChercheTable(ligne.owner.files().add<F_ORG>(), categorie, code);
}

// What a cost takes from its nature and, as in the grid of the screen, from those before it.
template <typename Octet>
int takeNatureDeCout(const FicheLue& ligne, LignesDeCout siens, const ShortString<10>& code,
                     ShortString<10>& financement, ShortString<10>& financeur,
                     ShortString<10>& regroupement, Octet& deductible, Octet& collectif)
{
    const F_TABGRH nature = codeGRH(TypeTableGRH::NatureCout, code);
    if (nature.TG_Table.isBlank())
        return CodeGRH;
    LigneDeCout& cout = siens.emplace_back();
    cout.nature = code;
    cout.typeFinancement = financement;
    cout.organisme = financeur;
    propageFinancement(siens);
    financement = siens.back().typeFinancement;
    financeur = siens.back().organisme;
    if (financement.isBlank() || financeur.isBlank())
        return SansFinancement;
    if (!ligne.nouvelle())
        return 0;
    regroupement = nature.TG_.CodeRegroupement;
    if (!ligne.donne(deductible))
        deductible = nature.TG_.Deductible;
    if (!ligne.donne(collectif))
        collectif = nature.TG_.TypeCout;
    return 0;
}

// The deductible part of an amount follows it, as when it is typed, unless the line gives it.
template <typename R>
void followMontants(const FicheLue& ligne, const ShortString<10>& nature, bool deductible,
                    std::initializer_list<std::pair<Real R::*, Real R::*>> montants)
{
    // On a scale it has a ceiling of its own.
    const bool scale =
        codeGRH(TypeTableGRH::NatureCout, nature).TG_.TypeCalcul == TypeCalculCout::MinimumGaranti;
    R& cout = ligne.lue<R>();
    for (const auto& [montant, part] : montants) {
        const double before = ligne.nouvelle() ? 0 : double(ligne.avant<R>().*montant);
        if (ligne.donne(cout.*part) || cout.*montant == before)
            continue;
        const bool whole = cout.*part != 0 ? cout.*part == before : deductible;
        if (cout.*part > cout.*montant || (whole && !scale))
            cout.*part = cout.*montant;
    }
}

} // namespace

int verifyCoutDeStage(FicheLue& ligne)
{
    auto& cout = ligne.lue<F_STAGENATURESCOUTS>();
    const int refus =
        takeNatureDeCout(ligne, coutsDuStage(cout.ST_Code), cout.SNC_CodeNatureCout,
                         cout.SNC_TypeFinancement, cout.SNC_OrganismeFinancement,
                         cout.SNC_CodeRegroupementCout, cout.SNC_Deductible, cout.SNC_TypeIndColl);
    if (refus == 0)
        followMontants<F_STAGENATURESCOUTS>(ligne, cout.SNC_CodeNatureCout, cout.SNC_Deductible,
                                            {{&F_STAGENATURESCOUTS::SNC_MontantBudgete,
                                              &F_STAGENATURESCOUTS::SNC_MontantDeductible}});
    return refus;
}

// A real amount of the whole session is that of a collective cost: for one of each participant the
// screen takes none, and adds up theirs.
static void takeReel(const FicheLue& ligne)
{
    auto& cout = ligne.lue<F_FORMNATURESCOUTS>();
    const double avant =
        ligne.nouvelle() ? 0 : double(ligne.avant<F_FORMNATURESCOUTS>().FNC_MontantReel);
    const int type = codeGRH(TypeTableGRH::NatureCout, cout.FNC_CodeNatureCout).TG_.TypeCalcul;
    const bool isTyped = type == TypeCalculCout::Saisi || type == TypeCalculCout::MinimumGaranti;
    if (cout.FNC_TypeIndColl || !isTyped || cout.FNC_MontantReel == avant)
        return;
    if (ligne.nouvelle() && !ligne.donne(cout.FNC_TypeIndColl)) {
        cout.FNC_TypeIndColl = 1;
        return;
    }
    cout.FNC_MontantReel = avant;
    ligne.avertit(ReelParPersonne);
}

int verifyCoutDeSession(FicheLue& ligne)
{
    auto& cout = ligne.lue<F_FORMNATURESCOUTS>();
    const int refus =
        takeNatureDeCout(ligne, coutsDeLaSession(cout.FO_Code), cout.FNC_CodeNatureCout,
                         cout.FNC_TypeFinancement, cout.FNC_OrganismeFinancement,
                         cout.FNC_CodeRegroupementCout, cout.FNC_Deductible, cout.FNC_TypeIndColl);
    if (refus == 0)
        takeReel(ligne);
    if (refus == 0)
        followMontants<F_FORMNATURESCOUTS>(
            ligne, cout.FNC_CodeNatureCout, cout.FNC_Deductible,
            {{&F_FORMNATURESCOUTS::FNC_MontantBudgete,
              &F_FORMNATURESCOUTS::FNC_MontantBudgeteDeductible},
             {&F_FORMNATURESCOUTS::FNC_MontantReel, &F_FORMNATURESCOUTS::FNC_MontantReelDeductible},
             {&F_FORMNATURESCOUTS::FNC_MontantIndReel,
              &F_FORMNATURESCOUTS::FNC_MontantIndReelDeductible}});
    return refus;
}

int verifyCoutDeParticipant(FicheLue& ligne)
{
    auto& cout = ligne.lue<F_PARTICNATURESCOUTS>();
    if (cout.PNC_CadreFonctionnement.isBlank())
        cout.PNC_CadreFonctionnement =
            formationDe(ligne.owner.files().add<F_PARTICIPANT>()->FO_Formation)
                .FO_CadreFonctionnement;
    LignesDeCout siens = coutsDeLaSession(ligne.owner.files().add<F_PARTICIPANT>()->FO_Formation);
    std::ranges::copy(coutsDuParticipant(cout.PA_IdPartic), std::back_inserter(siens));
    const int refus =
        takeNatureDeCout(ligne, std::move(siens), cout.PNC_CodeNatureCout, cout.PNC_TypeFinancement,
                         cout.PNC_OrganismeFinancement, cout.PNC_CodeRegroupementCout,
                         cout.PNC_Deductible, cout.PNC_TypeIndColl);
    if (!ligne.donne(cout.PNC_TypeIndColl)) // a participant's own cost is his alone
        cout.PNC_TypeIndColl = 0;
    if (refus == 0)
        followMontants<F_PARTICNATURESCOUTS>(ligne, cout.PNC_CodeNatureCout, cout.PNC_Deductible,
                                             {{&F_PARTICNATURESCOUTS::PNC_MontantReel,
                                               &F_PARTICNATURESCOUTS::PNC_MontantReelDeductible}});
    return refus;
}

int verifyEffectifDeStage(FicheLue& ligne)
{
    return isCategorie(ligne, ligne.lue<F_STAGEEFFECTIFCATEGORIE>().OR_Categorie) ? 0
                                                                                  : int(Categorie);
}

int verifyEffectifDeSession(FicheLue& ligne)
{
    F_EFFECTIFPARCATEGORIE& effectif = ligne.lue<F_EFFECTIFPARCATEGORIE>();
    effectif.FF_Exercice = formationDe(effectif.FO_Formation).FO_Exercice;
    return isCategorie(ligne, effectif.OR_Categorie) ? 0 : int(Categorie);
}

int verifyTauxDePeriode(FicheLue& ligne)
{
    F_PARCAL& taux = ligne.lue<F_PARCAL>();
    limitTauxDeductibles(taux);
    return isCategorie(ligne, taux.FC_CodeCategorie) ? 0 : int(Categorie);
}

int verifyPeriode(FicheLue& ligne)
{
    const auto& periode = ligne.lue<F_PARFOR_PER>().FT_.FORM_;
    return periode.DateFinPeriode != 0 && periode.DateFinPeriode < periode.DateDebutPeriode
               ? int(OrdreDesDates)
               : 0;
}

// --- Sessions

// What a new one takes from its course.
static SessionDeFormation selonLeStage(const F_FORMATION& fiche)
{
    SessionDeFormation session;
    session.fiche.FO_Code = fiche.FO_Code;
    session.fiche.FO_Exercice = fiche.FO_Exercice;
    session.fiche.FO_StatutAbsence = Byte(SocieteCourante->DonneParforPG().DonneStatutAbsence());
    F_PARFOR_ETA premiere;
    Get_PARFOR(1, premiere);
    session.fiche.FO_Statut = premiere.FE_.FORM_.CodeEtape;
    takeStage(session, stageDe(fiche.ST_Stage));
    return session;
}

int verifySession(FicheLue& ligne)
{
    F_FORMATION& session = ligne.lue<F_FORMATION>();
    if (session.FO_DateFin != 0 && session.FO_DateFin < session.FO_DateDebut)
        return OrdreDesDates;
    if (session.FO_Exercice == 0)
        session.FO_Exercice = session.FO_DateDebut != 0
                                  ? Int16(DateDepuisJour(session.FO_DateDebut).annee)
                                  : Int16(ExerciceFormationCourant());
    if (exerciceClos(session.FO_Exercice))
        return ExerciceClos;
    if (ligne.nouvelle())
        ligne.complete(selonLeStage(session).fiche);
    return session.FO_CadreFonctionnement.isBlank() ? int(SansCadre) : 0;
}

bool completeSession(FicheLue& ligne)
{
    if (!ligne.nouvelle())
        return true;
    const F_FORMATION& fiche = ligne.lue<F_FORMATION>();
    SessionDeFormation session = selonLeStage(fiche);
    session.fiche = fiche;
    for (F_FORMDATESSESSIONS& jours : session.dates) {
        jours.FDS_DateDebut = fiche.FO_DateDebut;
        jours.FDS_DateFin = fiche.FO_DateFin;
    }
    return writeDetailsDeSession(session);
}

// The dates that the import gives take the place of those that it worked out itself.
template <typename R>
static bool replaceDates(const FicheLue& ligne, const RecordFile& parent, int index,
                         const std::function<void(const File<R>&)>& premiere,
                         const std::function<bool(const R&)>& memeParent)
{
    if (!ligne.ecriteIci(parent))
        return true;
    const auto dates = openFile<R>();
    premiere(dates);
    return changeGroup(dates, index, memeParent, [&](const R&) {
        return ligne.ecriteIci(dates) || written(SDETRUIRE(dates));
    });
}

bool completeDateDeSession(FicheLue& ligne)
{
    const ShortString<10> session = ligne.lue<F_FORMDATESSESSIONS>().FO_Code;
    return replaceDates<F_FORMDATESSESSIONS>(
        ligne, ligne.owner.files().add<F_FORMATION>(), 1,
        [&](const auto& dates) { PrepareCleDateSession(dates, session, 0, 0); },
        [&](const F_FORMDATESSESSIONS& date) { return date.FO_Code == session; });
}

// What a line leaves out of a participant's day or year is that of his session; his hours on
// working time follow those of the training, as when they are typed.
template <typename R>
static int complete(const FicheLue& ligne, ShortString<10> R::*cadre, Real R::*heures,
                    Real R::*auTravail)
{
    R& lue = ligne.lue<R>();
    if ((lue.*cadre).isBlank())
        lue.*cadre = formationDe(ligne.owner.files().add<F_PARTICIPANT>()->FO_Formation)
                         .FO_CadreFonctionnement;
    if (!ligne.donne(lue.*auTravail))
        followHeures(lue.*auTravail, ligne.nouvelle() ? 0 : double(ligne.avant<R>().*heures),
                     lue.*heures);
    return 0;
}

int verifyDateDeParticipant(FicheLue& ligne)
{
    using Date = F_PARTICDATESSESSIONS;
    return complete(ligne, &Date::PDS_CadreFonctionnement, &Date::PDS_NbHeures,
                    &Date::PDS_NbHeuresAbsenceSociete);
}

int verifyAnneeDeParticipant(FicheLue& ligne)
{
    using Annee = F_PARTICCONVENTIONS;
    return complete(ligne, &Annee::PTC_CadreFonctionnement, &Annee::PTC_NbHeures,
                    &Annee::PTC_NbHeuresAbsenceSociete);
}

// His only day follows his years, and his pay is that of their hours.
bool completeAnneeDeParticipant(FicheLue& ligne)
{
    const int participant = ligne.lue<F_PARTICCONVENTIONS>().PA_IdPartic;
    const auto duParticipant = [&](const auto& fiche) { return fiche.PA_IdPartic == participant; };
    const auto annees = openFile<F_PARTICCONVENTIONS>();
    PrepareCleConventionParticipant(annees, participant, 0, 0);
    const std::vector<F_PARTICCONVENTIONS> siennes = readGroupe(annees, 1, duParticipant);
    const auto dates = openFile<F_PARTICDATESSESSIONS>();
    PrepareCleDateSessionParticipant(dates, participant, 0, 0);
    std::vector<F_PARTICDATESSESSIONS> jours = readGroupe(dates, 1, duParticipant);
    if (jours.size() == 1 && followAnnees(jours.front(), siennes)) {
        if (!found(readRecord(dates, jours.front().NoEnreg)))
            return false;
        *dates = jours.front();
        if (!written(SMODIFIER(dates)))
            return false;
    }
    return completeCoutDeParticipant(ligne);
}

int verifyDateDeSession(FicheLue& ligne)
{
    F_FORMDATESSESSIONS& date = ligne.lue<F_FORMDATESSESSIONS>();
    if (!ligne.donne(date.FDS_NbHeuresAbsenceSociete))
        followHeures(date.FDS_NbHeuresAbsenceSociete,
                     ligne.nouvelle() ? 0 : double(ligne.avant<F_FORMDATESSESSIONS>().FDS_NbHeures),
                     date.FDS_NbHeures);
    return 0;
}

// A session may itself say how its participants are absent, from its first day to its last.
static std::optional<F_ABSENCE_PARTIC> absenceDeLaSession(const F_FORMATION& session,
                                                          const F_PARTICDATESSESSIONS& date)
{
    if (session.FO_CodeNatureAbsence.isBlank() || session.FO_StatutAbsence == 0 ||
        session.FO_DateDebut == 0)
        return std::nullopt;
    F_ABSENCE_PARTIC absence = absenceDeNature(session.FO_CodeNatureAbsence, date);
    absence.AB_PeriodeDebut = session.FO_DateDebut;
    absence.AB_PeriodeFin = session.FO_DateFin != 0 ? session.FO_DateFin : session.FO_DateDebut;
    return absence;
}

static bool memeAbsence(const F_ABSENCE_PARTIC& a, const F_ABSENCE_PARTIC& b)
{
    return a.NE_CodeNature == b.NE_CodeNature && a.AB_PeriodeDebut == b.AB_PeriodeDebut &&
           a.AB_PeriodeFin == b.AB_PeriodeFin;
}

bool completeDateDeParticipant(FicheLue& ligne)
{
    const int participant = ligne.lue<F_PARTICDATESSESSIONS>().PA_IdPartic;
    const auto duParticipant = [&](const auto& fiche) { return fiche.PA_IdPartic == participant; };
    const auto premiere = [&](const auto& dates) {
        PrepareCleDateSessionParticipant(dates, participant, 0, 0);
    };
    if (!replaceDates<F_PARTICDATESSESSIONS>(ligne, ligne.owner.files().add<F_PARTICIPANT>(), 1,
                                             premiere, duParticipant))
        return false;

    // His absences follow his days.
    std::set<int> jours;
    const auto dates = openFile<F_PARTICDATESSESSIONS>();
    premiere(dates);
    for (const F_PARTICDATESSESSIONS& date : readGroupe(dates, 1, duParticipant))
        jours.insert(date.IdParticDatesSessions);
    const F_FORMATION session = formationDe(ligne.owner.files().add<F_PARTICIPANT>()->FO_Formation);
    const F_PARTICDATESSESSIONS& date = *ligne.owner.files().add<F_PARTICDATESSESSIONS>();
    const std::optional<F_ABSENCE_PARTIC> deLaSession = absenceDeLaSession(session, date);
    // That of the session covers all his days, and hangs on this one when it has lost its own.
    bool couvert = false;
    std::optional<F_ABSENCE_PARTIC> sansJour;
    const auto absences = openFile<F_ABSENCE_PARTIC>();
    PrepareCleAbsenceParticipation(absences, participant, 0, 0, "");
    if (!changeGroup(absences, 1, duParticipant, [&](const F_ABSENCE_PARTIC& absence) {
            const bool sienne = deLaSession && memeAbsence(absence, *deLaSession);
            couvert |= sienne;
            if (jours.contains(absence.PDS_IdDateSession))
                return true;
            if (sienne)
                sansJour = absence;
            return written(SDETRUIRE(absences));
        }))
        return false;
    if (sansJour) {
        sansJour->NoEnreg = 0;
        sansJour->PDS_IdDateSession = date.IdParticDatesSessions;
        *absences = *sansJour;
        return written(SCREER(absences));
    }
    if (!ligne.nouvelle() || couvert)
        return true;
    return std::ranges::all_of(absencesDeFormation(date, session.FO_StatutAbsence),
                               [&](const F_ABSENCE_PARTIC& absence) {
                                   *absences = absence;
                                   return written(SCREER(absences));
                               });
}

// --- Participants

int verifyParticipant(FicheLue& ligne)
{
    F_PARTICIPANT& participant = ligne.lue<F_PARTICIPANT>();
    const F_FORMATION session = formationDe(participant.FO_Formation);
    if (session.FO_Code.isBlank())
        return SessionInconnue;
    if (exerciceClos(session.FO_Exercice))
        return ExerciceClos;
    participant.PA_Exercice = session.FO_Exercice;
    participant.PA_TypeFiche = 0;
    const auto salaries = ligne.owner.files().add<F_SAL>();
    if (ligne.nouvelle() && found(ChercheSalarie(salaries, participant.SA_Matricule)))
        ligne.complete(ficheDInscription(session, salaries));
    return 0;
}

// That of his session takes the place of his absences, but for those that his time already counts.
static bool replaceAbsences(int participant, const F_FORMATION& session)
{
    const auto duParticipant = [&](const auto& fiche) { return fiche.PA_IdPartic == participant; };
    const auto dates = openFile<F_PARTICDATESSESSIONS>();
    PrepareCleDateSessionParticipant(dates, participant, 0, 0);
    const std::vector<F_PARTICDATESSESSIONS> jours = readGroupe(dates, 1, duParticipant);
    std::optional<F_ABSENCE_PARTIC> nouvelle =
        absenceDeLaSession(session, jours.empty() ? F_PARTICDATESSESSIONS() : jours.front());
    if (!nouvelle)
        return true;
    nouvelle->PA_IdPartic = participant;

    bool comptee = false;
    const auto absences = openFile<F_ABSENCE_PARTIC>();
    PrepareCleAbsenceParticipation(absences, participant, 0, 0, "");
    if (!changeGroup(absences, 1, duParticipant, [&](const F_ABSENCE_PARTIC& absence) {
            if (absence.AB_Statut != absencePriseEnCompte)
                return written(SDETRUIRE(absences));
            comptee |= memeAbsence(absence, *nouvelle);
            return true;
        }))
        return false;
    *absences = *nouvelle;
    return comptee || written(SCREER(absences));
}

// A new one has the dates, the costs and the absences of his session.
bool completeParticipant(FicheLue& ligne)
{
    const F_PARTICIPANT participant = *ligne.owner.files().add<F_PARTICIPANT>();
    const F_FORMATION session = formationDe(participant.FO_Formation);
    return (!ligne.nouvelle() || PARTIC_G_GenereDependants(participant, session)) &&
           replaceAbsences(participant.IdPartic, session) &&
           PARTIC_G_ActualiseCoutsSession(session);
}

int attachParticipant(const CleLue& cle)
{
    const auto& nomme = ficheDe<F_PARTICIPANT>(cle.lue(F_PARTICIPANT::table()));
    const auto participants = cle.owner.files().add<F_PARTICIPANT>();
    PrepareCleParticipantFormation(participants, nomme.FO_Formation, nomme.SA_Matricule);
    if (!found(SCHERCHER(participants, 2)))
        return ParticipantInconnu;
    putValeurs(cle.fiche, cle.table, {{"PA_IdPartic", int(participants->IdPartic)}});
    return 0;
}

bool completeCoutDeParticipant(FicheLue& ligne)
{
    return PARTIC_G_ActualiseCoutsSession(
        formationDe(ligne.owner.files().add<F_PARTICIPANT>()->FO_Formation));
}

// His absences hang on a day of his training.
int attachAbsence(const CleLue& cle)
{
    if (const int refus = attachParticipant(cle))
        return refus;
    const int participant = cle.owner.files().add<F_PARTICIPANT>()->IdPartic;
    const auto& nommee = ficheDe<F_PARTICDATESSESSIONS>(cle.lue(F_PARTICDATESSESSIONS::table()));
    const auto dates = cle.owner.files().add<F_PARTICDATESSESSIONS>();
    PrepareCleDateSessionParticipant(dates, participant, nommee.PDS_DateDebut, 0);
    for (const F_PARTICDATESSESSIONS& date :
         recordsOf(dates, 1, &F_PARTICDATESSESSIONS::PA_IdPartic,
                   &F_PARTICDATESSESSIONS::PDS_DateDebut)) {
        putValeurs(cle.fiche, cle.table, {{"PDS_IdDateSession", int(date.IdParticDatesSessions)}});
        return 0;
    }
    return ErreurImportation::DateDeParticipation;
}

int verifyAbsence(FicheLue& ligne)
{
    constexpr int dernierStatut = 2;
    F_ABSENCE_PARTIC& absence = ligne.lue<F_ABSENCE_PARTIC>();
    const auto natures = openFile<F_GHR>();
    PrepareCleNatureEvenement(natures, absence.NE_CodeNature);
    if (!found(SCHERCHER(natures, 1)) ||
        !natures->NE_BaseDeCalcul.test(OptionNature::AbsenceDeFormation))
        return NatureEvenement;
    if (absence.AB_PeriodeFin == 0)
        absence.AB_PeriodeFin = absence.AB_PeriodeDebut;
    if (isBefore(absence.AB_PeriodeFin, absence.AB_PeriodeDebut))
        return OrdreDesDates;
    if (!absence.AB_Nombre.isEntered() && ligne.nouvelle())
        absence.AB_Nombre = natures->NE_NombreDefaut;
    return absence.AB_Statut <= dernierStatut ? 0 : int(Valeur);
}

// A wish starts with the first status of its kind.
bool completeSouhait(FicheLue& ligne)
{
    const auto statuts = ligne.owner.files().add<F_SOUHAITHISTOSTATUTS>();
    *statuts = premierStatut(*ligne.owner.files().add<F_SOUHAIT>());
    return statuts->SHS_CodeStatut.isBlank() || written(SCREER(statuts));
}

} // namespace ravo
