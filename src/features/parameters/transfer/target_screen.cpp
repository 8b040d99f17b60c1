// The user's list of companies, or of plans: which ones receive a transfer, and which ones the runs
// of an open payroll plan go through.
#include "core/database/company/bases.h"
#include "core/database/sql/server/installation.h"
#include "core/datamodel/company/company_access.h"
#include "core/datamodel/company/company_parameters.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/maintenance/company/company_lists.h"
#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/company_paths.h"
#include "core/session/run_mode.h"
#include "features/parameters/transfer/transfer_screens.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/list_commands.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

#include <QFileInfo>
#include <QUrl>

#include <map>

namespace ravo {

std::function<bool(Class_PSC&)> DemandeAccesSociete;

namespace {

constexpr int ecranSocietesDuLot = 8202;
constexpr int commandeSocietesDuLot = 8202;
enum Message {
    Version = 34,
    SansDroit = 50,
    Illisible = 114,
    ViderLaListe = 361,
    AutreMonnaie = 401,
    Source = 8200,
    PasUneCible = 8201,
};

int messageDuRefus(RefusCible refus)
{
    switch (refus) {
    case RefusCible::Aucun:
        break;
    case RefusCible::Fermee:
        return PasUneCible;
    case RefusCible::Source:
        return Source;
    case RefusCible::Illisible:
        return Illisible;
    case RefusCible::Version:
    case RefusCible::EnReprise:
        return Version;
    case RefusCible::Droit:
        return SansDroit;
    }
    return 0;
}

// That company as it is marked; nothing when the user may not work on it. With `fermees` nothing is
// asked or said, and it receives the name of one whose password is missing.
std::optional<SocieteMarquee> TRANSFERT_VerifieCible(const QString& chemin, CiblesTransfert cibles,
                                                     QStringList* fermees = nullptr)
{
    const auto refuse = [&](int message) {
        if (!fermees) {
            bip_erreur();
            MAIN_AfficheMessage(Boite::Information, message, QFileInfo(chemin).fileName());
        }
        return std::nullopt;
    };
    ScopedBases cible;
    if (!QFileInfo::exists(chemin) || !openBases(&cible, chemin))
        return refuse(PasUneCible);
    if (const int message = messageDuRefus(TRANSFERT_RefusDeLaCible(cible, cibles)))
        return refuse(message);
    Class_PSC societe(&cible);
    societe.Charge();
    const AccesSociete acces = accesSociete(societe);
    if (acces != AccesSociete::Niveau)
        noteCompanyName(chemin, societe.DonneRaison());
    if (fermees && acces == AccesSociete::MotDePasse)
        *fermees << societe.DonneRaison();
    if (acces != AccesSociete::Permis &&
        (fermees || !DemandeAccesSociete || !DemandeAccesSociete(societe)))
        return std::nullopt;
    if (!fermees && !TRANSFERT_MemeMonnaie(cible))
        MAIN_AfficheMessage(Boite::Information, AutreMonnaie);
    return SocieteMarquee{chemin, societe.DonneMotPasse()};
}

class ListeCibles : public ContexteStandard {
public:
    std::map<QString, SocieteMarquee> marquees; // by their paths

    explicit ListeCibles(CiblesTransfert cibles)
        : cibles_(cibles), nom_(cibles == CiblesTransfert::Societes ? "FSELSOC" : "FSELPPU"),
          chemins_(readCompanyPaths(nom_))
    {
        enum { ToutMarquer = 200, ToutDemarquer = 201, Vider = 202 };
        bind("marque", marque_);
        bind("raison", raison_);
        bind("fichier", fichier_);
        bind("dossier", dossier_);
        bind("mois", leurMois_);
        const Sablier wait;
        for (const QString& chemin : chemins_) {
            // A server that does not answer would hold up the list: it is asked when marking.
            if (!QFileInfo::exists(chemin) || !serverOfCompany(chemin))
                readMois(chemin);
        }
        rows_ = &MemoryRows::declare(
            *this, 1, [this] { return int(chemins_.size()); }, [this](int row) { load(row); });
        onValidate(champCommandes, [this](FieldCall& call) { return execute(call.command); });
        FIN_STD_DeclareCommande(ToutMarquer, [this] {
            markAll();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(ToutDemarquer, [this] {
            marquees.clear();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Vider, [this] {
            if (!chemins_.isEmpty() &&
                MAIN_AfficheMessage(Boite::Question, ViderLaListe) == Reponse::Oui) {
                marquees.clear();
                chemins_.clear();
                writeCompanyPaths(nom_, chemins_);
            }
            return ScreenAnswer::Redisplay;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        FIN_STD_DeclareRaccourci(Qt::Key_Plus, {Command::Field, Commande::Marquer});
        FIN_STD_DeclareRaccourci(Qt::Key_Minus, {Command::Field, Commande::Demarquer});
    }

    // In the order of the list. The run tells of one whose file has gone.
    SocietesDuLot choisies() const
    {
        SocietesDuLot chosen;
        for (const QString& chemin : chemins_) {
            const auto marked = marquees.find(chemin);
            if (marked != marquees.end())
                chosen.push_back(marked->second);
        }
        return chosen;
    }

private:
    void markAll()
    {
        QStringList fermees;
        {
            const Sablier wait;
            for (const QString& chemin : chemins_) {
                if (!marquees.contains(chemin))
                    mark(TRANSFERT_VerifieCible(chemin, cibles_, &fermees));
            }
        }
        if (!fermees.isEmpty())
            MAIN_AfficheBoite(Boite::Information,
                              programText(u"TRFMDP").arg(listeAbregee(fermees)));
    }

    bool mark(const std::optional<SocieteMarquee>& societe)
    {
        if (societe) {
            marquees[societe->chemin] = *societe;
            readMois(societe->chemin);
        }
        return societe.has_value();
    }

    void load(int row)
    {
        const QFileInfo file(chemins_[row]);
        marque_ = marquees.contains(chemins_[row]) ? "*" : "";
        raison_ = lastKnownName(chemins_[row]);
        fichier_ = file.fileName();
        dossier_ = file.path();
        leurMois_ = mois_[chemins_[row]];
    }

    Answer execute(int commande)
    {
        if (commande == Commande::Marquer) {
            add();
            return Answer::YesRedisplay;
        }
        if (commande == 0 || !rows_->hasCurrent())
            return Answer::Yes;
        const QString chemin = chemins_[rows_->current()];
        if (commande == Commande::Demarquer) {
            marquees.erase(chemin);
            chemins_.removeAll(chemin);
            writeCompanyPaths(nom_, chemins_);
        } else if (!marquees.erase(chemin)) {
            mark(TRANSFERT_VerifieCible(chemin, cibles_));
        }
        return Answer::YesRedisplay;
    }

    void add()
    {
        const bool plans = cibles_ == CiblesTransfert::Plans;
        const FileTypeMask types = plans
                                       ? maskOf(FileType::StandardPlan) | maskOf(FileType::UserPlan)
                                       : maskOf(FileType::Company);
        const QString folder =
            plans ? dossierPlansUtilisateur() : withFinalSlash(QFileInfo(chemins_.value(0)).path());
        const ChosenFile chosen = DialOpen(
            true, types, {}, folder, extensionOf(plans ? FileType::UserPlan : FileType::Company));
        if (chosen.fullName.isEmpty() || !mark(TRANSFERT_VerifieCible(chosen.fullName, cibles_)))
            return;
        if (!chemins_.contains(chosen.fullName)) {
            chemins_ << chosen.fullName;
            writeCompanyPaths(nom_, chemins_);
        }
        rows_->select(int(chemins_.indexOf(chosen.fullName)));
    }

    // The month in which a company is, or why it has none. Lists of plans have no such column.
    void readMois(const QString& chemin)
    {
        QString& mois = mois_[chemin];
        if (!QFileInfo::exists(chemin)) {
            mois = programText(u"TRFINT");
            return;
        }
        mois.clear();
        ScopedBases base;
        if (cibles_ == CiblesTransfert::Plans || !openBases(&base, chemin))
            return;
        Class_PAI paie(&base);
        paie.Charge();
        if (paie.EnregistrementPresent())
            mois = nomDuMois(paie.DonneMoisDePaie());
    }

    const CiblesTransfert cibles_;
    const QString nom_;
    QStringList chemins_;
    std::map<QString, QString> mois_;
    MemoryRows* rows_ = nullptr;
    QString marque_;
    QString raison_;
    QString fichier_;
    QString dossier_;
    QString leurMois_;
};

// What the user has marked for the runs of a plan. It is kept until he marks others.
struct SocietesDuPlan {
    QString reglage; // of that user and that plan
    SocietesDuLot choisies;
    QStringList perdues;     // marked before, and closed to him now
    bool aConfirmer = false; // marked on another day
};
SocietesDuPlan societesDuPlan;

QString reglageDuPlan()
{
    return "SocietesATraiter/" + userFileTag() + '/' + QUrl::toPercentEncoding(GSOC_CheminBase());
}

// Passwords are not kept: a company that asks for one is marked again each day.
void takeMarks()
{
    const QString reglage = reglageDuPlan();
    if (societesDuPlan.reglage == reglage)
        return;
    const Sablier wait;
    societesDuPlan = {.reglage = reglage};
    for (const QString& chemin : userSettings().value(reglage).toStringList()) {
        QStringList fermees;
        if (const auto societe =
                TRANSFERT_VerifieCible(chemin, CiblesTransfert::Societes, &fermees))
            societesDuPlan.choisies.push_back(*societe);
        else
            societesDuPlan.perdues << lastKnownName(chemin);
    }
    societesDuPlan.aConfirmer = !societesDuPlan.choisies.empty();
}

void chooseSocietesDuLot()
{
    takeMarks();
    const auto liste = std::make_shared<ListeCibles>(CiblesTransfert::Societes);
    for (const SocieteMarquee& societe : societesDuPlan.choisies)
        liste->marquees[societe.chemin] = societe;
    OuvreEcran(ecranSocietesDuLot, liste);
    societesDuPlan = {.reglage = reglageDuPlan(), .choisies = liste->choisies()};
    QStringList chemins;
    for (const SocieteMarquee& societe : societesDuPlan.choisies)
        chemins << societe.chemin;
    userSettings().setValue(societesDuPlan.reglage, chemins);
}

// Nothing runs on another day's marks before the user has seen them.
void confirmSocietesDuLot()
{
    takeMarks();
    if (!std::exchange(societesDuPlan.aConfirmer, false))
        return;
    const auto enPhrase = [](QStringView texte, const QStringList& societes) {
        return programText(texte).arg(societes.size()).arg(listeAbregee(societes, ", "));
    };
    QStringList marquees;
    for (const SocieteMarquee& societe : societesDuPlan.choisies)
        marquees << lastKnownName(societe.chemin);
    const QStringList& perdues = societesDuPlan.perdues;
    if (MAIN_AfficheBoite(Boite::Question, enPhrase(u"TRFHIE", marquees),
                          perdues.isEmpty() ? QString() : enPhrase(u"TRFPER", perdues),
                          programText(u"TRFGAR")) != Reponse::Oui)
        chooseSocietesDuLot();
}

} // namespace

void TRANSFERT_ChoisitCibles(const DemandeTransfert& demande, CiblesTransfert cibles, int ecran)
{
    constexpr int transferer = 150;
    const auto liste = std::make_shared<ListeCibles>(cibles);
    liste->FIN_STD_DeclareCommande(transferer, [&demande, cibles, liste = liste.get()] {
        const SocietesDuLot choisies = liste->choisies();
        if (choisies.empty()) {
            bip_erreur();
            MAIN_AfficheBoite(Boite::Information, programText(u"TRFCIB"));
            return ScreenAnswer::Stay;
        }
        TRANSFERT_LanceTransfert(demande, cibles, choisies);
        return ScreenAnswer::Close;
    });
    OuvreEcran(ecran, liste);
}

void registerTransferTargets()
{
    ReprendSocietesMarquees = confirmSocietesDuLot;
    SocietesMarquees = [] {
        return societesDuPlan.reglage == reglageDuPlan() ? societesDuPlan.choisies
                                                         : SocietesDuLot();
    };
    registerCommand({.numero = commandeSocietesDuLot,
                     .prealables = {Prealable::FermerTout},
                     .run = chooseSocietesDuLot,
                     .droit = droitTransfert(CiblesTransfert::Societes),
                     .libelle = [] {
                         return modeExecution() == ModeExecution::PlanUtilisateur
                                    ? programText(u"TRFLOT")
                                    : QString();
                     }});
    declareScreenSample(ecranSocietesDuLot, chooseSocietesDuLot);
    for (const int ecran : {364, 854})
        declareScreenSample(ecran, [ecran] {
            const DemandeTransfert demande;
            TRANSFERT_ChoisitCibles(demande, CiblesTransfert::Societes, ecran);
        });
    declareScreenSample(861, [] {
        const DemandeTransfert demande;
        TRANSFERT_ChoisitCibles(demande, CiblesTransfert::Plans, 861);
    });
}

} // namespace ravo
