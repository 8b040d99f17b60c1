// What a transfer would replace, before it does. Nothing tells the office's change from what a
// client has set for himself, so the user sees both values and leaves out what must stay. What the
// source has given up goes only when it is marked here.
#include "core/runtime/texts.h"
#include "features/parameters/transfer/transfer_screens.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/list_commands.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int ecranRemplacements = 8210;
constexpr int familleDetail = 1;
constexpr qsizetype longestCell = 26;

// The whole text is below the list.
QString cell(const QString& text)
{
    return text.size() > longestCell ? text.left(longestCell) + u'…' : text;
}

// The same change of one record, in the companies that it is for.
struct ChangementCommun {
    std::vector<ValeurRemplacee> valeurs;
    std::vector<ElementTransfert> societes; // numbered from 1 in the order of the run
    EnsembleMarques marquees;               // those that receive it

    const FicheTransfert& fiche() const { return valeurs.front().fiche; }
    bool surDemande() const { return valeurs.front().surDemande; }
};

// What goes with the values of the other change's item: a line of a payslip model, or what the user
// answers for by itself.
bool isLineOf(const ChangementCommun& ligne, const ChangementCommun& rubrique)
{
    const FicheTransfert &sienne = ligne.fiche(), &item = rubrique.fiche();
    return item.categorie.genre == GenreTransfert::Rubriques &&
           item.objet == ObjetTransfert::Valeurs && sienne.rubrique == item.rubrique &&
           (sienne.categorie.genre == GenreTransfert::Modeles ||
            sienne.objet != ObjetTransfert::Valeurs);
}

std::vector<ChangementCommun> changementsCommuns(const std::vector<ResultatTransfert>& essais)
{
    std::map<std::vector<ValeurRemplacee>, ChangementCommun> communs;
    RecordNumber rang = 0;
    for (const ResultatTransfert& essai : essais) {
        ++rang;
        std::map<FicheTransfert, std::vector<ValeurRemplacee>> fiches;
        for (const ValeurRemplacee& remplacement : essai.remplacements)
            fiches[remplacement.fiche].push_back(remplacement);
        for (const auto& [fiche, valeurs] : fiches) {
            ChangementCommun& commun = communs[valeurs];
            commun.valeurs = valeurs;
            // Whoever gives something up should know from which month on.
            const bool surDemande = commun.surDemande();
            commun.societes.push_back(
                {rang, essai.fichier,
                 surDemande ? essai.societe + " (" + nomDuMois(essai.mois) + ')' : essai.societe});
            commun.marquees.set(rang, !surDemande);
        }
    }
    std::vector<ChangementCommun> changements;
    for (auto& [valeurs, commun] : communs)
        changements.push_back(std::move(commun));
    return changements;
}

class EcranRemplacements : public ContexteStandard {
public:
    std::vector<ChangementCommun> changements;
    bool accepte = false;

    explicit EcranRemplacements(const std::vector<ResultatTransfert>& essais)
        : changements(changementsCommuns(essais))
    {
        enum { ChoisirSocietes = 8210, Transferer = 150 };
        for (ChangementCommun& changement : changements) {
            for (const ValeurRemplacee& valeur : changement.valeurs)
                lignes_.push_back({&changement, &valeur});
        }
        bind("marque", marque_);
        bind("code", valeur_.code);
        bind("titre", valeur_.titre);
        bind("valeur", valeur_.valeur);
        bind("ancienne", valeur_.ancienne);
        bind("nouvelle", valeur_.nouvelle);
        bind("societes", societes_);
        bind("bulletins", bulletins_);
        int calcules = 0;
        for (const ResultatTransfert& essai : essais)
            calcules += essai.bulletinsCalcules;
        if (calcules > 0)
            bulletins_ = programText(u"TRFBUL").arg(calcules);
        rows_ = &MemoryRows::declare(*this, 1, lignes_, [this](const Ligne& ligne) {
            load(ligne);
            for (QString* text : {&valeur_.ancienne, &valeur_.nouvelle})
                *text = cell(*text);
        });
        bind("detail", detail_);
        rows_->onSelection = [this] {
            detail_.clear();
            if (rows_->hasCurrent()) {
                load(lignes_[rows_->current()]);
                detail_ = programText(u"TRFACT").arg(valeur_.ancienne) + '\n' +
                          programText(u"TRFNVL").arg(valeur_.nouvelle) + '\n' +
                          programText(u"TRFSCT").arg(societes_);
            }
            ReappliqueModes(*this, {familleDetail});
        };
        onValidate(champCommandes, [this](FieldCall& call) { return mark(call.command); });
        FIN_STD_DeclareCommande(ChoisirSocietes, [this] {
            if (rows_->hasCurrent()) {
                const auto& [changement, valeur] = lignes_[rows_->current()];
                markElements(valeur->titre, changement->societes, changement->marquees);
                follow(*changement);
            }
            return ScreenAnswer::Redisplay;
        });
        for (const int commande : {Commande::MarquerLignes, Commande::DemarquerLignes}) {
            FIN_STD_DeclareCommande(commande, [this, commande] {
                for (ChangementCommun& changement : changements)
                    set(changement, commande == Commande::MarquerLignes);
                return ScreenAnswer::Redisplay;
            });
        }
        FIN_STD_DeclareCommande(Transferer, [this] {
            accepte = true;
            return ScreenAnswer::Close;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        FIN_STD_DeclareRaccourci(Qt::Key_Plus, {Command::Field, Commande::Marquer});
        FIN_STD_DeclareRaccourci(Qt::Key_Minus, {Command::Field, Commande::Demarquer});
    }

private:
    struct Ligne {
        ChangementCommun* changement;
        const ValeurRemplacee* valeur;
    };

    void set(ChangementCommun& changement, bool marque)
    {
        for (const ElementTransfert& societe : changement.societes)
            changement.marquees.set(societe.numero, marque);
        follow(changement);
    }

    // A company that keeps its own item keeps what its models say of it.
    void follow(const ChangementCommun& changed)
    {
        for (ChangementCommun& other : changements) {
            const bool isLine = isLineOf(other, changed);
            if (!isLine && !isLineOf(changed, other))
                continue;
            for (const ElementTransfert& societe : other.societes) {
                const bool concerned =
                    std::ranges::find(changed.societes, societe.numero,
                                      &ElementTransfert::numero) != changed.societes.end();
                const bool marquee = changed.marquees.contains(societe.numero);
                if (concerned &&
                    (isLine ? !marquee || !other.surDemande() : marquee && !other.surDemande()))
                    other.marquees.set(societe.numero, marquee);
            }
        }
    }

    void load(const Ligne& ligne)
    {
        const ChangementCommun& changement = *ligne.changement;
        const int marquees = changement.marquees.count();
        valeur_ = *ligne.valeur;
        if (valeur_.nouvelle.isEmpty())
            valeur_.nouvelle = programText(u"FSSVID");
        // Codes of items and constants are known by themselves.
        const CategorieTransfert& categorie = valeur_.fiche.categorie;
        if (categorie.genre != GenreTransfert::Rubriques &&
            categorie.genre != GenreTransfert::Constantes)
            valeur_.titre = titreCategorie(categorie) + " : " + valeur_.titre;
        marque_ = marquees > 0 ? "*" : "";
        QStringList noms;
        for (const ElementTransfert& societe : changement.societes) {
            if (marquees == 0 || changement.marquees.contains(societe.numero))
                noms << societe.titre;
        }
        societes_ = noms.join(", ");
        if (marquees > 0 && marquees < std::ssize(changement.societes))
            societes_ =
                programText(u"TRFSUR").arg(marquees).arg(changement.societes.size()) + societes_;
    }

    Answer mark(int commande)
    {
        if (commande == 0 || !rows_->hasCurrent())
            return Answer::Yes;
        // A record has a row for each of its values.
        std::set<ChangementCommun*> choisis;
        for (const std::size_t row : lignesChoisies(1))
            choisis.insert(lignes_[row].changement);
        for (ChangementCommun* changement : choisis)
            set(*changement, commande == Commande::Marquer || (commande == Commande::Modifier &&
                                                               changement->marquees.isEmpty()));
        return Answer::YesRedisplay;
    }

    std::vector<Ligne> lignes_;
    MemoryRows* rows_ = nullptr;
    ValeurRemplacee valeur_;
    QString marque_;
    QString societes_;
    QString bulletins_;
    QString detail_;
};

} // namespace

bool TRANSFERT_MontreRemplacements(const std::vector<ResultatTransfert>& essais,
                                   std::vector<OptionsTransfert>& options)
{
    const auto ecran = std::make_shared<EcranRemplacements>(essais);
    if (ecran->changements.empty())
        return true;
    OuvreEcran(ecranRemplacements, ecran, {.modes = {0, familleDetail}});
    for (const ChangementCommun& changement : ecran->changements) {
        for (const ElementTransfert& societe : changement.societes) {
            OptionsTransfert& leurs = options[societe.numero - 1];
            if (changement.marquees.contains(societe.numero) == changement.surDemande())
                (changement.surDemande() ? leurs.demandees : leurs.ecartees)
                    .insert(changement.fiche());
        }
    }
    return ecran->accepte;
}

void registerTransferChanges()
{
    declareScreenSample(ecranRemplacements, [] {
        const ValeurRemplacee taux{{{GenreTransfert::Rubriques}, 1},
                                   "2300",
                                   "Allocations familiales",
                                   "Taux patronal",
                                   "5,25",
                                   "3,45"};
        const ValeurRemplacee prime{{{GenreTransfert::Modeles}, 1, 610},     "1",   "Non-cadre",
                                    "610 Prime de bilan : Montant salarial", "150", "100"};
        const std::vector<ResultatTransfert> essais{
            {.societe = "BOULANGERIE MARTIN", .remplacements = {taux, prime}},
            {.societe = "GARAGE DU PORT", .remplacements = {taux}}};
        std::vector<OptionsTransfert> options(essais.size());
        std::ignore = TRANSFERT_MontreRemplacements(essais, options);
    });
}

} // namespace ravo
