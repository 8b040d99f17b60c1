#include "features/address-books/address_books.h"

#include "core/database/own-format/own_files.h"
#include "core/payroll/letters/address_book.h"
#include "core/printing/file_dialogs.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/session/commands.h"
#include "core/session/processings.h"
#include "toolkit/common/range_print.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QFile>

namespace ravo {
namespace {

constexpr int commande = 6200;
constexpr int droitCarnets = 62000;
constexpr int messageCarnetRefuse = 6230;
constexpr int questionSupprimer = 6231;
constexpr int questionCopier = 6232;
constexpr int messageSansNom = 6233;
constexpr int indisponible = 3;
constexpr int horsBornes = 53;
enum Ecran {
    Adresses = 6210,
    Carte = 6211,
    Edition = 6212,
    Carnets = 6213,
    Importation = 6214,
    Noms = 6215,
    Titre = 1110
};

// One address, and from there its neighbours in the list. What was typed is kept or given up before
// another one shows.
class EcranAdresse : public ContexteEcran {
public:
    // Writes the record, and gives a new one its place.
    std::function<bool(FADR& adresse)> enregistre;
    std::function<std::optional<FADR>(const FADR& adresse, bool suivante)> voisine;

    explicit EcranAdresse(const FADR& adresse) : fiche_(adresse), connue_(adresse)
    {
        bindRecord(fiche_);
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

    void init() override
    {
        for (const int bouton : {Precedente, Suivante})
            SUNT_ActiveBouton(connue_.NoEnreg != RecordPosition(), bouton);
    }

private:
    enum { Valider = 1, Precedente = 204, Suivante = 205 };

    bool save()
    {
        if (fiche_.AD_Nom.isBlank()) {
            MAIN_AfficheMessage(Boite::Information, messageSansNom);
            return false;
        }
        if (!enregistre(fiche_))
            return false;
        connue_ = fiche_;
        return true;
    }

    ScreenAnswer run(int request)
    {
        if (fiche_ != connue_) {
            const int answer =
                request == Valider ? Reponse::Enregistrer : MAIN_AfficheBoite(Boite::Enregistrer);
            if (answer == Reponse::Annuler || (answer == Reponse::Enregistrer && !save()))
                return ScreenAnswer::Stay;
        }
        if (request != Precedente && request != Suivante)
            return ScreenAnswer::Close;
        const std::optional<FADR> next = voisine(connue_, request == Suivante);
        if (!next)
            bip_erreur();
        fiche_ = connue_ = next.value_or(connue_);
        return ScreenAnswer::Redisplay;
    }

    FADR fiche_;
    FADR connue_; // as it is stored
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
        CarnetAdresses::openCatalogue(carnet);
        bindRecord(*carnet);
        FSS_L_InitContexteListe({.fichier = carnet, .mode = ModeListe::ChoixAvecSuppression});
        onListCommand(Commande::Creer, [this] {
            if (const std::optional<QString> titre = askTitle({}))
                tellFailure(carnets_.create(*titre));
        });
        onListCommand(Commande::Modifier, [this] {
            const FCRN shown = *carnet;
            if (const std::optional<QString> titre = askTitle(shown.CR_Titre))
                tellFailure(carnets_.renomme(shown, *titre));
        });
        onListCommand(Commande::Supprimer, [this] {
            const FCRN shown = *carnet;
            const QString nom =
                shown.CR_Titre.isBlank() ? shown.CR_Nom.text() : shown.CR_Titre.text();
            if (MAIN_AfficheMessage(Boite::Question, questionSupprimer, nom) == Reponse::Oui &&
                !carnets_.remove(shown))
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

using ListeDeNoms = std::vector<PlageDeCodes::Code>;

ListeDeNoms nomsDe(const File<FADR>& adresses)
{
    ListeDeNoms noms;
    for (const FADR& adresse : records(adresses, 1))
        noms.push_back({adresse.AD_Nom, adresse.AD_Ville});
    return noms;
}

class ListeNoms : public ContexteEcran {
public:
    explicit ListeNoms(ListeDeNoms noms) : noms_(std::move(noms))
    {
        bind("nom", choisi_.code);
        bind("ville", choisi_.libelle);
    }

    void init() override
    {
        MemoryRows::declare(*this, 1, noms_,
                            [this](const PlageDeCodes::Code& nom) { choisi_ = nom; });
    }

    QString nom() const { return choisi_.code; }

private:
    const ListeDeNoms noms_;
    PlageDeCodes::Code choisi_;
};

bool chooseNom(QString& nom, const ListeDeNoms& noms)
{
    const auto liste = std::make_shared<ListeNoms>(noms);
    if (OuvreEcran(Noms, liste) != 1 || liste->nom().isEmpty())
        return false;
    nom = liste->nom();
    return true;
}

// Which lines of a file to take. A bound that is left empty keeps everything.
class EcranImportation : public ContexteEcran {
public:
    explicit EcranImportation(ListeDeNoms noms) : noms_(std::move(noms))
    {
        bind("nomDe", de_);
        bind("nomA", a_);
        bind("modele", modele_);
        for (const bool premiere : {true, false}) {
            onValidate(premiere ? de_ : a_, [this, premiere](FieldCall& call) {
                QString nom = call.value.text();
                if (call.zoom() && !chooseNom(nom, noms_))
                    return Answer::No;
                call.value.setText(nom);
                QString& autre = premiere ? a_ : de_;
                if (!nom.isEmpty() && !autre.isEmpty() &&
                    (premiere ? codeBefore(autre, nom) : codeBefore(nom, autre)))
                    autre = nom;
                return Answer::YesRedisplay;
            });
        }
    }

    bool contient(const QString& nom) const
    {
        return (de_.isEmpty() || !codeBefore(nom, de_)) && (a_.isEmpty() || !codeBefore(a_, nom));
    }

    bool commenceParLeCode() const { return modele_ != 0; }

private:
    const ListeDeNoms noms_;
    QString de_;
    QString a_;
    Byte modele_ = 0;
};

class EditionAdresses : public EditionIntervalle {
public:
    explicit EditionAdresses(const File<FADR>& adresses) : adresses_(adresses)
    {
        const ListeDeNoms names = nomsDe(adresses);
        declareRange(names,
                     [names](QString& nom, const QString&) { return chooseNom(nom, names); });
        bindRecord(*adresses);
        bind("modele", modele_);
        bindGroup(groupeEtiquettes,
                  [this](int colonne) { return ValueRef(rang_.at(colonne - 1)); });
    }

private:
    enum Modele { Liste, Etiquettes };
    static constexpr int groupeEtiquettes = 202;
    using Rang = std::array<QString, 3>; // the labels side by side

    bool composeRangs() override
    {
        setMasque(92, modele_);
        if (modele_ == Liste) {
            onLevel(0,
                    lectureDuFichier(adresses_, 1, [this] { return inRange(adresses_->AD_Nom); }));
            return true;
        }
        rangs_.clear();
        std::size_t place = 0;
        for (const FADR& adresse : records(adresses_, 1)) {
            if (!inRange(adresse.AD_Nom))
                continue;
            if (place % std::tuple_size_v<Rang> == 0)
                rangs_.emplace_back();
            QStringList lines{adresse.AD_Nom + ' ' + adresse.AD_Nom2, adresse.AD_Rue1,
                              adresse.AD_Rue2, adresse.AD_CodePostal + ' ' + adresse.AD_Ville};
            lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
            rangs_.back()[place++ % std::tuple_size_v<Rang>] = lines.join('\n');
        }
        onLevel(0, lectureDuTableau(rangs_, [this](const Rang& rang) { rang_ = rang; }));
        return !rangs_.empty() || nothingToPrint();
    }

    const File<FADR> adresses_;
    Byte modele_ = Liste;
    std::vector<Rang> rangs_;
    Rang rang_;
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

    void showTitle() { setSubtitle(carnets_->ouvert().CR_Titre.text().trimmed()); }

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
            if (const std::optional<FCRN> chosen = chooseBook(); chosen && !carnets_->open(*chosen))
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

    RowAnswer acceptLigne() override
    {
        const QString nom = adresse_->AD_Nom.text().trimmed();
        return acceptIf(lettre_ == Toutes ||
                        (!nom.isEmpty() && foldCharacter(nom[0]).unicode() == lettre_));
    }

    void loadLigne() override
    {
        ligne_ = QStringList{adresse_->AD_Rue1, adresse_->AD_Rue2, adresse_->AD_CodePostal,
                             adresse_->AD_Ville}
                     .join(' ')
                     .simplified();
    }

    void edit(const FADR& adresse)
    {
        const auto card = std::make_shared<EcranAdresse>(adresse);
        card->enregistre = [this](FADR& fiche) {
            *adresse_ = fiche;
            const bool done = fiche.NoEnreg == RecordPosition()
                                  ? VARINST_CreeAvecExtension(adresse_)
                                  : written(SMODIFIER(adresse_));
            if (!done)
                MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
            fiche = *adresse_;
            return done;
        };
        card->voisine = [this](const FADR& shown, bool suivante) -> std::optional<FADR> {
            const bool known = found(readRecord(adresse_, shown.NoEnreg));
            if (known && hasRecord(suivante ? SAVANCER(adresse_, 1) : SRECULER(adresse_, 1)) &&
                acceptLigne() == RowAnswer::Accept)
                return *adresse_;
            return std::nullopt;
        };
        OuvreEcran(Carte, card);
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
        if (!carnets_->add(nouvelles))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    // Fields of fixed widths, as the print writes them in a file, or parted by tabs.
    void import()
    {
        QString path = "*.txt";
        const auto bornes = std::make_shared<EcranImportation>(nomsDe(adresse_));
        if (OuvreEcran(Importation, bornes) != 1 || !DemandeNomFichier(ModeFichier::Ouvrir, path))
            return;
        FADR read;
        const ValueRef values[] = {read.AD_Code, read.AD_Nom,        read.AD_Nom2, read.AD_Rue1,
                                   read.AD_Rue2, read.AD_CodePostal, read.AD_Ville};
        constexpr int widths[] = {13, 30, 15, 30, 30, 8, 30};
        QFile file(path);
        const bool parted = file.open(QIODevice::ReadOnly) && file.readAll().contains('\t');
        const int first = bornes->commenceParLeCode() ? 0 : 1;
        FormatImport format;
        for (int field = first; field < int(std::size(widths)); ++field) {
            if (parted && field != first)
                format.texte(1); // the tab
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
             .tabulations = parted,
             .parLignes = true,
             .champs = [&](const DescripteurChamp& champ) { return values[champ.CodeChamp - 1]; },
             .finDeFiche =
                 [&](bool refusee) {
                     if (!refusee && !read.AD_Nom.isBlank()) {
                         if (bornes->contient(read.AD_Nom))
                             found.push_back(read);
                         else
                             IMPORTE_FixeErreur(horsBornes);
                     }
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
    if (!carnets->openFree())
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
    declareScreenSample(Importation, [] {
        OuvreEcran(Importation, std::make_shared<EcranImportation>(ListeDeNoms()));
    });
    declareScreenSample(Noms, [] {
        QString nom;
        chooseNom(nom, {{"CABINET GIRARD", "LYON"}, {"ELAN FORMATION", "PARIS"}});
    });
    declareScreenSample(Edition, [] {
        CarnetAdresses carnets;
        if (carnets.openFree())
            OuvreEcran(Edition, std::make_shared<EditionAdresses>(carnets.adresses()));
    });
}

} // namespace ravo
