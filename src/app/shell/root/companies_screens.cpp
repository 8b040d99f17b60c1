#include "app/shell/root/companies_screens.h"

#include "app/shell/company/company_password.h"
#include "app/shell/company/company_session.h"
#include "app/shell/root/opening_options.h"
#include "app/shell/root/recent_companies.h"
#include "app/shell/root/root_screens.h"
#include "core/database/company/bases.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/database/sql/server/installation.h"
#include "core/datamodel/company/company_parameters.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/company/company_lists.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/company_paths.h"
#include "core/workstation/program_files.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace ravo {
namespace {

constexpr int groupe = 200;
constexpr int liste = 1;
constexpr int boiteSuppression = 133;
constexpr int boxDefaultingToNo = 4951;
constexpr int droitGerer = 24800;
enum Message {
    Supprimer = 10,
    SupprimerVraiment = 11,
    Ouverte = 325,
    PlanStandard = 326,
    Echec = 869,
    SupprimerCopie = 8408
};

QStringList knownCompanies(const RecentCompanies& recent)
{
    QStringList paths = recent.paths() + DOS_ChercheFichiers(dossierDesSocietes() + "*.RVB");
    paths.removeDuplicates();
    return paths;
}

// A list of bases, by their paths. Its main button is greyed while it is empty.
class ContexteBases : public ContexteEcran {
public:
    explicit ContexteBases(int mainButton)
    {
        bind(groupe, 9, raison_);
        bind(groupe, 10, nom_);
        bind(groupe, 11, dossier_);
        bind(groupe, 12, modification_);
        onField(liste, FieldEvents{.display = [this, mainButton](FieldCall&) {
                    paths_ = paths();
                    SUNT_ActiveBouton(!paths_.isEmpty(), mainButton);
                    return Answer::Refill;
                }});
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

    void init() override
    {
        MemoryRows::declare(
            *this, liste, [this] { return int(paths_.size()); }, [this](int row) { load(row); });
    }

protected:
    virtual QStringList paths() const = 0;
    virtual ScreenAnswer run(int request) = 0;

    int rank() const { return rank_; }
    QString path() const { return paths_.value(rank_); }

private:
    void load(int rank)
    {
        rank_ = rank;
        const QFileInfo file(path());
        raison_ = lastKnownName(path());
        nom_ = file.fileName();
        dossier_ = file.path();
        modification_ =
            file.exists() ? file.lastModified().toString("dd/MM/yyyy HH:mm") : "Introuvable";
    }

    QStringList paths_;
    int rank_ = 0;
    QString raison_;
    QString nom_;
    QString dossier_;
    QString modification_;
};

class ContexteRacine : public ContexteBases {
public:
    ContexteRacine(const RecentCompanies& recent, CompanyOpener open)
        : ContexteBases(commandeValider), recent_(recent), open_(std::move(open))
    {
        bind(groupe, 1, version_);
    }

private:
    QStringList paths() const override { return knownCompanies(recent_); }

    // Opening a company closes this screen, so it waits for the handler to return.
    ScreenAnswer run(int request) override
    {
        const auto act = [request, open = open_, chosen = path()] {
            if (request != commandeValider)
                runCommand(request);
            else if (!chosen.isEmpty())
                open(chosen);
        };
        QMetaObject::invokeMethod(qApp, act, Qt::QueuedConnection);
        return ScreenAnswer::Stay;
    }

    const RecentCompanies& recent_;
    CompanyOpener open_;
    QString version_ = programDescription();
};

bool refuse(Message message, const QString& parameter = {})
{
    bip_erreur();
    MAIN_AfficheMessage(Boite::Information, message, parameter);
    return false;
}

// Deleting a company takes what opening it takes, and nobody else may be in it.
bool mayDelete(const QString& path)
{
    ScopedBases base;
    if (!openBases(&base, path) ||
        (needsUpgrade(&base) && !GSOC_MetAJourBases(&base, allFileTypes, true)))
        return false;
    auto* engine = dynamic_cast<EngineDatabase*>(databaseOf(&base));
    if (engine && TIREX_ControleRetour(engine->claimExclusiveUse()) != 0)
        return false;
    Class_PSC societe(&base);
    societe.Charge();
    return requireCompanyLevel(droitGerer, societe) && ROOTUNIT_MotDePasseSociete(societe);
}

// On a server the file is only a way to the database, which may have another name.
QString nameWithDatabase(const QString& path)
{
    const QString name = QFileInfo(path).fileName();
    const auto server = serverOfCompany(path);
    return server ? programText(u"SOCBAS").arg(name, server->value(ConnectionKey::Catalog)) : name;
}

bool ROOTUNIT_SupprimeSociete(const QString& path, const QStringList& companies)
{
    const QFileInfo file(path);
    if (GSOC_BasesOuvertes() && file == QFileInfo(GSOC_CheminBase()))
        return refuse(Ouverte);
    if (file == QFileInfo(cheminPlanStandard()))
        return refuse(PlanStandard);
    const std::vector<Message> questions = baseReste(path, companies)
                                               ? std::vector{SupprimerCopie}
                                               : std::vector{Supprimer, SupprimerVraiment};
    for (const Message question : questions) {
        if (MAIN_AfficheMessage(boiteSuppression, question, nameWithDatabase(path)) != Reponse::Oui)
            return false;
    }
    return mayDelete(path) && (deleteSociete(path, companies) || refuse(Echec, file.fileName()));
}

class ContexteGestion : public ContexteBases {
public:
    explicit ContexteGestion(RecentCompanies& recent)
        : ContexteBases(commandeSupprimer), recent_(recent)
    {
    }

private:
    static constexpr int commandeSupprimer = 200;

    QStringList paths() const override
    {
        QStringList paths =
            knownCompanies(recent_) + DOS_ChercheFichiers(dossierPlansUtilisateur() + "*.UPP");
        paths.removeDuplicates();
        return paths;
    }

    // A recent entry whose file is gone is merely forgotten.
    ScreenAnswer run(int request) override
    {
        if (request != commandeSupprimer)
            return ScreenAnswer::Close;
        const QString chosen = path();
        if (!QFile::exists(chosen) || ROOTUNIT_SupprimeSociete(chosen, paths()))
            recent_.remove(chosen);
        return ScreenAnswer::Redisplay;
    }

    RecentCompanies& recent_;
};

} // namespace

TMyMDIChild* openAccueil(const RecentCompanies& recent, CompanyOpener open)
{
    const auto contexte = std::make_shared<ContexteRacine>(recent, std::move(open));
    OuvreEcran(EcranAccueil, contexte, {.workspace = true});
    return contexte->isOpen() ? static_cast<TMyMDIChild*>(&contexte->ecran()) : nullptr;
}

void ROOTUNIT_ChoisitSociete(RecentCompanies& recent)
{
    OuvreEcran(EcranGestionSocietes, std::make_shared<ContexteGestion>(recent));
}

bool confirmeFichierCopie(const QString& path, const RecentCompanies& recent)
{
    const QFileInfo file(path);
    const QStringList beside = DOS_ChercheFichiers(file.absolutePath() + "/*.RVB");
    return recent.paths().contains(file.absoluteFilePath()) ||
           !baseReste(path, knownCompanies(recent) + beside) ||
           MAIN_AfficheBoite(boxDefaultingToNo,
                             programText(u"SOCCOP").arg(nameWithDatabase(path))) == Reponse::Oui;
}

} // namespace ravo
