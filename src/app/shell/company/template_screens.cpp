#include "app/shell/company/template_screens.h"

#include "app/shell/company/company_content.h"
#include "app/shell/company/company_password.h"
#include "app/shell/company/company_session.h"
#include "app/shell/root/opening_options.h"
#include "app/shell/root/root_screens.h"
#include "core/database/company/bases.h"
#include "core/database/company/catalogue.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ENT.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/company/company_lists.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace ravo {
namespace {

constexpr int groupeSociete = 200;
constexpr int groupeModele = 201;
constexpr int labelCompteSalaries = 214;

enum Message {
    QuestionRemplir = 31,
    ModelesPresents = 32,
    Remplie = 40,
    NomObligatoire = 864,
    FichierExistant = 865,
    ModeleOuvert = 867,
};

ScreenAnswer refuse(int message, const QString& parameter = {})
{
    bip_erreur();
    MAIN_AfficheMessage(Boite::Information, message, parameter);
    return ScreenAnswer::Stay;
}

// "Éts Martin & Fils" gives "ETS-MARTIN-FILS".
QString fileNameFor(const QString& raison)
{
    static const QRegularExpression separators("[^A-Z0-9]+");
    return foldText(raison).split(separators, Qt::SkipEmptyParts).join('-');
}

// Copying a company shows what is in it.
bool mayCopy(const TDescripteurBase& modele, const QString& path)
{
    Class_PSC societe(&modele);
    societe.Charge();
    return (GSOC_BasesOuvertes() && QFileInfo(path) == QFileInfo(GSOC_CheminBase())) ||
           ROOTUNIT_MotDePasseSociete(societe);
}

class ContexteCreation : public ContexteEcran {
public:
    CreationSociete creation;

    ContexteCreation()
    {
        bind(groupeSociete, 1, plan_);
        bind(groupeSociete, 2, creation.raison);
        bind(groupeSociete, 3, dossier_);
        bind(groupeSociete, 4, nom_);
        onField(
            plan_,
            {.display = [](FieldCall&) { return mayCreatePlan() ? Answer::Yes : Answer::Hidden; },
             .validate = [this](FieldCall& call) { return chooseKind(call); }});
        onValidate(creation.raison, [this](FieldCall& call) {
            if (nom_ == fileNameFor(creation.raison))
                nom_ = fileNameFor(call.value.text());
            return Answer::YesRedisplay;
        });
        onRequest(1, [this](ScreenCall& call) {
            return call.request == commandeValider ? confirm() : ScreenAnswer::Close;
        });
    }

private:
    static bool mayCreatePlan() { return typesAutorises() & maskOf(FileType::UserPlan); }

    Answer chooseKind(FieldCall& call)
    {
        if (call.changed())
            dossier_ = call.value.integer() ? dossierPlansUtilisateur() : dossierDesSocietes();
        return Answer::YesRedisplay;
    }

    ScreenAnswer confirm()
    {
        const QString extension = '.' + extensionOf(plan_ ? FileType::UserPlan : FileType::Company);
        const QString name = nomDuFichierSaisi(nom_);
        if (creation.raison.trimmed().isEmpty() || !isPlainFileName(name))
            return refuse(NomObligatoire);
        const QFileInfo folder(productPath(dossier_));
        if (!folder.isDir() || !folder.isWritable())
            return refuse(MessageStandard::DossierInterdit, folder.filePath());
        creation.path = resolvePath(name + extension, withFinalSlash(folder.absoluteFilePath()));
        if (QFile::exists(creation.path))
            return refuse(FichierExistant, fileNameOf(creation.path));
        if (const QString other = baseDuMemeNom(creation.path); !other.isEmpty())
            return refuse(FichierExistant, fileNameOf(other));
        return ScreenAnswer::Close;
    }

    bool plan_ = false;
    QString dossier_ = dossierDesSocietes();
    QString nom_;
};

class ContexteCreationModele : public ContexteEcran {
public:
    enum Commande { Suivant = 7, Parcourir = 203 };

    explicit ContexteCreationModele(CreationSociete& creation) : creation_(creation)
    {
        bind(groupeModele, 1, choix_);
        bind(groupeModele, 2, copieComplete_);
        bind(groupeModele, 3, montre_);
        onValidate(choix_, [this](FieldCall& call) {
            if (call.changed())
                choose(ModeleChoisi(call.value.integer()));
            return Answer::YesRedisplay;
        });
        enabledIf(copieComplete_, [this] { return comptable_; });
        onField(montre_, FieldEvents{.display = [this](FieldCall&) { return showButtons(); }});
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

private:
    ModeleChoisi choix() const { return ModeleChoisi(choix_); }

    void choose(ModeleChoisi choix)
    {
        copieComplete_ = comptable_ = choix != ModeleChoisi::Aucun;
        setPath(choix == ModeleChoisi::PlanStandard ? cheminPlanStandard() : QString());
    }

    void setPath(const QString& path)
    {
        chemin_ = path;
        montre_ = path == cheminPlanStandard() ? programText(u"SOCPST") : path;
    }

    Answer showButtons() const
    {
        const bool none = choix() == ModeleChoisi::Aucun;
        SUNT_ActiveBouton(none || !chemin_.isEmpty(), Suivant);
        SUNT_ActiveBouton(!none, Parcourir);
        return Answer::Yes;
    }

    void SOC_T_ChoisitModele()
    {
        const auto pick = [](FileType type, const QString& folder) {
            return DialOpen(true, maskOf(type), {}, folder, extensionOf(type)).fullName;
        };
        const QString path =
            choix() == ModeleChoisi::PlanStandard
                ? pick(FileType::StandardPlan, DOS_DecoupeChemin(cheminPlanStandard()).folder)
            : choix() == ModeleChoisi::PlanUtilisateur
                ? pick(FileType::UserPlan, dossierPlansUtilisateur())
                : pick(FileType::Company, dossierDesSocietes());
        if (!path.isEmpty())
            take(path);
    }

    // A plan or a company may have been made without the accounts and the entries of a payroll.
    void take(const QString& path)
    {
        ScopedBases modele;
        const bool usable = SOC_T_OuvreModele(modele, path);
        setPath(usable ? path : QString());
        const bool comptable = !usable || hasRecord(SPREMIERE(openFile<F_ENT>(&modele), 1));
        if (comptable != std::exchange(comptable_, comptable))
            copieComplete_ = comptable;
    }

    ScreenAnswer run(int request)
    {
        if (request == Parcourir) {
            SOC_T_ChoisitModele();
            return ScreenAnswer::Redisplay;
        }
        if (request != Suivant)
            return ScreenAnswer::Close;
        ScopedBases modele;
        if (choix() != ModeleChoisi::Aucun &&
            !(SOC_T_OuvreModele(modele, chemin_) && mayCopy(modele, chemin_)))
            return ScreenAnswer::Stay;
        creation_.modele = chemin_;
        creation_.copie = {choix(),
                           copieComplete_ ? GenreCopie::PaieEtComptabilite : GenreCopie::PaieSeule};
        return ScreenAnswer::Close;
    }

    CreationSociete& creation_;
    Byte choix_ = Byte(ModeleChoisi::PlanStandard);
    bool comptable_ = true; // the template has what the next box offers
    bool copieComplete_ = true;
    QString chemin_ = cheminPlanStandard();
    QString montre_ = programText(u"SOCPST");
};

bool isOpenCompany(const QString& path)
{
    if (QFileInfo(path) != QFileInfo(GSOC_CheminBase()))
        return false;
    refuse(ModeleOuvert);
    return true;
}

bool needsAccount(const CopieModele& copie)
{
    return copie.genre == GenreCopie::PaieEtComptabilite && !copie.sansSalarie;
}

} // namespace

std::optional<CreationSociete> askCreation()
{
    const auto contexte = std::make_shared<ContexteCreation>();
    while (OuvreEcran(GSOC_Entete(LettreEcran::Creation), contexte) == commandeValider) {
        if (SOC_T_EcranModele(contexte->creation))
            return contexte->creation;
    }
    return std::nullopt;
}

bool SOC_T_EcranModele(CreationSociete& creation)
{
    return OuvreEcran(EcranModele, std::make_shared<ContexteCreationModele>(creation)) ==
           ContexteCreationModele::Suivant;
}

std::optional<GenreCopie> askGenreCopie(bool sansSalarie)
{
    const auto genre = GenreCopie(
        SUNT_OuvreEcranSimple(sansSalarie ? EcranCopieSansSalarie : EcranCopieAvecSalaries));
    if (genre != GenreCopie::PaieEtComptabilite && genre != GenreCopie::PaieSeule)
        return std::nullopt;
    return genre;
}

bool SOC_T_SaisieCompte(CopieModele& copie)
{
    constexpr int confirmed = int(GenreCopie::PaieEtComptabilite);
    copie.intituleCompte = LibelleCodeC(labelCompteSalaries);

    const auto contexte = std::make_shared<ContexteEcran>();
    const File<F_CPX> comptes = contexte->files().add<F_CPX>();
    contexte->bind(groupeSociete, 3, copie.compte);
    contexte->bind(groupeSociete, 4, copie.intituleCompte);
    contexte->onValidate(copie.compte, [&](FieldCall& call) {
        PrepareCleCompte(comptes, call.value.text());
        copie.intituleCompte = found(SCHERCHER(comptes, 1)) ? comptes->CX_Intitule.text()
                                                            : LibelleCodeC(labelCompteSalaries);
        return Answer::YesRedisplay;
    });
    contexte->onRequest(1, [&](ScreenCall& call) {
        if (call.request != confirmed || !copie.compte.trimmed().isEmpty())
            return ScreenAnswer::Close;
        bip_erreur();
        return ScreenAnswer::FirstField;
    });
    return OuvreEcran(EcranCompteAuxiliaire, contexte) == confirmed;
}

void SOC_T_InitialiseDepuisSociete()
{
    // Nobody is on a model before the first employee.
    if (companyHasNoEmployee() ? companyHasOwnModel() : !companyHasNoModel()) {
        refuse(ModelesPresents);
        return;
    }
    if (MAIN_AfficheMessage(Boite::Confirmation, QuestionRemplir) != Reponse::Oui)
        return;
    const QString path =
        DialOpen(true, maskOf(FileType::Company), {}, dossierDesSocietes(), "RVB").fullName;
    ScopedBases modele;
    if (path.isEmpty() || isOpenCompany(path) || !SOC_T_OuvreModele(modele, path) ||
        !mayCopy(modele, path))
        return;

    const bool sansSalarie = companyHasNoEmployee();
    const std::optional<GenreCopie> genre = askGenreCopie(sansSalarie);
    if (!genre)
        return;
    CopieModele copie{ModeleChoisi::AutreSociete, *genre, sansSalarie};
    if ((!needsAccount(copie) || SOC_T_SaisieCompte(copie)) &&
        PRGROOT_MiseAJourStructure(modele, copie))
        MAIN_AfficheMessage(Boite::Information, Remplie);
}

bool refaitSociete()
{
    CreationSociete choice;
    if (!SOC_T_EcranModele(choice))
        return false;
    if (choice.copie.choix == ModeleChoisi::Aucun) {
        SocieteCourante->DonnePAI()->PP_EtatSociete = 0;
        return SocieteCourante->DonnePAI().Sauve();
    }
    choice.copie.sansSalarie = companyHasNoEmployee();
    ScopedBases modele;
    return !isOpenCompany(choice.modele) && SOC_T_OuvreModele(modele, choice.modele) &&
           (!needsAccount(choice.copie) || SOC_T_SaisieCompte(choice.copie)) &&
           PRGROOT_MiseAJourStructure(modele, choice.copie);
}

} // namespace ravo
