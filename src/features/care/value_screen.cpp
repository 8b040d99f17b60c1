// The check of stored values prints the records of the files that the user ticks, in one document.
#include "core/database/company/bases.h"
#include "core/database/generated.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/maintenance/checks/value_check.h"
#include "core/printing/print_job.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/care/checks.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

#include <QRegularExpression>

#include <deque>

namespace ravo {
namespace {

constexpr int commandeValeurs = 377;
constexpr int ecranValeurs = 1481;
enum Bouton { ToutCocher = 200, ToutDecocher };
constexpr int champControle = 1;
enum Bloc { UneFiche = 1, UneErreur = 20 };

// A file, and the message that names its mask.
struct Fichier {
    int numero;
    int table;
    int masque;
};

// What a check box stands for: most a single file, one of them the personnel histories.
std::vector<Fichier> fichiersDuRang(int rang)
{
    constexpr int premiers = 64, suivants = 65;
    constexpr int rangHistoriques = 28, masqueHistoriques = 3;
    if (rang < 26)
        return {{rang + 1, premiers, rang + 1}};
    if (rang < rangHistoriques)
        return {{rang + 1, suivants, rang - 25}};
    if (rang > rangHistoriques)
        return {{rang + 15, suivants, rang - 25}};
    std::vector<Fichier> histories;
    for (int type = TypeHistorique::Adresse; type <= TypeHistorique::AccidentTravail; ++type)
        histories.push_back({HST_NumeroFichier(type), suivants, masqueHistoriques});
    histories.push_back(
        {HST_NumeroFichier(TypeHistorique::Prevoyance), suivants, masqueHistoriques});
    return histories;
}

struct Erreur {
    QString champ;
    QString valeur;
};

// "ET_TaxeSurSalaire" reads "Taxe sur salaire".
QString enMots(const QString& nom)
{
    static const QRegularExpression start("^\\w+\\.[A-Z]+_"), capital("(?<=[a-z])(?=[A-Z])");
    QString mots = QString(nom).remove(start).replace(u'_', u' ').replace(capital, " ");
    for (qsizetype i = 1; i + 1 < mots.size(); ++i) {
        if (mots[i - 1] == u' ' && mots[i + 1].isLower())
            mots[i] = mots[i].toLower();
    }
    return mots;
}

Erreur erreurDu(const DescripteurChamp& champ)
{
    const QString titre = titleOf(namedField(champ.NomDonnee));
    const ValueRef& valeur = champ.donnee;
    return {titre.isEmpty() ? enMots(champ.NomDonnee) : titre,
            valeur.isText()   ? valeur.text()
            : valeur.isReal() ? formatAmount(valeur.number())
                              : QString::number(valeur.integer())};
}

class ControleDesValeurs : public ContexteStandard {
public:
    ControleDesValeurs()
    {
        coche(true);
        bind("groupeA", groupeA_);
        bind("groupeB", groupeB_);
        bind("groupeC", groupeC_);
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return edit(); });
        FIN_STD_DeclareCommande(Commande::Fermer, [] { return ScreenAnswer::Close; });
        for (const int bouton : {ToutCocher, ToutDecocher}) {
            FIN_STD_DeclareCommande(bouton, [this, bouton] {
                coche(bouton == ToutCocher);
                return ScreenAnswer::Redisplay;
            });
        }
        onField(champControle, [this](FieldCall& call) {
            if (!valeurPossible(call.field))
                erreurs_.push_back(erreurDu(call.field));
            return Answer::Yes;
        });
        bind("champ", erreur_.champ);
        bind("valeur", erreur_.valeur);
    }

private:
    static constexpr int tailleA = 15, tailleB = 11, tailleC = 7;

    void coche(bool oui)
    {
        for (int rang = 0; rang < tailleA + tailleB + tailleC; ++rang) {
            groupeA_.set(rang < tailleA ? rang : -1, oui);
            groupeB_.set(rang < tailleB ? rang : -1, oui);
            groupeC_.set(rang < tailleC ? rang : -1, oui);
        }
    }

    bool estCoche(int rang) const
    {
        return rang < tailleA             ? groupeA_.test(rang)
               : rang < tailleA + tailleB ? groupeB_.test(rang - tailleA)
                                          : groupeC_.test(rang - tailleA - tailleB);
    }

    ScreenAnswer edit()
    {
        fichiers_.clear();
        for (int rang = 0; rang < tailleA + tailleB + tailleC; ++rang) {
            if (estCoche(rang))
                std::ranges::copy(fichiersDuRang(rang), std::back_inserter(fichiers_));
        }
        const int total = countOfRecords();
        lues_ = 0;
        suivant_ = fichiers_.begin();
        if (!openNext()) {
            MAIN_AfficheBoite(Boite::Information, programText(u"IMPVID"));
            return ScreenAnswer::Stay;
        }
        const auto value = [this](const DescripteurChamp& champ) {
            const NamedField& named = namedField(champ.NomDonnee);
            return named.table == &fichier_.table() ? fieldValue(fichier_.buffer(), *named.field)
                                                    : resolve(champ);
        };
        const ResultatEdition resultat = IMPRESS_LanceEdition(
            masque_, value,
            {.levels = {{0,
                         {[this](DemandeFiche demande) { return read(demande); },
                          [this] { return Blocs{bloc_}; }}}},
             .follower = progression_.suivi(lues_, total)});
        return resultat == ResultatEdition::Faite ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    int countOfRecords() const
    {
        int total = 0;
        for (const Fichier& each : fichiers_) {
            RecordFile file;
            if (GSOC_OuvreFichierNumero(nullptr, file, each.numero))
                total += SFINFO(file).used;
        }
        return total;
    }

    // Stands on the first record of the next file that has any.
    bool openNext()
    {
        for (; suivant_ != fichiers_.end(); ++suivant_) {
            fichier_ = RecordFile();
            if (!GSOC_OuvreFichierNumero(nullptr, fichier_, suivant_->numero) ||
                !hasRecord(SPREMIERE(fichier_, 1)))
                continue;
            masque_ = LibelleCodeI(suivant_->table, suivant_->masque);
            ++suivant_;
            showFiche();
            return true;
        }
        return false;
    }

    void showFiche()
    {
        ++lues_;
        erreurs_.clear();
        const bool historique = fichier_.table().name.starts_with("F_HST_");
        bloc_ = UneFiche + (historique ? fichier_.as<TeteHistorique>()->Entite : 0);
    }

    // The errors that the block of a record found come after it, as records of their own.
    int read(DemandeFiche demande)
    {
        if (demande != DemandeFiche::Suivante)
            return ReponseFiche::Prete;
        if (!erreurs_.empty()) {
            erreur_ = erreurs_.front();
            erreurs_.pop_front();
            bloc_ = UneErreur;
            return ReponseFiche::Prete;
        }
        if (hasRecord(SAVANCER(fichier_, 1))) {
            showFiche();
            return ReponseFiche::Prete;
        }
        if (!openNext())
            return ReponseFiche::Fin;
        IMPRESS_ChangeMasque(masque_);
        return ReponseFiche::SurNouvellePage;
    }

    BitSet<2> groupeA_;
    BitSet<2> groupeB_;
    BitSet<1> groupeC_;
    std::vector<Fichier> fichiers_;
    std::vector<Fichier>::const_iterator suivant_;
    RecordFile fichier_;
    int lues_ = 0; // records, of all the files
    QString masque_;
    int bloc_ = UneFiche;
    std::deque<Erreur> erreurs_;
    Erreur erreur_;
    Progression progression_{*this};
};

void OuvreControleDesValeurs()
{
    OuvreEcran(ecranValeurs, std::make_shared<ControleDesValeurs>(), {.workspace = true});
}

} // namespace

void registerValueCheck()
{
    registerCommand({.numero = commandeValeurs,
                     .prealables = {Prealable::Societe},
                     .run = OuvreControleDesValeurs,
                     .droit = commandeValeurs * 100});
    declareScreenSample(ecranValeurs, OuvreControleDesValeurs);
}

} // namespace ravo
