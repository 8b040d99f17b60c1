#include "features/generator/catalogue.h"

#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company.h"
#include "core/payroll/payslips/payslip_forms.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/processings.h"
#include "features/generator/list_designer.h"
#include "features/generator/list_mask.h"
#include "features/generator/samples.h"
#include "features/generator/template_files.h"
#include "features/generator/template_report.h"
#include "toolkit/common/text_choice.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"

namespace ravo {

namespace {

using namespace GenreDocumentGA;

enum Traitement {
    Catalogue = 192,
    EditionsGenerales = 183,
    EditionsGA = 184,
    Execution = 193,
    Bulletins = 262,
    Etats = 423,
    Imports = 501,
    AutresDocuments = 518,
    SoldesDeConges = 565,
};
constexpr int ListeDocuments = 7605;
constexpr int parNom = 2;
constexpr int messageSuppression = 7604;
constexpr int messageDuplication = 7603;
constexpr int messageSansEditeur = 7616;
constexpr int messageProtege = 7621;
constexpr int messageUtilise = 7626;
constexpr int messageOuvertAilleurs = 7627;

const std::vector<int> principaux{Liste, Lettre, Formulaire};

QString labelOf(int genre)
{
    return programText(QString("GAG%1").arg(genre));
}

// What its fields are about, as the tree of fields names it.
QString titleOfSource(int source)
{
    for (const F_CRT* group : contenuDuGroupe(SourceGA::Racine)) {
        if (group->CR_Code == source)
            return group->CR_Titre;
    }
    return {};
}

std::optional<int> chooseKind(const std::vector<int>& genres)
{
    QStringList labels;
    for (const int genre : genres)
        labels << labelOf(genre);
    const std::optional<int> chosen = chooseTexte(labels);
    return chosen ? std::optional(genres[*chosen]) : std::nullopt;
}

struct ListeDocumentsGA : ContexteListe {
    static constexpr int Lancer = 200;

    const File<FETATS> etat = openCatalogueGA();

    // It opens on that record, or on the first.
    ListeDocumentsGA(ModeListe mode, std::vector<int> kinds, RecordNumber depart = 0)
        : genres_(std::move(kinds))
    {
        if (depart != 0 && !found(readRecord(etat, depart)))
            SVIDER(etat);
        bindRecord(*etat);
        bind("genre", genre_);
        bind("source", source_);
        FSS_L_InitContexteListe({.fichier = etat, .mode = mode});
        FSS_L_DeclareRecherche(etat->ET_Nom, etat->ET_Titre);
        onListCommand(Commande::Creer, [this] { create(); });
        onListCommand(Commande::Modifier,
                      [this](const OptionsFiche& options) { edit(options.consultation); });
        onListCommand(Commande::Dupliquer, [this] { duplicate(); });
        onListCommand(Commande::Supprimer, [this] { remove(); });
        onListCommand(Commande::Imprimer, [this] { printSpecimen(); });
        onListCommand(Lancer, [this] { printDocumentGA(*etat); });
    }

    void init() override
    {
        ContexteListe::init();
        if (genres_.size() == 1)
            ecran().setTitle(programText(QString("GAT%1").arg(genres_.front())));
        const auto isPrinted = [](int genre) {
            return genre == Liste || documentGA(genre)->edition != 0;
        };
        MENU_RetireCommande(std::ranges::none_of(genres_, isPrinted), Lancer);
    }

private:
    RowAnswer acceptLigne() override
    {
        return acceptIf(std::ranges::count(genres_, int(etat->ET_Genre)) != 0);
    }

    void loadLigne() override
    {
        genre_ = labelOf(etat->ET_Genre);
        source_ = titleOfSource(etat->ET_Source);
    }

    // Nobody else may write it meanwhile.
    void withLock(const std::function<void()>& action)
    {
        const RecordLock lock(etat);
        if (lock)
            return action();
        MAIN_AfficheMessage(Boite::Information, messageOuvertAilleurs, etat->ET_Titre);
    }

    void printSpecimen()
    {
        withLock([this] {
            static const std::set<int> dessines{Lettre, Formulaire, EtatDesMenus, Bulletin};
            if (dessines.contains(etat->ET_Genre))
                return printSpecimenGA(*etat);
            const std::optional<ListeGA> liste = GAEDITE_ChargeListe(etat->ET_Nom);
            if (!liste || !GA_ImprimeSpecimen(*liste, etat->ET_Titre))
                MAIN_AfficheMessage(Boite::Information, messageSansEditeur,
                                    labelOf(etat->ET_Genre));
        });
    }

    void create()
    {
        std::vector<int> edited = genres_;
        std::erase_if(edited, [](int genre) { return !documentGA(genre)->edite; });
        const std::optional<int> genre = chooseKind(edited);
        if (!genre)
            return;
        const RecordNumber place = etat.recordNumber();
        prepareNouveauDocument(etat, *genre);
        if (documentGA(*genre)->edite(etat, false))
            FSS_L_GardePosition();
        else if (place != 0)
            readRecord(etat, place);
    }

    void edit(bool consultation)
    {
        const DocumentGA* document = documentGA(etat->ET_Genre);
        if (!document || !document->edite) {
            MAIN_AfficheMessage(Boite::Information, messageSansEditeur, labelOf(etat->ET_Genre));
            return;
        }
        withLock([&] {
            const RecordNumber place = etat.recordNumber();
            if (!document->edite(etat, consultation))
                readRecord(etat, place);
        });
        FSS_L_GardePosition();
    }

    void duplicate()
    {
        const FETATS source = *etat;
        const QString nom = GA_NouveauNom(source.ET_Genre);
        const bool copied = !nom.isEmpty() && copyFichiersGA(source.ET_Nom, nom);
        etat->ET_Nom = nom;
        etat->ET_Protege = 0;
        etat->ET_Titre = titreDeCopie(source.ET_Titre);
        if (!copied || !VARINST_CreeAvecExtension(etat)) {
            detruitFichiersGA(nom);
            MAIN_AfficheMessage(Boite::Information, messageDuplication, source.ET_Titre);
            readRecord(etat, source.NoEnreg);
        }
        FSS_L_GardePosition();
    }

    void remove()
    {
        const FETATS supprime = *etat;
        if (supprime.ET_Protege) {
            MAIN_AfficheMessage(Boite::Information, messageProtege, supprime.ET_Titre);
            return;
        }
        const QString nom = supprime.ET_Nom.text().trimmed();
        QStringList users = utilisateursDesDocuments()[nom];
        if (SocieteCourante)
            users += utilisateursDuFormulaire(nom);
        if (!users.isEmpty()) {
            MAIN_AfficheMessage(Boite::Information, messageUtilise, users.join(", "));
            return;
        }
        withLock([&] {
            if (MAIN_AfficheMessage(Boite::Confirmation, messageSuppression, supprime.ET_Titre) !=
                Reponse::Oui)
                return;
            if (written(SDETRUIRE(etat)))
                detruitFichiersGA(supprime.ET_Nom);
            else
                MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        });
    }

    const std::vector<int> genres_;
    QString genre_;
    QString source_;
};

// The forms "ETA00001" to "ETA00020" each have a command, which shows once the form exists.
void registerForms()
{
    constexpr int first = 413, second = 460, perRange = 10;
    for (int rank = 1; rank <= 2 * perRange; ++rank) {
        const auto form = [nom = "ETA" + zeroPadded(rank, 5)]() -> std::optional<FETATS> {
            const File<FETATS> catalogue = openCatalogueGA();
            SVIDER(catalogue);
            catalogue->ET_Nom = nom;
            return catalogue && found(SCHERCHER(catalogue, parNom)) ? std::optional(*catalogue)
                                                                    : std::nullopt;
        };
        registerCommand(
            {.numero = rank <= perRange ? first + rank - 1 : second + rank - perRange - 1,
             .prealables = {Prealable::Societe, Prealable::EspaceDisque},
             .run =
                 [form] {
                     if (const std::optional<FETATS> etat = form())
                         printDocumentGA(*etat);
                     else
                         bip_erreur();
                 },
             .libelle =
                 [form] {
                     const std::optional<FETATS> etat = form();
                     return etat ? etat->ET_Titre.text() : QString();
                 }});
    }
}

} // namespace

void manageCatalogueGA(int commande, const std::vector<int>& genres)
{
    EXECUTE2_OuvreListe<ListeDocumentsGA>(commande, ListeDocuments, ModeListe::Gestion, genres);
}

std::optional<FETATS> chooseDocumentGA(int commande, const std::vector<int>& genres)
{
    // Each command comes back to its last choice.
    static std::map<std::pair<int, std::vector<int>>, RecordNumber> derniers;
    RecordNumber& dernier = derniers[{commande, genres}];
    const auto liste =
        chooseInList<ListeDocumentsGA>(commande, ListeDocuments, ModeListe::Choix, genres, dernier);
    if (!liste)
        return std::nullopt;
    dernier = liste->etat.recordNumber();
    return *liste->etat;
}

Answer chooseDocumentNearby(FieldCall& call)
{
    if (!call.validating())
        return Answer::Yes;
    const QString nom = call.value.text().trimmed();
    if (!call.zoom() && (!call.changed() || nom.isEmpty() || etatNomme(nom)))
        return Answer::Yes;
    const auto choisi = chooseDocumentGA(Catalogue, {Lettre, Formulaire});
    if (!choisi)
        return call.zoom() ? Answer::Yes : Answer::No;
    call.value.setText(choisi->ET_Nom.text());
    return Answer::YesRedisplay;
}

void printDocumentGA(const FETATS& etat)
{
    const int edition = editionDuDocument(etat);
    if (edition == 0 || !descriptionEdition(edition)) {
        MAIN_AfficheMessage(Boite::Information, messageSansEditeur, labelOf(etat.ET_Genre));
        return;
    }
    LanceEditionParNumero(edition, int(etat.NoEnreg), Execution);
}

void registerCatalogue()
{
    for (const int genre : {Liste, Ecran, Fusion})
        saveDocumentGA(genre, GA_LanceListe);
    const auto add = [](MainCommand command, const std::vector<int>& genres) {
        command.prealables = {Prealable::EspaceDisque};
        command.run = [numero = command.numero, genres] { manageCatalogueGA(numero, genres); };
        registerCommand(std::move(command));
    };
    add({.numero = Catalogue,
         .besoin = Besoin::Rien,
         .portee = Portee::ToutesLesSocietes,
         .droit = 100 * Catalogue},
        principaux);
    add({.numero = Bulletins, .besoin = Besoin::Rien}, {Bulletin});
    add({.numero = Etats, .etat = [] { return retireeSauf(!ParametrePresent(u"/GAACCES")); }},
        {EtatDesMenus});
    add({.numero = Imports}, {Import});
    // It asks before it opens a screen that checks the right.
    registerCommand({.numero = AutresDocuments,
                     .run =
                         [] {
                             const auto genre = chooseKind({Ecran, Fusion, Masque, Fenetre});
                             if (genre)
                                 manageCatalogueGA(AutresDocuments, {*genre});
                         },
                     .droit = 100 * AutresDocuments});
    const auto execute = [] {
        if (const auto etat = chooseDocumentGA(Execution, principaux))
            printDocumentGA(*etat);
    };
    registerCommand({.numero = Execution,
                     .prealables = {Prealable::Societe, Prealable::EspaceDisque},
                     .run = execute,
                     .droit = 100 * Execution});
    registerCommand({.numero = SoldesDeConges,
                     .prealables = {Prealable::Societe, Prealable::EspaceDisque},
                     .run =
                         [] {
                             if (const auto etat = soldesDeConges())
                                 printDocumentGA(*etat);
                             else
                                 bip_erreur();
                         },
                     .droit = 100 * Execution});
    // No menu shows these two.
    for (const int commande : {EditionsGenerales, EditionsGA})
        registerCommand({.numero = commande,
                         .prealables = {Prealable::Societe, Prealable::EspaceDisque},
                         .travaux = {Travail::Ventilation},
                         .run = execute});
    registerForms();
    declareScreenSample(ListeDocuments, [] { manageCatalogueGA(Catalogue, principaux); });
    declareChoixDeTexte();
}

} // namespace ravo
