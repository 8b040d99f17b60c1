#include "features/address-books/address_books.h"

#include "core/database/own-format/own_files.h"
#include "core/payroll/letters/address_book.h"
#include "core/printing/file_dialogs.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text.h"
#include "core/session/commands.h"
#include "core/session/processings.h"
#include "toolkit/common/range_print.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int commande = 6200;
constexpr int droitCarnets = 62000;
constexpr int messageCarnetRefuse = 6230;
constexpr int questionSupprimer = 6231;
constexpr int questionCopier = 6232;
constexpr int indisponible = 3;
enum Ecran { Adresses = 6210, Carte = 6211, Edition = 6212, Carnets = 6213, Titre = 1110 };

// What a dialog of a few fields edits.
class EcranAdresse : public ContexteEcran {
public:
    explicit EcranAdresse(const FADR& adresse) : fiche(adresse) { bindRecord(fiche); }
    FADR fiche;
};

class EcranTitre : public ContexteEcran {
public:
    explicit EcranTitre(const QString& titre) : titre_(titre) { bind("titre", titre_); }
    QString titre() const { return titre_; }

private:
    ShortString<50> titre_;
};

std::optional<QString> askTitle(const QString& titre)
{
    const auto screen = std::make_shared<EcranTitre>(titre);
    return OuvreEcran(Titre, screen) == 1 ? std::optional(screen->titre()) : std::nullopt;
}

class ListeCarnets : public ContexteListe {
public:
    explicit ListeCarnets(CarnetAdresses& carnets) : carnets_(carnets)
    {
        CarnetAdresses::ouvreCatalogue(carnet);
        bindRecord(*carnet);
        FSS_L_InitContexteListe({.fichier = carnet, .mode = ModeListe::ChoixAvecSuppression});
        onListCommand(Commande::Creer, [this] {
            if (const std::optional<QString> titre = askTitle({}))
                tellFailure(carnets_.cree(*titre));
        });
        onListCommand(Commande::Modifier, [this] {
            const FCRN shown = *carnet;
            if (const std::optional<QString> titre = askTitle(shown.CR_Titre))
                tellFailure(carnets_.renomme(shown, *titre));
        });
        onListCommand(Commande::Supprimer, [this] {
            const FCRN shown = *carnet;
            if (MAIN_AfficheMessage(Boite::Question, questionSupprimer, shown.CR_Titre) ==
                    Reponse::Oui &&
                !carnets_.supprime(shown))
                MAIN_AfficheMessage(Boite::Information, messageCarnetRefuse);
        });
    }

    const File<FCRN> carnet;

private:
    static void tellFailure(bool done)
    {
        if (!done)
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    CarnetAdresses& carnets_;
};

struct EditionAdresses : EditionIntervalle {
    explicit EditionAdresses(const File<FADR>& adresses)
    {
        std::vector<Borne> names;
        for (const FADR& adresse : records(adresses, 1))
            names.push_back({adresse.AD_Nom, adresse.AD_Ville});
        declareRange(names, [](QString&, const QString&) { return false; });
        bindRecord(*adresses);
        InitEdition({.groupe = 92, .fichier = adresses});
        onLevel(0, lectureDuFichier(adresses, 1,
                                    [this, adresses] { return inRange(adresses->AD_Nom); }));
    }
};

class ListeAdresses : public ContexteListe {
public:
    explicit ListeAdresses(std::unique_ptr<CarnetAdresses> carnets)
        : carnets_(std::move(carnets)), adresse_(carnets_->adresses())
    {
        bindRecord(*adresse_);
        bind("adresse", ligne_);
        FSS_L_InitContexteListe({.fichier = adresse_});
        FSS_L_DeclareRecherche({}, adresse_->AD_Nom);
        showTitle();
        declareCommands();
    }

private:
    enum { Changer = 201, Copier, ImporterFichier, Toutes = '+' };

    void showTitle()
    {
        setSubtitle((carnets_->ouvert().CR_Nom.text() + ' ' + carnets_->ouvert().CR_Titre.text())
                        .trimmed());
    }

    void declareCommands()
    {
        for (int letter = 'A' - 1; letter <= 'Z'; ++letter) {
            const int own = letter < 'A' ? int(Toutes) : letter;
            FIN_STD_DeclareCommande(own, [this, own] {
                lettre_ = own;
                return ScreenAnswer::Redisplay;
            });
        }
        onListCommand(Commande::Creer, [this] { edit({}); });
        onListCommand(Commande::Modifier, [this] { edit(*adresse_); });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, adresse_, {.designation = adresse_->AD_Nom});
        });
        onListCommand(Commande::Imprimer, Needs::Row,
                      [this] { OuvreEcran(Edition, std::make_shared<EditionAdresses>(adresse_)); });
        FIN_STD_DeclareCommande(Changer, [this] {
            if (const std::optional<FCRN> chosen = chooseBook();
                chosen && !carnets_->ouvre(*chosen))
                SignaleTraitementIndisponible(indisponible);
            showTitle();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Copier, [this] {
            const std::optional<FCRN> chosen = chooseBook();
            if (!chosen || chosen->NoEnreg == carnets_->ouvert().NoEnreg)
                return ScreenAnswer::Redisplay;
            if (const auto copied = carnets_->adressesDe(*chosen))
                add(*copied);
            else
                SignaleTraitementIndisponible(indisponible);
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(ImporterFichier, [this] {
            import();
            return ScreenAnswer::Redisplay;
        });
    }

    RowAnswer accepteLigne() override
    {
        const QString nom = adresse_->AD_Nom.text().trimmed();
        return acceptIf(lettre_ == Toutes ||
                        (!nom.isEmpty() && foldCharacter(nom[0]).unicode() == lettre_));
    }

    void chargeLigne() override
    {
        ligne_ = QStringList{adresse_->AD_Rue1, adresse_->AD_Rue2, adresse_->AD_CodePostal,
                             adresse_->AD_Ville}
                     .join(' ')
                     .simplified();
    }

    void edit(const FADR& adresse)
    {
        const bool creation = adresse.NoEnreg == RecordPosition();
        const auto card = std::make_shared<EcranAdresse>(adresse);
        if (OuvreEcran(Carte, card) != 1 || card->fiche.AD_Nom.isBlank())
            return;
        *adresse_ = card->fiche;
        const bool done =
            creation ? VARINST_CreeAvecExtension(adresse_) : written(SMODIFIER(adresse_));
        if (!done)
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        FSS_L_GardePosition();
    }

    std::optional<FCRN> chooseBook()
    {
        const auto liste = std::make_shared<ListeCarnets>(*carnets_);
        return OuvreEcran(Carnets, liste) == Commande::Choisir ? std::optional(*liste->carnet)
                                                               : std::nullopt;
    }

    void add(const std::vector<FADR>& nouvelles)
    {
        if (nouvelles.empty() ||
            MAIN_AfficheMessage(Boite::Question, questionCopier,
                                QString::number(nouvelles.size())) != Reponse::Oui)
            return;
        if (!carnets_->ajoute(nouvelles))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    // Fields of fixed widths, as the print writes them in a file, or parted by tabs.
    void import()
    {
        QString path = "*.txt";
        if (!DemandeNomFichier(ModeFichier::Ouvrir, path))
            return;
        FADR read;
        const ValueRef values[] = {read.AD_Nom,  read.AD_Nom2,       read.AD_Rue1,
                                   read.AD_Rue2, read.AD_CodePostal, read.AD_Ville};
        constexpr int widths[] = {30, 15, 30, 30, 8, 30};
        FormatImport format;
        for (int field = 0; field < int(std::size(widths)); ++field) {
            DescripteurChamp champ;
            champ.TypeChamp = FieldKind::Text;
            champ.LG = widths[field];
            champ.CodeFile = 245;
            champ.CodeChamp = field + 1;
            format.champ(champ);
        }
        std::vector<FADR> found;
        const ResultatImportation result = IMPORTE_LanceImportation(
            {.format = "ADRESSES",
             .formatLivre = format.finDeFiche(),
             .fichier = path,
             .tabulations = true,
             .parLignes = true,
             .champs = [&](const DescripteurChamp& champ) { return values[champ.CodeChamp - 1]; },
             .finDeFiche =
                 [&](bool refusee) {
                     if (!refusee && !read.AD_Nom.isBlank())
                         found.push_back(read);
                     read = {};
                     return SuiteImport::Continuer;
                 },
             .rapport = true});
        if (result == ResultatImportation::Faite)
            add(found);
    }

    const std::unique_ptr<CarnetAdresses> carnets_;
    const File<FADR> adresse_;
    int lettre_ = Toutes;
    QString ligne_;
};

} // namespace

void CARNETA_OuvreCarnets()
{
    auto carnets = std::make_unique<CarnetAdresses>();
    if (!carnets->ouvreUnLibre())
        return SignaleTraitementIndisponible(indisponible);
    OuvreEcran(Adresses, std::make_shared<ListeAdresses>(std::move(carnets)), {.workspace = true});
}

void registerAddressBooks()
{
    registerCommand({.numero = commande,
                     .run = [] { MAIN_ExecuteEcranMDI(CARNETA_OuvreCarnets); },
                     .droit = droitCarnets});
    declareScreenSample(Adresses, CARNETA_OuvreCarnets);
    declareScreenSample(Carte, [] { OuvreEcran(Carte, std::make_shared<EcranAdresse>(FADR())); });
    declareScreenSample(Titre, [] { askTitle("Fournisseurs"); });
    declareScreenSample(Carnets, [] {
        CarnetAdresses carnets;
        OuvreEcran(Carnets, std::make_shared<ListeCarnets>(carnets));
    });
    declareScreenSample(Edition, [] {
        CarnetAdresses carnets;
        if (carnets.ouvreUnLibre())
            OuvreEcran(Edition, std::make_shared<EditionAdresses>(carnets.adresses()));
    });
}

} // namespace ravo
