#include "features/generator/list_designer.h"

#include "core/database/own-format/own_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/generator/catalogue.h"
#include "features/generator/column_layout.h"
#include "features/generator/field_chooser.h"
#include "features/generator/field_options.h"
#include "features/generator/list_bounds.h"
#include "features/generator/list_mask.h"
#include "features/generator/samples.h"
#include "features/parameters/constants/expression_keypad.h"
#include "toolkit/common/text_choice.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

using namespace GenreDocumentGA;

enum Ecran { Concepteur = 7606, Colonne = 7608 };
constexpr int Catalogue = 192;
constexpr int messageSansTitre = 7611;
constexpr int messageCalcul = 7612;
constexpr int messageSansColonne = 7613;
constexpr int messageSansSujet = 7601;
constexpr int messageEcriture = 7603;
constexpr int messageColonneCitee = 7614;
constexpr int messageTropLarge = 7617;
constexpr int messageSansNom = 7618;
constexpr int messageIllisible = 7615;
constexpr int messageAutreLigne = 7619;
constexpr int messagePlusLargeQueLaFeuille = 7622;

bool refuse(int message, const QString& detail = {})
{
    MAIN_AfficheMessage(Boite::Information, message, detail);
    return false;
}

// --- One column

class SaisieColonne : public ContexteStandard {
public:
    enum Famille {
        Calcul = 1,
        Champ = 2,
        Totalisable = 3,
        Fusion = 4,
        Montant = 5,
        EnColonne = 6,
        Texte = 7
    };
    enum { PremiereTouche = 205, DerniereTouche = 228 };

    SaisieColonne(const ColonneGA& initiale, const ListeGA& liste)
        : colonne(initiale), milliers_(colonne.ecriture != EcritureGA::SansMilliers),
          capitales_(colonne.ecriture == EcritureGA::Capitales), liste_(liste),
          calcul_(colonne.calcul)
    {
        if (colonne.champ) {
            options_.emplace(*this, *colonne.champ, colonne.options, liste.ligne);
            texteChamp_ = colonne.champ->CR_Titre;
        } else {
            declareClavier();
        }
        bind("titreColonne", colonne.titre);
        bind("largeur", colonne.largeur);
        bind("decimales", colonne.decimales);
        bind("total", colonne.total);
        bind("filet", colonne.filet);
        bind("cadrage", colonne.cadrage);
        bind("milliers", milliers_);
        bind("capitales", capitales_);
        bind("nomDeFusion", colonne.nomFusion);
        bind("calcul", calcul_);
        bind("champ", texteChamp_);
        onValidate(colonne.largeur, [this](FieldCall& call) {
            return yesIf(call.value.integer() >= 1 &&
                         call.value.integer() <= ColonneGA::largeurMaximale);
        });
        onValidate(colonne.decimales, [](FieldCall& call) {
            return yesIf(call.value.integer() <= ColonneGA::decimalesMaximum);
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            return isSound() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
    }

    JeuModes familles() const
    {
        JeuModes shown{0, colonne.champ ? Champ : Calcul};
        // A field of a letter or of a form is no column.
        if (liste_.genre == Liste || liste_.genre == GenreDocumentGA::Ecran)
            shown.add(EnColonne);
        if (colonne.isNombre() && liste_.genre == Liste)
            shown.add(Totalisable);
        if (colonne.isMontant())
            shown.add(Montant);
        if (colonne.champ && TypeValeurGA(colonne.champ->CR_Type) == TypeValeurGA::Chaine)
            shown.add(Texte);
        if (liste_.genre == GenreDocumentGA::Fusion)
            shown.add(Fusion);
        if (options_)
            shown |= options_->familles();
        return shown;
    }

    ColonneGA colonne;

private:
    void declareClavier()
    {
        QStringList numbers;
        for (const ColonneGA& autre : liste_.colonnes) {
            if (autre.champ && autre.isNombre()) {
                citables_ << QString("#%1 %2").arg(autre.numero).arg(autre.titre.text());
                numbers << QString::number(autre.numero);
            }
        }
        texteChamp_ = citables_.join("   ");
        clavier_.emplace(calcul_, etat_,
                         ClavierExpression::Options{.capacite = decltype(colonne.calcul)::capacity,
                                                    .sansSousReference = true,
                                                    .chooseReference = [this, numbers] {
                                                        const auto rang = chooseTexte(citables_);
                                                        return rang ? numbers[*rang] : QString();
                                                    }});
        for (int touche = PremiereTouche; touche <= DerniereTouche; ++touche)
            FIN_STD_DeclareCommande(touche, [this, touche] {
                clavier_->execute(touche);
                return ScreenAnswer::Redisplay;
            });
    }

    bool isSound()
    {
        colonne.ecriture = !milliers_   ? EcritureGA::SansMilliers
                           : capitales_ ? EcritureGA::Capitales
                                        : EcritureGA::Usuelle;
        if (liste_.genre == GenreDocumentGA::Fusion && colonne.nomFusion.isBlank())
            return refuse(messageSansNom);
        if (colonne.champ) {
            nameMontant();
            return options_->complet() || refuse(messageSansSujet);
        }
        const auto known = [this](const QString& term) -> std::optional<double> {
            const ColonneGA* named = liste_.colonne(term.mid(1).toInt());
            return term.startsWith(u'&') || (named && named->champ && named->isNombre())
                       ? std::optional(1.0)
                       : std::nullopt;
        };
        if (FORMCALC_Erreur(calcul_) || !compute(calcul_, known))
            return refuse(messageCalcul, calcul_);
        if (!FORMCALC_ControleConstantes(calcul_))
            return false;
        colonne.calcul = calcul_;
        return true;
    }

    // Unless the user has given a title, an amount has that of its item or of its constant.
    void nameMontant()
    {
        constexpr int montantSalarial = 243, valeur = 254;
        const F_CRT& champ = *colonne.champ;
        const bool amount =
            (champ.CR_Groupe == GroupeGA::Rubriques && champ.CR_Numero == montantSalarial) ||
            (champ.CR_Groupe == GroupeGA::Constantes && champ.CR_Numero == valeur);
        if (amount && colonne.titre == champ.CR_Titre && !options_->libelle().isEmpty())
            colonne.titre = options_->libelle();
    }

    bool milliers_;
    bool capitales_;
    const ListeGA& liste_;
    std::optional<SaisieOptionsGA> options_;
    std::optional<ClavierExpression> clavier_;
    QStringList citables_;
    QString texteChamp_;
    QString calcul_;
    QString etat_;
};

// --- The list

class ConcepteurDeListe : public ContexteStandard {
public:
    ConcepteurDeListe(const File<FETATS>& etat, ListeGA liste, bool consultation = false)
        : ContexteStandard(consultation), etat_(etat), fiche_(*etat), liste_(std::move(liste))
    {
        bind("ligne", liste_.ligne);
        bind("marge", liste_.marge);
        bindRecord(fiche_);
        bind("colonneTitre", colonneTitre_);
        bind("colonneChamp", colonneChamp_);
        bind("colonneLargeur", colonneLargeur_);
        bind("colonneTotal", colonneTotal_);
        rows_ = &MemoryRows::declare(*this, 1, liste_.colonnes, [this](const ColonneGA& colonne) {
            colonneTitre_ = colonne.titre;
            colonneChamp_ = decritColonne(colonne);
            colonneLargeur_ = colonne.largeur;
            colonneTotal_ = colonne.total;
        });
        rows_->onSelection = [this] { courante_ = rows_->current(); };
        declareColonnes();
        declareLignes();
        declareSaving(
            [this] {
                return modifiee_ || fiche_ != *etat_ || liste_.marge != marge_ ||
                       int(liste_.ligne) != etat_->ET_Type;
            },
            [this] { return save(); });
        FIN_STD_DeclareCommande(EnregistrerSous, [this] {
            return saveSous() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
        declareChanging({EnregistrerSous, Ajouter, AjouterUnCalcul, Modifier, Retirer, Gauche,
                         Droite, Filet, Echanger, Limiter});
    }

    void init() override
    {
        ContexteStandard::init();
        TColonnesGA& layout = *vue();
        layout.remplit = [this, &layout] { layout.display(liste_.colonnes, courante_); };
        layout.choisie = [this, &layout] {
            const std::vector<int> chosen = layout.choisies();
            if (!chosen.empty())
                rows_->select(courante_ = chosen.front());
        };
        layout.ouverte = [this] { window().TraiteCommande({Command::Screen, Modifier}); };
        layout.elargie = [this](int colonne, int largeur) {
            liste_.colonnes[colonne].largeur = largeur;
            modify(true);
        };
        layout.deplacee = [this, &layout](int colonne, int place) {
            move(colonne, place);
            layout.remplit();
        };
    }

    bool enregistree = false;

private:
    enum Commandes {
        Gauche = 203,
        Droite = 204,
        Modifier = 206,
        Retirer = 207,
        Ajouter = 210,
        AjouterUnCalcul = 212,
        Echanger = 216,
        Filet = 217,
        Limiter = 230,
        EnregistrerSous = 240,
    };
    enum Champs { Limites = 3, Document = 4, LignesVides = 5 };

    TMyMDIChild& window() const { return static_cast<TMyMDIChild&>(ecran()); }
    // Null while another page shows.
    TColonnesGA* vue() const { return window().find<TColonnesGA>(); }

    void declare(int commande, const std::function<void()>& action)
    {
        FIN_STD_DeclareCommande(commande, [action] {
            action();
            return ScreenAnswer::Redisplay;
        });
    }

    // On a column, which there must be.
    void declareSurColonne(int commande, const std::function<void()>& action)
    {
        declare(commande, [this, action] {
            if (courante_ < int(liste_.colonnes.size()))
                action();
            else
                bip_erreur();
        });
    }

    void declareColonnes()
    {
        declare(Ajouter, [this] {
            std::set<const F_CRT*> used;
            for (const ColonneGA& colonne : liste_.colonnes)
                used.insert(colonne.champ);
            // From the list of columns, one after the other until the user has them all.
            const F_CRT* champ = nullptr;
            do {
                champ = GA_ChoisitChamp(liste_.source, int(liste_.ligne), used);
                used.insert(champ);
            } while (champ && add(colonneSur(champ)) && !vue());
        });
        declare(AjouterUnCalcul, [this] {
            ColonneGA colonne = colonneSur(nullptr);
            colonne.titre = programText(u"GACALC");
            add(colonne);
        });
        declareSurColonne(Modifier,
                          [this] { modify(editColonneGA(liste_.colonnes[courante_], liste_)); });
        declareSurColonne(Retirer, [this] { remove(); });
        declareSurColonne(Gauche, [this] { move(courante_, courante_ - 1); });
        declareSurColonne(Droite, [this] { move(courante_, courante_ + 1); });
        declareSurColonne(Filet, [this] {
            liste_.colonnes[courante_].filet = !liste_.colonnes[courante_].filet;
            modify(true);
        });
        declare(Echanger, [this] {
            const std::vector<int> chosen = vue() ? vue()->choisies() : std::vector<int>();
            if (chosen.size() != 2)
                return bip_erreur();
            std::swap(liste_.colonnes[chosen[0]], liste_.colonnes[chosen[1]]);
            modify(true);
        });
    }

    void declareLignes()
    {
        declare(Limiter, [this] { modify(enterBornes(fiche_, liste_.ligne)); });
        onValidate(liste_.ligne, [this](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            openBornes(fiche_, LigneGA(call.value.integer()));
            return Answer::YesRedisplay;
        });
        visibleIf(Limites, [this] { return hasBornes(liste_.ligne); });
        onField(Document, chooseDocumentNearby);
        onValidate(LignesVides, [](FieldCall& call) {
            constexpr int most = 9;
            return yesIf(call.value.integer() <= most);
        });
    }

    void modify(bool changed) { modifiee_ |= changed; }

    bool add(ColonneGA colonne)
    {
        const int limit = liste_.genre == GenreDocumentGA::Ecran ? ListeGA::largeurEcran
                                                                 : ListeGA::largeurMaximum;
        if (std::ssize(liste_.colonnes) >= ListeGA::colonnesMaximum ||
            liste_.largeurTotale() >= limit)
            return refuse(messageTropLarge);
        colonne.numero = liste_.prochainNumero();
        colonne.filet = 1;
        colonne.largeur = std::min<int>(colonne.largeur, limit - liste_.largeurTotale());
        if (!editColonneGA(colonne, liste_))
            return false;
        courante_ = liste_.colonnes.empty() ? 0 : courante_ + 1;
        liste_.colonnes.insert(liste_.colonnes.begin() + courante_, colonne);
        rows_->select(courante_);
        modify(true);
        return true;
    }

    // A column that another one is computed from stays.
    void remove()
    {
        const int numero = liste_.colonnes[courante_].numero;
        for (const ColonneGA& autre : liste_.colonnes) {
            const bool cited = !compute(autre.calcul, [&](const QString& terme) {
                return terme == u'#' + QString::number(numero) ? std::nullopt : std::optional(1.0);
            });
            if (!autre.champ && cited) {
                refuse(messageColonneCitee, autre.titre);
                return;
            }
        }
        liste_.colonnes.erase(liste_.colonnes.begin() + courante_);
        courante_ = std::max(0, std::min(courante_, int(liste_.colonnes.size()) - 1));
        rows_->select(courante_);
        modify(true);
    }

    void move(int from, int to)
    {
        if (to < 0 || to >= std::ssize(liste_.colonnes))
            return bip_erreur();
        const auto first = liste_.colonnes.begin();
        if (from < to)
            std::rotate(first + from, first + from + 1, first + to + 1);
        else
            std::rotate(first + to, first + from, first + from + 1);
        rows_->select(courante_ = to);
        modify(true);
    }

    // The list's files come first, and the catalogue names them last.
    bool save()
    {
        if (fiche_.ET_Titre.isBlank())
            return refuse(messageSansTitre);
        if (liste_.colonnes.empty())
            return refuse(messageSansColonne);
        for (const ColonneGA& colonne : liste_.colonnes) {
            const int ligne = colonne.champ ? ligneDuChamp(*colonne.champ) : 0;
            if (ligne != 0 && ligne != int(liste_.ligne))
                return refuse(messageAutreLigne, colonne.titre);
        }
        const bool known = !etat_->ET_Nom.isBlank();
        const QString nom = known ? etat_->ET_Nom.text().trimmed() : GA_NouveauNom(liste_.genre);
        if (nom.isEmpty() || !GAEDITE_EnregistreListe(nom, liste_))
            return refuse(messageEcriture, fiche_.ET_Titre);
        const FETATS before = *etat_;
        *etat_ = fiche_;
        etat_->ET_Source = liste_.source;
        etat_->ET_Nom = nom;
        etat_->ET_Type = Byte(liste_.ligne);
        if (!(known ? written(SMODIFIER(etat_)) : VARINST_CreeAvecExtension(etat_))) {
            *etat_ = before;
            return refuse(messageEcriture, fiche_.ET_Titre);
        }
        if (liste_.genre == Liste && !GA_TientSurUneFeuille(liste_))
            MAIN_AfficheMessage(Boite::Information, messagePlusLargeQueLaFeuille);
        return enregistree = true;
    }

    // As another list: the one that was open stays as it was saved.
    bool saveSous()
    {
        const FETATS saved = *etat_, typed = fiche_;
        if (fiche_.ET_Titre == saved.ET_Titre)
            fiche_.ET_Titre = titreDeCopie(fiche_.ET_Titre);
        fiche_.ET_Protege = 0;
        prepareNouveauDocument(etat_, saved.ET_Genre);
        if (save())
            return true;
        fiche_ = typed;
        if (saved.NoEnreg != 0)
            readRecord(etat_, saved.NoEnreg);
        return false;
    }

    const File<FETATS> etat_;
    FETATS fiche_; // edited here, written with the list
    ListeGA liste_;
    const int marge_ = liste_.marge;
    int courante_ = 0;
    bool modifiee_ = false;
    MemoryRows* rows_ = nullptr;
    QString colonneTitre_, colonneChamp_;
    int colonneLargeur_ = 0;
    Byte colonneTotal_ = 0;
};

} // namespace

bool editColonneGA(ColonneGA& colonne, const ListeGA& liste)
{
    const auto saisie = std::make_shared<SaisieColonne>(colonne, liste);
    if (OuvreEcran(Colonne, saisie, {.modes = saisie->familles(), .alwaysModal = true}) !=
        Commande::Valider)
        return false;
    colonne = saisie->colonne;
    return true;
}

bool editColonneGA(ColonneGA& colonne, int source)
{
    return editColonneGA(colonne, ListeGA{.source = source});
}

void declareConcepteurDeListe()
{
    declareScreenSample(Concepteur, [] {
        const auto concepteur =
            std::make_shared<ConcepteurDeListe>(File<FETATS>(), listeBrutEtNet());
        OuvreEcran(Concepteur, concepteur, {.alwaysModal = true});
    });
    declareScreenSample(Colonne, [] {
        const ListeGA liste = listeBrutEtNet();
        ColonneGA colonne = liste.colonnes.back();
        editColonneGA(colonne, liste);
    });
}

bool GA_LanceListe(const File<FETATS>& etat, bool consultation)
{
    std::optional<ListeGA> liste = ListeGA();
    if (!etat->ET_Nom.isBlank()) {
        liste = GAEDITE_ChargeListe(etat->ET_Nom);
        if (!liste)
            return refuse(messageIllisible, etat->ET_Titre);
        liste->ligne = LigneGA(int(etat->ET_Type));
    }
    liste->genre = etat->ET_Genre;
    const auto concepteur = std::make_shared<ConcepteurDeListe>(etat, *liste, consultation);
    OuvreEcran(Concepteur, concepteur, {.alwaysModal = true});
    return concepteur->enregistree;
}

} // namespace ravo
