#include "app/shell/company/company_session.h"

#include "app/shell/commands/command_checks.h"
#include "app/shell/company/company_password.h"
#include "app/shell/company/notifications.h"
#include "app/shell/company/template_screens.h"
#include "core/database/company/bases.h"
#include "core/database/engine_errors.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/payroll/alerts/alerts.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/selection/user_selections.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"
#include "features/care/reduced_edition_assistant.h"

#include <QDir>

namespace ravo {
namespace {

constexpr int droitPlans = 19000;
constexpr int boiteSocieteRefusee = 152;
constexpr int fonctionMiseAJour = 2012;
constexpr qint64 lowDiskBytes = 2'000'000;
enum Message {
    ParametresIllisibles = 38,
    SocieteVide = 8407,
    DisquePresquePlein = 39,
    Refusee = 46,
    NiveauRefuse = 871
};

bool refuse(Message message)
{
    bip_erreur();
    MAIN_AfficheMessage(Boite::Information, message, GSOC_NomBase());
    return false;
}

bool openAllowedBases(const QString& path)
{
    const FileType type = offeredTypeOf(path, allFileTypes);
    if (!typesAutorises() || (type != FileType::None && !(typesAutorises() & maskOf(type)))) {
        reportMissingRight();
        return false;
    }
    if (type == FileType::None) {
        MAIN_AfficheBoite(Boite::Information,
                          programText(u"SOCEXT").arg(QFileInfo(path).fileName()));
        return false;
    }
    // Unlike openBases, this lets a server ask for a login.
    GSOC_InitialiseBases(GSOC_DonneBases(), FileType::Company);
    GSOC_FixeNomsBases(nullptr, QFileInfo(path).absoluteFilePath());
    return GSOC_OuvreBases(nullptr, allFileTypes, true);
}

Verdict PRGROOT_CompatibiliteSession(const F_INSTANCE& session, const F_INSTANCE& held)
{
    const bool own = held.IN_Utilisateur == session.IN_Utilisateur;
    const bool conflict =
        held.IN_Numero == NumeroTraitementGeneral
            ? !own
            : held.IN_Proprietaire == session.IN_Proprietaire &&
                  ((own && held.IN_Numero == NumeroSession) ||
                   PRGROOT_CompatibiliteTraitement(session, held, GSOC_ModeSQL()));
    return conflict ? Verdict::Conflit : Verdict::Compatible;
}

bool bringUpToDate()
{
    const Reservation reservation = ReserveFonctionDossier(fonctionMiseAJour);
    if (!reservation)
        return false;
    const ResultatMiseAJour result = VER_X_MiseAJourStructure();
    return ((result == ResultatMiseAJour::RienAFaire || result == ResultatMiseAJour::Faite) &&
            GSOC_OuvreEtVerifieBase()) ||
           refuse(Refusee);
}

// A database that holds nothing yet becomes a company here. A file in that state is what a program
// leaves that was killed while it made a company or took one over: an empty company in its place
// would hide that.
bool loadCompany()
{
    SocieteCourante = std::make_unique<TSociete>();
    const bool hasIdentity = SocieteCourante->DonnePSC().EnregistrementPresent();
    const bool hasParameters = SocieteCourante->DonnePAI().EnregistrementPresent();
    if (!hasIdentity && !hasParameters && !GSOC_ModeSQL())
        return refuse(SocieteVide);
    if (!hasIdentity && !hasParameters)
        return PRGROOT_InitialiseNouvelleSociete(DonneNomBaseSansExtension()) ||
               refuse(ParametresIllisibles);
    if (!hasIdentity || !hasParameters)
        return refuse(ParametresIllisibles);
    if (!retrouvePremierMois())
        return refuse(Refusee);
    applyCompanyFormats();
    return true;
}

bool isFullEdition()
{
    return !parametresPaie().PP_DossierLumane || modeExecution() != ModeExecution::Normal ||
           CONVLUMANE_OuvreAssistant();
}

} // namespace

FileTypeMask typesAutorises()
{
    if (!UFILED_FonctionAutorisee(droitOuvrir))
        return 0;
    const FileTypeMask plans = maskOf(FileType::StandardPlan) | maskOf(FileType::UserPlan);
    return maskOf(FileType::Company) |
           (UFILED_FonctionAutorisee(droitPlans, TousLesDroits) ? plans : 0);
}

bool requireCompanyLevel(int droit, const Class_PSC& societe)
{
    if (UFILED_FonctionAutorisee(droit, societe.DonneConfidentialite()))
        return true;
    bip_erreur();
    MAIN_AfficheMessage(boiteSocieteRefusee, NiveauRefuse, societe.DonneRaison());
    return false;
}

std::unique_ptr<CompanySession> CompanySession::open(const QString& path, const QString& motDePasse)
{
    std::unique_ptr<CompanySession> session(new CompanySession);
    if (!openAllowedBases(path) || !session->registerSession() || !bringUpToDate() ||
        !loadCompany() || !ROOTUNIT_MotDePasseSociete(SocieteCourante->DonnePSC(), motDePasse) ||
        !isFullEdition() ||
        (parametresPaie().PP_EtatSociete == etatSocieteARefaire && !refaitSociete()))
        return nullptr;
    session->PROC_ApresOuverture();
    return session;
}

bool CompanySession::registerSession()
{
    const qint64 freeBytes = DiskInfo(GSOC_DossierBase());
    if (freeBytes >= 0 && freeBytes <= lowDiskBytes)
        MAIN_AfficheMessage(Boite::Information, DisquePresquePlein);
    if (!GSOC_ModeSQL() && !QFileInfo(GSOC_CheminBase()).isWritable())
        MAIN_AfficheBoite(Boite::Information, programText(u"SOCLEC").arg(GSOC_NomBase()));

    const RecordFile file = stay_.join();
    if (!file)
        return refuse(Refusee);
    // What his own killed program left here would have him wait for himself.
    presence_ = Presence(DonneRepertoireSociete(), currentUserCode());
    if (presence_ && !GSOC_ModeSQL())
        removeEntries(file, currentUserCode());
    entry_ = MAIN_Reserve({.numero = NumeroSession,
                           .compatibilite = PRGROOT_CompatibiliteSession,
                           .donnees = QByteArray("\0WINDOWS", 8)},
                          EcranAttenteSociete);
    return bool(entry_);
}

void CompanySession::PROC_ApresOuverture()
{
    DEBUGW_EcritTrace(u" DEBUT PROC_ApresOuverture");
    if (modeExecution() == ModeExecution::Normal) {
        LitParametresUtilisateurSociete();
        QDir().mkpath(DonneRepertoireSociete() + "PHOTO");
        GHRCAL_VerifieCalendrier(true);
        ActualiseLibellesSociete();
    }
    PRG_X_OuvreFichierCourrier();
    FileOwner owner;
    TRIS_ChargeSelectionSociete(owner);
    const bool complete = modeExecution() != ModeExecution::Normal || PARFOR_CreeEtapesDefaut();
    if (!generateAlertes() || !complete)
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    ready_ = true;
    DEBUGW_EcritTrace(u" FIN PROC_ApresOuverture");
}

CompanySession::~CompanySession()
{
    setLostServerTold(true); // leaving is what he would be told to do
    if (ready_) {
        TRIS_LibereSelectionsSociete();
        PRG_X_FermeFichierCourrier();
        EcritParametresUtilisateurSociete();
    }
}

} // namespace ravo
