#include "reports/generator/list_designer.h"

#include "database/own-format/own_files.h"
#include "reports/generator/documents.h"
#include "reports/generator/field_chooser.h"
#include "reports/generator/field_options.h"
#include "reports/generator/list_bounds.h"
#include "runtime/interaction.h"
#include "runtime/texts.h"
#include "screens/payroll-parameters/constants/expression_keypad.h"
#include "ui/screens/lists/memory_rows.h"
#include "ui/screens/screen_audit.h"
#include "ui/screens/standard/standard_context.h"
#include "ui/windows/open_screen.h"

namespace ravo {

namespace {

enum Ecran { Concepteur = 7606, Colonne = 7608 };
enum Famille { Calcul = 1, Champ = 2, Totalisable = 3 };
enum CommandeColonne {
    Ajouter = 200,
    Modifier = 201,
    Retirer = 202,
    Monter = 203,
    Descendre = 204,
    AjouterUnCalcul = 205,
    Limiter = 206,
};
constexpr int champLigne = 2;
constexpr int champLimites = 3;
constexpr int champLargeur = 1;
constexpr int messageSansTitre = 7611;
constexpr int messageCalcul = 7612;
constexpr int messageSansColonne = 7613;
constexpr int messageSansSujet = 7601;
constexpr int messageEcriture = 7603;
constexpr int messageColonneCitee = 7614;

bool refuse(int message, const QString& detail = {})
{
    MAIN_AfficheMessage(Boite::Information, message, detail);
    return false;
}

class SaisieColonne : public ContexteStandard {
public:
    SaisieColonne(const ColonneGA& initiale, const ListeGA& liste)
        : colonne(initiale), liste_(liste)
    {
        if (colonne.champ) {
            options_.emplace(*this, *colonne.champ, colonne.options, liste.ligne);
            texteChamp_ = colonne.champ->CR_Titre;
        } else {
            for (const ColonneGA& autre : liste.colonnes) {
                if (autre.champ && autre.estNombre())
                    citables_ << QString("#%1 %2").arg(autre.numero).arg(autre.titre.text());
            }
            texteChamp_ = citables_.join("   ");
        }
        bind("titreColonne", colonne.titre);
        bind("largeur", colonne.largeur);
        bind("total", colonne.total);
        bind("calcul", colonne.calcul);
        bind("champ", texteChamp_);
        onValidate(champLargeur, [](FieldCall& call) {
            return yesIf(call.value.integer() >= 1 &&
                         call.value.integer() <= ColonneGA::largeurMaximale);
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            return isSound() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
    }

    JeuModes familles() const
    {
        JeuModes shown{0, colonne.champ ? Champ : Calcul};
        if (colonne.estNombre())
            shown.add(Totalisable);
        if (options_)
            shown |= options_->familles();
        return shown;
    }

    ColonneGA colonne;

private:
    bool isSound() const
    {
        if (colonne.champ)
            return options_->complet() || refuse(messageSansSujet);
        const auto known = [this](const QString& term) -> std::optional<double> {
            const ColonneGA* named = liste_.colonne(term.mid(1).toInt());
            return term.startsWith(u'&') || (named && named->champ && named->estNombre())
                       ? std::optional(1.0)
                       : std::nullopt;
        };
        return (!FORMCALC_Erreur(colonne.calcul) && calcule(colonne.calcul, known)) ||
               refuse(messageCalcul, colonne.calcul);
    }

    const ListeGA& liste_;
    std::optional<SaisieOptionsGA> options_;
    QStringList citables_;
    QString texteChamp_;
};

class ConcepteurDeListe : public ContexteStandard {
public:
    explicit ConcepteurDeListe(const File<FETATS>& etat) : etat_(etat), titre_(etat->ET_Titre)
    {
        if (!etat->ET_Nom.isBlank()) {
            if (std::optional<ListeGA> stored = GAEDITE_ChargeListe(etat->ET_Nom))
                liste_ = *stored;
            else
                illisible_ = true;
        }
        liste_.ligne = LigneGA(int(etat->ET_Type));
        bind("ligne", liste_.ligne);
        bind("titreListe", titre_);
        bind("colonneTitre", colonneTitre_);
        bind("colonneChamp", colonneChamp_);
        bind("colonneLargeur", colonneLargeur_);
        bind("colonneTotal", colonneTotal_);
        rows_ = &MemoryRows::declare(*this, 1, liste_.colonnes, [this](const ColonneGA& colonne) {
            colonneTitre_ = colonne.titre;
            colonneChamp_ = colonne.champ
                                ? decritChamp(*colonne.champ, colonne.options)
                                : QString("#%1 = ").arg(colonne.numero) + colonne.calcul.text();
            colonneLargeur_ = colonne.largeur;
            colonneTotal_ = colonne.total;
        });
        declare(Ajouter, [this] {
            if (const F_CRT* champ = GA_ChoisitChamp(liste_.source, int(liste_.ligne)))
                ajoute(colonneSur(champ));
        });
        declare(AjouterUnCalcul, [this] {
            ColonneGA colonne = colonneSur(nullptr);
            colonne.titre = programText(u"GACALC");
            ajoute(colonne);
        });
        declare(Modifier, [this] {
            if (rows_->hasCurrent())
                modifie(editeColonneGA(liste_.colonnes[rows_->current()], liste_));
        });
        declare(Retirer, [this] { retire(); });
        declare(Limiter, [this] {
            if (aDesBornes(liste_.ligne))
                modifie(saisitBornes(bornes_, liste_.ligne));
            else
                bip_erreur();
        });
        onValidate(champLigne, [this](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            liste_.ligne = LigneGA(call.value.integer());
            ouvreBornes(bornes_, liste_.ligne);
            return Answer::YesRedisplay;
        });
        enabledIf(champLimites, [this] { return aDesBornes(liste_.ligne); });
        declare(Monter, [this] { deplace(-1); });
        declare(Descendre, [this] { deplace(1); });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            return enregistre() ? ScreenAnswer::Close : ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] {
            const bool changed =
                modifiee_ || titre_ != etat_->ET_Titre || int(liste_.ligne) != etat_->ET_Type;
            const int answer =
                changed ? MAIN_AfficheBoite(Boite::Enregistrer) : int(Reponse::Abandonner);
            return answer == Reponse::Abandonner || (answer == Reponse::Enregistrer && enregistre())
                       ? ScreenAnswer::Close
                       : ScreenAnswer::Stay;
        });
    }

    bool illisible() const { return illisible_; }
    bool enregistree = false;

private:
    void declare(int commande, const std::function<void()>& action)
    {
        FIN_STD_DeclareCommande(commande, [action] {
            action();
            return ScreenAnswer::Redisplay;
        });
    }

    void modifie(bool changed) { modifiee_ |= changed; }

    void ajoute(ColonneGA colonne)
    {
        if (std::ssize(liste_.colonnes) >= ListeGA::colonnesMaximum)
            return bip_erreur();
        colonne.numero = liste_.prochainNumero();
        if (!editeColonneGA(colonne, liste_))
            return;
        const int place = liste_.colonnes.empty() ? 0 : rows_->current() + 1;
        liste_.colonnes.insert(liste_.colonnes.begin() + place, colonne);
        rows_->select(place);
        modifie(true);
    }

    // A column that another one is computed from stays.
    void retire()
    {
        if (!rows_->hasCurrent())
            return bip_erreur();
        const int numero = liste_.colonnes[rows_->current()].numero;
        for (const ColonneGA& autre : liste_.colonnes) {
            const bool cited = !calcule(autre.calcul, [&](const QString& terme) {
                return terme == u'#' + QString::number(numero) ? std::nullopt : std::optional(1.0);
            });
            if (!autre.champ && cited) {
                refuse(messageColonneCitee, autre.titre);
                return;
            }
        }
        liste_.colonnes.erase(liste_.colonnes.begin() + rows_->current());
        modifie(true);
    }

    void deplace(int sens)
    {
        const int from = rows_->current(), to = from + sens;
        if (!rows_->hasCurrent() || to < 0 || to >= std::ssize(liste_.colonnes))
            return bip_erreur();
        std::swap(liste_.colonnes[from], liste_.colonnes[to]);
        rows_->select(to);
        modifie(true);
    }

    // The list's files come first, and the catalogue names them last.
    bool enregistre()
    {
        if (titre_.isBlank())
            return refuse(messageSansTitre);
        if (liste_.colonnes.empty())
            return refuse(messageSansColonne);
        const bool known = !etat_->ET_Nom.isBlank();
        const QString nom =
            known ? etat_->ET_Nom.text().trimmed() : GA_NouveauNom(GenreDocumentGA::Liste);
        if (nom.isEmpty() || !GAEDITE_EnregistreListe(nom, liste_))
            return refuse(messageEcriture, titre_);
        const FETATS before = *etat_;
        etat_->ET_BorneInf = bornes_.ET_BorneInf;
        etat_->ET_BorneSup = bornes_.ET_BorneSup;
        etat_->ET_TypeRubrique = bornes_.ET_TypeRubrique;
        etat_->ET_ParCaisse = bornes_.ET_ParCaisse;
        etat_->ET_PremiereCaisse = bornes_.ET_PremiereCaisse;
        etat_->ET_DerniereCaisse = bornes_.ET_DerniereCaisse;
        etat_->ET_AvecBornes = bornes_.ET_AvecBornes;
        etat_->ET_Source = liste_.source;
        etat_->ET_Nom = nom;
        etat_->ET_Titre = titre_;
        etat_->ET_Type = Byte(liste_.ligne);
        if (!(known ? written(SMODIFIER(etat_)) : VARINST_CreeAvecExtension(etat_))) {
            *etat_ = before;
            return refuse(messageEcriture, titre_);
        }
        enregistree = true;
        return true;
    }

    const File<FETATS> etat_;
    FETATS bornes_ = *etat_; // which lines the list has
    ListeGA liste_;
    ShortString<30> titre_;
    bool modifiee_ = false;
    bool illisible_ = false;
    MemoryRows* rows_ = nullptr;
    QString colonneTitre_, colonneChamp_;
    int colonneLargeur_ = 0;
    Byte colonneTotal_ = 0;
};

} // namespace

bool editeColonneGA(ColonneGA& colonne, const ListeGA& liste)
{
    const auto saisie = std::make_shared<SaisieColonne>(colonne, liste);
    if (OuvreEcran(Colonne, saisie, {.modes = saisie->familles(), .alwaysModal = true}) !=
        Commande::Valider)
        return false;
    colonne = saisie->colonne;
    return true;
}

bool editeColonneGA(ColonneGA& colonne, int source)
{
    return editeColonneGA(colonne, ListeGA{.source = source});
}

bool GA_LanceListe(const File<FETATS>& etat)
{
    constexpr int messageIllisible = 7615;
    const auto concepteur = std::make_shared<ConcepteurDeListe>(etat);
    if (concepteur->illisible())
        return refuse(messageIllisible, etat->ET_Titre);
    OuvreEcran(Concepteur, concepteur, {.alwaysModal = true});
    return concepteur->enregistree;
}

} // namespace ravo
