#include "reports/generator/catalogue.h"

#include "database/own-format/own_files.h"
#include "platform/paths.h"
#include "reports/framework/report_screen.h"
#include "reports/generator/list_report.h"
#include "runtime/files.h"
#include "runtime/interaction.h"
#include "runtime/program.h"
#include "runtime/standard_messages.h"
#include "runtime/text.h"
#include "session/commands.h"
#include "ui/screens/lists/list_context.h"
#include "ui/screens/screen_audit.h"

namespace ravo {

namespace {

enum Traitement { Catalogue = 192, Execution = 193 };
enum Ecran { ListeDocuments = 7605, OptionsListe = 7607 };
constexpr int rightsPerCommand = 100;
constexpr int parNom = 2;
constexpr int dernierNumero = 99999;
constexpr int messageSuppression = 7604;
constexpr int messageDuplication = 7603;
constexpr std::array extensions{".TGA", ".HED", ".FOR", ".TXT"};

QString fileOf(const QString& nom, const char* extension)
{
    return "GA/" + nom + extension;
}

void deleteFiles(const QString& nom)
{
    for (const char* extension : extensions) {
        if (QFile::exists(productPath(fileOf(nom, extension))))
            DeleteF(fileOf(nom, extension));
    }
}

struct ListeDocumentsGA : ContexteListe {
    const File<FETATS> etat = ouvreCatalogueGA();

    explicit ListeDocumentsGA(ModeListe mode)
    {
        bindRecord(*etat);
        FSS_L_InitContexteListe({.fichier = etat, .mode = mode});
        FSS_L_DeclareRecherche(etat->ET_Nom, etat->ET_Titre);
        onListCommand(Commande::Creer, [this] {
            SVIDER(etat);
            edite();
        });
        onListCommand(Commande::Modifier, [this] { edite(); });
        onListCommand(Commande::Dupliquer, [this] { duplique(); });
        onListCommand(Commande::Supprimer, [this] { supprime(); });
        onListCommand(Commande::Imprimer, [this] {
            LanceEditionParNumero(GenreEdition::ListeGA, int(etat.recordNumber()), Execution);
        });
    }

private:
    RowAnswer accepteLigne() override
    {
        return acceptIf(etat->ET_Genre == int(GenreDocumentGA::Liste));
    }

    void edite()
    {
        const RecordNumber place = etat.recordNumber();
        if (!GA_LanceListe(etat) && place != 0)
            readRecord(etat, place);
        FSS_L_GardePosition();
    }

    void duplique()
    {
        const FETATS source = *etat;
        const QString nom = GA_NouveauNom(GenreDocumentGA(int(source.ET_Genre)));
        bool copied = !nom.isEmpty();
        for (const char* extension : extensions) {
            const QString from = fileOf(source.ET_Nom, extension);
            if (copied && QFile::exists(productPath(from)))
                copied = VARINST_CopieFichier(from, fileOf(nom, extension));
        }
        *etat = source;
        etat->ET_Nom = nom;
        etat->ET_Protege = 0;
        if (source.ET_Titre.size() < decltype(source.ET_Titre)::capacity)
            etat->ET_Titre = source.ET_Titre.text() + u'*';
        if (!copied || !VARINST_CreeAvecExtension(etat)) {
            deleteFiles(nom);
            MAIN_AfficheMessage(Boite::Information, messageDuplication, source.ET_Titre);
            readRecord(etat, source.NoEnreg);
        }
        FSS_L_GardePosition();
    }

    void supprime()
    {
        const FETATS supprime = *etat;
        if (supprime.ET_Protege)
            return bip_erreur();
        if (MAIN_AfficheMessage(Boite::Confirmation, messageSuppression, supprime.ET_Titre) !=
            Reponse::Oui)
            return;
        if (written(SDETRUIRE(etat)))
            deleteFiles(supprime.ET_Nom);
        else
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }
};

} // namespace

File<FETATS> ouvreCatalogueGA()
{
    const File<FETATS> catalogue;
    SOUVRIRREPARER(catalogue, PrefixeProgramme() + ".FGA");
    return catalogue;
}

std::optional<FETATS> etatDuCatalogue(int numero)
{
    const File<FETATS> catalogue = ouvreCatalogueGA();
    return catalogue && found(readRecord(catalogue, numero)) ? std::optional<FETATS>(*catalogue)
                                                             : std::nullopt;
}

QString GA_NouveauNom(GenreDocumentGA genre)
{
    const QString prefix = genre == GenreDocumentGA::Texte        ? "DOW"
                           : genre == GenreDocumentGA::Formulaire ? "FOR"
                                                                  : "LST";
    const File<FETATS> apart = ouvreCatalogueGA();
    for (int numero = 1; apart && numero <= dernierNumero; ++numero) {
        const QString nom = prefix + zeroPadded(numero, 5);
        SVIDER(apart);
        apart->ET_Nom = nom;
        if (!found(SCHERCHER(apart, parNom)))
            return nom;
    }
    return {};
}

void gereCatalogueGA()
{
    EXECUTE2_OuvreListe<ListeDocumentsGA>(Catalogue, ListeDocuments, ModeListe::Gestion);
}

void lanceListeGA()
{
    const auto liste =
        choisitDansListe<ListeDocumentsGA>(Catalogue, ListeDocuments, ModeListe::Choix);
    if (liste)
        LanceEditionParNumero(GenreEdition::ListeGA, int(liste->etat.recordNumber()), Execution);
}

void registerCatalogue()
{
    enregistreEdition({.genre = GenreEdition::ListeGA,
                       .ecran = OptionsListe,
                       .fonction = Execution * rightsPerCommand,
                       .masque = {},
                       .fabrique = fabriqueDe<TObjetEditionGASimple>});
    registerCommand({.numero = Catalogue, .run = gereCatalogueGA});
    registerCommand({.numero = Execution, .prealables = {Prealable::Societe}, .run = lanceListeGA});
    declareScreenSample(ListeDocuments, gereCatalogueGA);
    declareScreenSample(OptionsListe,
                        [] { LanceEditionParNumero(GenreEdition::ListeGA, 1, Execution); });
}

} // namespace ravo
