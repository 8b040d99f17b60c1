// Runs a transfer, target after target, and writes its report as it goes.
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/parameters/transfer/transfer_screens.h"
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
        if (imprime_ &&
            compteRendu_.open(LibelleCodeI(tableDuMasque, 1)) == ResultatEdition::NonLancee)
            return ScreenAnswer::Stay;
        int faits = 0;
        progression_.pendant([&] {
            for (const Traitement& traitement : traitements_) {
                if (!progression_.avance(faits, int(traitements_.size())))
                    break;
                for (const LigneTransfert& ligne : traitement(options_).lignes)
                    TRANSFERT_ImprimeLigne(ligne);
                ++faits;
            }
        });
        rappel_.clear();
        compteRendu_.finish();
        if (!nonImprimees_.isEmpty())
            WINSTD_OuvreEcranStandard(*this, LignesNonImprimees);
        return ScreenAnswer::Close;
    }

    // A line that no report takes is shown at the end.
    void TRANSFERT_ImprimeLigne(const LigneTransfert& ligne)
    {
        ligne_ = ligne;
        if (ligne.genre == LigneDeTransfert::Cible)
            cible_ = ligne.texte;
        if (!compteRendu_.ligne({int(ligne.genre)}, ligne.texte)) {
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
    const Traitement traitement = [&](const OptionsTransfert&) {
        return TRANSFERT_DepuisLePlan(plan, demande);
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
