// Runs a transfer, target after target, and writes its report as it goes.
#include "core/datamodel/company/company.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/run_mode.h"
#include "features/parameters/transfer/transfer_screens.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { LignesNonImprimees = 363, Transfert = 862 };
constexpr int tableDuMasque = 17;

using Traitement = std::function<ResultatTransfert(const OptionsTransfert&)>;

class EcranTransfert : public ContexteStandard {
public:
    EcranTransfert(const DemandeTransfert& demande, CiblesTransfert cibles,
                   std::vector<Traitement> traitements)
        : traitements_(std::move(traitements))
    {
        options_.cibles = cibles;
        options_.modelesIncomplets = demande.nombre({GenreTransfert::Modeles}) > 0;
        bind("imprime", imprime_);
        bind("incomplets", options_.modelesIncomplets);
        bind("dates", options_.controleDates);
        bind("code", ligne_.code);
        bind("titre", ligne_.titre);
        bind("rappel", rappel_);
        bind("texte", nonImprimees_);
        enabledIf(options_.modelesIncomplets,
                  [avecModeles = options_.modelesIncomplets] { return avecModeles; });
        const bool datees = demande.nombre({GenreTransfert::Constantes}) > 0 ||
                            demande.nombre({GenreTransfert::Rubriques}) > 0;
        enabledIf(options_.controleDates,
                  [=] { return cibles == CiblesTransfert::Societes && datees; });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return TRANSFERT_Execute(); });
    }

private:
    ScreenAnswer TRANSFERT_Execute()
    {
        // What each target would lose, and which are behind, is known before anything is written.
        std::vector<OptionsTransfert> options(traitements_.size(), options_);
        for (OptionsTransfert& each : options)
            each.essai = true;
        std::vector<ResultatTransfert> resultats(traitements_.size());
        const auto tous = [](std::size_t) { return true; };
        if (!run(options, resultats, tous) || !askDesSocietesEnRetard(options, resultats) ||
            !montreRemplacements(options, resultats))
            return ScreenAnswer::Stay;
        if (imprime_ &&
            compteRendu_.open(LibelleCodeI(tableDuMasque, 1)) == ResultatEdition::NonLancee) {
            MAIN_AfficheBoite(Boite::Information, programText(u"TRFSAN"));
            return ScreenAnswer::Stay;
        }

        std::vector<bool> possibles;
        for (std::size_t i = 0; i < options.size(); ++i) {
            options[i].essai = false;
            possibles.push_back(std::exchange(resultats[i].fait, false));
        }
        run(options, resultats, [&](std::size_t i) { return possibles[i]; });
        for (const ResultatTransfert& resultat : resultats) {
            for (const LigneTransfert& ligne : resultat.lignes)
                TRANSFERT_ImprimeLigne(ligne);
        }
        printBilan(resultats, options);
        compteRendu_.finish();
        if (!nonImprimees_.isEmpty())
            WINSTD_OuvreEcranStandard(*this, LignesNonImprimees);
        return ScreenAnswer::Close;
    }

    // False when the user stops; those that are left have no result.
    template <typename Concerne>
    bool run(const std::vector<OptionsTransfert>& options,
             std::vector<ResultatTransfert>& resultats, Concerne concerne)
    {
        bool goesOn = true;
        progression_.pendant([&] {
            for (std::size_t i = 0; i < traitements_.size(); ++i) {
                if (!concerne(i))
                    continue;
                goesOn = goesOn && progression_.avance(int(i), int(traitements_.size()));
                if (goesOn)
                    resultats[i] = traitements_[i](options[i]);
                else
                    resultats[i] = {.societe = resultats[i].societe,
                                    .raison = programText(u"TRFARR")};
            }
        });
        return goesOn;
    }

    // What the user leaves out may change what the rest does there: he sees that too before
    // anything is written, until nothing new comes.
    bool montreRemplacements(std::vector<OptionsTransfert>& options,
                             std::vector<ResultatTransfert>& resultats)
    {
        for (OptionsTransfert& each : options)
            each.vus.emplace();
        for (bool nouveaux = true; nouveaux;) {
            std::vector<ResultatTransfert> aMontrer = resultats;
            for (std::size_t i = 0; i < options.size(); ++i)
                std::erase_if(aMontrer[i].remplacements, [&](const ValeurRemplacee& each) {
                    return !options[i].vus->insert(each).second;
                });
            const auto avant = options;
            if (!TRANSFERT_MontreRemplacements(aMontrer, options))
                return false;
            const auto choisit = [&](std::size_t i) {
                return options[i].ecartees != avant[i].ecartees ||
                       options[i].demandees != avant[i].demandees;
            };
            nouveaux = false;
            for (std::size_t i = 0; i < options.size(); ++i)
                nouveaux = nouveaux || choisit(i);
            if (nouveaux && !run(options, resultats, choisit))
                return false;
        }
        return true;
    }

    // A company whose month comes before the date of a marked record would be paid with it too
    // soon. A change without a date is for the month of the company that is furthest on.
    bool askDesSocietesEnRetard(std::vector<OptionsTransfert>& options,
                                std::vector<ResultatTransfert>& resultats)
    {
        DayNumber dernierMois = moisDeLaSource();
        for (const ResultatTransfert& resultat : resultats)
            dernierMois = std::max(dernierMois, resultat.mois.debut);
        QStringList societes;
        std::set<QString> fiches;
        std::vector<bool> enRetard(resultats.size());
        for (std::size_t i = 0; i < resultats.size(); ++i) {
            const ResultatTransfert& resultat = resultats[i];
            options[i].attendLeurMois = !options_.controleDates && !resultat.enAvance.empty();
            if (options[i].attendLeurMois)
                fiches.insert(resultat.enAvance.begin(), resultat.enAvance.end());
            for (const ValeurRemplacee& valeur : resultat.remplacements) {
                if (valeur.surDemande || resultat.mois.debut == dernierMois ||
                    !resultat.sansDate.contains(valeur.fiche))
                    continue;
                options[i].ecartees.insert(valeur.fiche);
                fiches.insert(programText(u"TRFSDA").arg(valeur.code, valeur.titre));
            }
            enRetard[i] = options[i].attendLeurMois || !options[i].ecartees.empty();
            if (enRetard[i])
                societes << resultat.societe + " (" + nomDuMois(resultat.mois) + ')';
        }
        if (societes.isEmpty())
            return true;
        if (MAIN_AfficheBoite(Boite::Avertissement,
                              programText(u"TRFRET").arg(listeAbregee(societes)),
                              listeAbregee({fiches.begin(), fiches.end()}),
                              programText(u"TRFAVA")) == Reponse::Annuler)
            return run(options, resultats, [&](std::size_t i) { return enRetard[i]; });
        for (OptionsTransfert& each : options) {
            each.attendLeurMois = false;
            each.ecartees.clear();
        }
        return true;
    }

    // A plan has none.
    DayNumber moisDeLaSource() const
    {
        return options_.cibles == CiblesTransfert::Societes &&
                       modeExecution() == ModeExecution::Normal
                   ? SocieteCourante->DonnePAI().DonneMoisDePaie().debut
                   : 0;
    }

    // One line for each target, whatever the report says of it above.
    void printBilan(const std::vector<ResultatTransfert>& resultats,
                    const std::vector<OptionsTransfert>& options)
    {
        rappel_.clear();
        TRANSFERT_ImprimeLigne({LigneDeTransfert::Cible, programText(u"TRFBIL")});
        for (std::size_t i = 0; i < resultats.size(); ++i) {
            const ResultatTransfert& resultat = resultats[i];
            const auto remarques = std::ranges::count(resultat.lignes, LigneDeTransfert::Erreur,
                                                      &LigneTransfert::genre);
            QString issue = !resultat.fait  ? programText(u"TRFECA").arg(resultat.raison)
                            : remarques > 0 ? programText(u"TRFREM").arg(remarques)
                                            : programText(u"TRFFAI");
            if (resultat.fait && !options[i].ecartees.empty())
                issue += programText(u"TRFSAU").arg(options[i].ecartees.size());
            TRANSFERT_ImprimeLigne({LigneDeTransfert::Message, resultat.societe + " : " + issue});
        }
    }

    // A line that no report takes is shown at the end.
    void TRANSFERT_ImprimeLigne(const LigneTransfert& ligne)
    {
        ligne_ = ligne;
        if (ligne.genre == LigneDeTransfert::Cible)
            cible_ = ligne.texte;
        constexpr int longestCell = 120;
        bool printed = true;
        for (const QString& partie : enLignes(ligne.texte, longestCell)) {
            printed = compteRendu_.ligne({int(ligne.genre)}, partie) && printed;
            ligne_.code.clear();
            ligne_.titre.clear();
        }
        if (!printed) {
            const QString sujet = (ligne.code.trimmed() + ' ' + ligne.titre).trimmed();
            nonImprimees_ += (sujet.isEmpty() ? ligne.texte : sujet + " : " + ligne.texte) + '\n';
        }
        // A page that starts within a category says which.
        rappel_ =
            ligne.genre == LigneDeTransfert::Categorie ? cible_ + " - " + ligne.texte : rappel_;
    }

    const std::vector<Traitement> traitements_;
    OptionsTransfert options_;
    bool imprime_ = true;
    CompteRendu compteRendu_{*this};
    Progression progression_{*this};
    LigneTransfert ligne_;
    QString cible_;
    QString rappel_;
    QString nonImprimees_;
};

} // namespace

void TRANSFERT_LanceTransfert(const DemandeTransfert& demande, CiblesTransfert cibles,
                              const SocietesDuLot& marquees)
{
    std::vector<Traitement> traitements;
    for (const SocieteMarquee& cible : marquees) {
        traitements.push_back([&demande, cible](const OptionsTransfert& options) {
            return TRANSFERT_TraiteCible(cible, demande, options);
        });
    }
    OuvreEcran(Transfert, std::make_shared<EcranTransfert>(demande, cibles, traitements));
}

void TRANSFERT_LanceDepuisLePlan(const TDescripteurBase& plan, const DemandeTransfert& demande)
{
    const Traitement traitement = [&](const OptionsTransfert& options) {
        return TRANSFERT_DepuisLePlan(plan, demande, options);
    };
    OuvreEcran(Transfert, std::make_shared<EcranTransfert>(demande, CiblesTransfert::Plans,
                                                           std::vector{traitement}));
}

void registerTransferRun()
{
    const auto open = [] { TRANSFERT_LanceTransfert({}, CiblesTransfert::Societes, {}); };
    declareScreenSample(Transfert, open);
    declareScreenSample(LignesNonImprimees, [] {
        const auto contexte = std::make_shared<ContexteStandard>();
        static QString texte;
        texte = "2300 Allocations familiales : Formule ou genre différent dans la cible";
        contexte->bind("texte", texte);
        OuvreEcran(LignesNonImprimees, contexte);
    });
}

} // namespace ravo
