#include "features/training/session_record.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/gained_skills.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/rights.h"
#include "features/training/cost_grid.h"
#include "features/training/cost_refusal.h"
#include "features/training/session_form.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

enum Ecran { FicheSession = 818 };
constexpr int nombreDEtapes = 7;
// The pages of the screen are families, one for each right.
constexpr int premiereFamille = 10;

enum Message {
    SansDates = 332,
    HorsExerciceCreation = 342,
    HorsExercice = 343,
    AucuneDate = 437,
    SansCadre = 438,
    DateIncomplete = 7202,
    DatesEtConvention = 7209
};

JeuModes modesDeLaSession()
{
    JeuModes modes = GrilleDeCouts::modes(GrilleDeCouts::Genre::Session);
    for (int page = 0; page < DroitFormation::NombreDePages; ++page) {
        if (UFILED_FonctionAutorisee(DroitFormation::PremierePage + page))
            modes.add(premiereFamille + page);
    }
    return modes;
}

} // namespace

FicheDeSession::FicheDeSession(const OptionsFiche& options, int exercice, const QString& etape,
                               const QString& code)
    : FicheCodee(
          options, [](F_FORMATION& fiche) { return ValueRef(fiche.FO_Code); }, code),
      exercice_(exercice), etapeDonnee_(etape)
{
    markStubsIn(fiche.ZR_FO_FlagInfosGenerales);
    for (int i = 0; i < nombreDEtapes; ++i)
        Get_PARFOR(i, etapes_.emplace_back());
    declareCodes();
    declareDossier();
    declareDates();
    declareAnnees();
    declareEffectifs();
    declareCommandes();
    FIN_STD_FixeProcsEnregistrement([this] { return chooseRepercussion(); });
    whileSaving([this] { return writeSession(); });
    afterClosing([this](CommandCall& call) {
        if (call.outcome == Outcome::Done && std::exchange(puisParticipants_, false))
            PARTIC_L_ListeParticipants(formationDe(codeEcrit));
    });
}

SessionDeFormation FicheDeSession::saisie() const
{
    return {.fiche = fiche,
            .effectifs = effectifs_,
            .dates = dates_.lignes(),
            .couts = couts_.lignes()};
}

void FicheDeSession::newRecord()
{
    source_ = copying() ? fiche.FO_Code : ShortString<10>();
    FicheCodee::newRecord();
    if (copying()) {
        fiche.FO_ElementPresent = {};
        fiche.FO_DateModifStatut = 0;
    } else {
        fiche.FO_StatutAbsence = Byte(SocieteCourante->DonneParforPG().DonneStatutAbsence());
        fiche.FO_TypeConvention =
            codeDeFormation(NatureCode::CodeTableGRH, TypeTableGRH::TypeConvention, "002");
        fiche.FO_[0].PeriodeDeCalcul = Byte(SocieteCourante->DonneParforPG().DonnePeriodeRef());
        fiche.FO_[0].Annee = Int16(exercice_);
    }
    fiche.FO_Exercice = Int16(exercice_);
    fiche.FO_Statut =
        etapeDonnee_.isEmpty() ? etapes_.front().FE_.FORM_.CodeEtape.text() : etapeDonnee_;
    if (copying())
        fiche.FO_NoSession = Int16(numeroDeSession(fiche));
}

void FicheDeSession::recordLoaded()
{
    setSubtitle(fiche.FO_Code.text().trimmed() + "  " + fiche.FO_Intitule.text());
    stageSaisi_ = fiche.ST_Stage;
    natureDesAbsences_ =
        libelleDeFormation(NatureCode::NatureEvenement, fiche.FO_CodeNatureAbsence);
    codes_.reread();
    rereadDetails();
    showDossier();
}

// A copy starts from the dates and the budgets of its source.
void FicheDeSession::rereadDetails()
{
    F_FORMATION lue = fiche;
    if (!source_.isBlank())
        lue.FO_Code = source_;
    stockee_ = readSession(lue);
    if (!source_.isBlank()) {
        for (EffectifPrevu& effectif : stockee_.effectifs)
            effectif.participants = 0;
        for (LigneDeCout& ligne : stockee_.couts) {
            ligne.identifiant = 0;
            std::fill(ligne.montants.begin() + Cout::ReelIndividuel, ligne.montants.end(), 0.0);
        }
    } else if (creating()) {
        addAutomatiques(stockee_.couts, CoutsAutomatiques::Sessions);
    }
    payeCachee_ = paieLUnDe(caches_, stockee_.fiche);
    effectifs_ = stockee_.effectifs;
    dates_.set(stockee_.dates);
    couts_.set(stockee_.couts);
    reportee_ = dureeDesDates(stockee_);
    participants_ = stockee_.participants();
    detailsModifies_ = false;
}

bool FicheDeSession::complete()
{
    if (fiche.FO_DateDebut == 0 || fiche.FO_DateFin == 0)
        return refuseFormation(SansDates);
    const Periode annee = anneeDeFormation(fiche.FO_Exercice);
    const bool dedans =
        !isBefore(fiche.FO_DateDebut, annee.debut) && !isBefore(annee.fin, fiche.FO_DateDebut);
    if (!dedans && !closing() &&
        (creating() || fiche.FO_DateDebut != stockee_.fiche.FO_DateDebut) &&
        MAIN_AfficheMessage(Boite::Confirmation, creating() ? HorsExerciceCreation : HorsExercice,
                            QString::number(fiche.FO_Exercice)) != Reponse::Oui)
        return false;
    if (!acceptCouts(couts_.lignes()))
        return false;
    const std::vector<F_FORMDATESSESSIONS> dates = dates_.lignes();
    if (dates.empty())
        return refuseFormation(AucuneDate);
    for (std::size_t i = 0; i < dates.size(); ++i) {
        if (dates[i].FDS_DateDebut == 0 || dates[i].FDS_DateFin == 0)
            return refuseFormation(DateIncomplete, QString::number(i + 1));
    }
    if (fiche.FO_CadreFonctionnement.isBlank())
        return refuseFormation(SansCadre);
    return true;
}

// Asked once the user has chosen to save.
bool FicheDeSession::chooseRepercussion()
{
    repercussion_ = {};
    SessionDeFormation session = saisie();
    if (reporteSelonLUtilisateur(session, reportee_))
        takeAnnees(session);
    const int changements = creating() ? 0 : changementsDe(stockee_, saisie());
    const int retirees = changements & ChangementSession::LignesRetirees; // from everybody
    if (changements != retirees)
        repercussion_ = FORM_G_ChoisitParticipantsAMettreAJour(fiche, changements);
    repercussion_.changements |= retirees;
    return true;
}

void FicheDeSession::beforeWrite()
{
    FicheCodee::beforeWrite();
    fiche.FO_DossierComplet = dossierComplet(fiche);
    if (!creating() && fiche.FO_Statut != stockee_.fiche.FO_Statut)
        fiche.FO_DateModifStatut = DonneDateDuJour();
    fiche.FO_NoSession = Int16(numeroDeSession(fiche));
}

// The participants, the lines that the session has now, then what they add up to.
bool FicheDeSession::writeSession()
{
    const SessionDeFormation session = saisie();
    return (repercussion_.changements == 0 ||
            repercuteSurParticipants(stockee_, session, repercussion_.changements,
                                     repercussion_.participants)) &&
           writeDetailsDeSession(session) && PARTIC_G_ActualiseCoutsSession(fiche) &&
           apporteCompetences(fiche);
}

bool wantsDatesCounted(const DureeDeFormation& dates, const DureeDeFormation& annees)
{
    constexpr int tableEcarts = 7219;
    QStringList ecarts;
    for (std::size_t i = 0; i < dates.size(); ++i) {
        if (dates[i] != annees[i])
            ecarts << LibelleCodeTable(tableEcarts, int(i) + 1)
                          .arg(formatAmount(dates[i]), formatAmount(annees[i]));
    }
    return MAIN_AfficheMessage(Boite::Question, DatesEtConvention, ecarts.join(", ")) ==
           Reponse::Oui;
}

Answer followHeures(FieldCall& call, Real& surLeTempsDeTravail)
{
    const double heures = call.value.number();
    if (heures < 0)
        return Answer::No;
    followHeures(surLeTempsDeTravail, call.before.number(), heures);
    return Answer::YesRedisplay;
}

void FORM_G_GereSession(OptionsFiche options, int exercice, const QString& etape)
{
    OuvreEcran(FicheSession, std::make_shared<FicheDeSession>(options, exercice, etape),
               {.modes = modesDeLaSession(), .workspace = true});
}

void FORM_G_CreeSession(QString& code)
{
    const auto fiche = std::make_shared<FicheDeSession>(OptionsFiche{.mode = ModeFiche::Creation},
                                                        ExerciceFormationCourant(), "", code);
    OuvreEcran(FicheSession, fiche, {.modes = modesDeLaSession()});
    if (!fiche->codeEcrit.isEmpty())
        code = fiche->codeEcrit;
}

void declareSessionSamples()
{
    const auto premiere = [] {
        const auto sessions = openFile<F_FORMATION>();
        for (const F_FORMATION& session : records(sessions, 1)) {
            if (participantsDe(session.FO_Code).size() > 1)
                return session;
        }
        return F_FORMATION();
    };
    declareScreenSample(FicheSession, [=] {
        const F_FORMATION session = premiere();
        OuvreEcran(FicheSession,
                   std::make_shared<FicheDeSession>(OptionsFiche{.record = session.NoEnreg},
                                                    session.FO_Exercice),
                   {.modes = modesDeLaSession()});
    });
    declareScreenSample(1318, FicheSession, {.number = 303});
    declareScreenSample(1323, [=] {
        using namespace ChangementSession;
        FORM_G_ChoisitParticipantsAMettreAJour(premiere(), Dates | Convention | Recalcul | Couts);
    });
}

} // namespace ravo
