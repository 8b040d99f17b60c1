// The provident page of the employee record, and the form of his copy of a contract.
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/employees/provident/provident_screens.h"
#include "features/employees/record/employee_entry.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/record_extensions.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

using Copie = F_PREVOYANCESALARIE;

constexpr int ecranEffet = 1168;
constexpr int ecranCopie = 1209;
constexpr int groupeLibelles = 221;
constexpr int groupeCopie = 222;
constexpr int messageDejaAffilie = 933;
constexpr int messageRetirerContrat = 934;

void bindCopy(ContexteEcran& contexte, Copie& copie)
{
    contexte.bindGroup(groupeCopie,
                       [&copie](int n) { return PREVOYANCESALARIE_ResoutChamp(copie, n); });
    bindContractLabels(contexte, groupeLibelles, [&copie]() -> TermesAffiches {
        return {copie.CP_Code, copie.PS_Caisse, copie.PS_NatureDuContrat, copie.PS_Base};
    });
}

// None when the user wants no history.
std::optional<EffetPrevoyance> askEffet(const F_RENSSAL& personnel)
{
    EffetPrevoyance effet{HST_DonneDateEffet(personnel)};
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(groupeLibelles, 1, effet.date);
    contexte->bind(groupeLibelles, 2, effet.motif);
    contexte->onValidate(effet.date,
                         [](FieldCall& call) { return yesIf(call.value.integer() != 0); });
    const bool voulu = OuvreEcran(ecranEffet, contexte, {.alwaysModal = true}) == Commande::Valider;
    return voulu ? std::optional(effet) : std::nullopt;
}

bool reportUnless(bool done)
{
    if (!done)
        MAIN_AfficheBoite(Boite::Fiche, programText(u"FSSECR"));
    return done;
}

class FicheCopie : public ContexteStandard {
public:
    struct Usage {
        bool adding; // its contract may be chosen
        bool modifiable = true;
        std::vector<Copie> deja = {}; // those that it must not double
        std::function<bool(const Copie&)> enregistre;
    };

    FicheCopie(const Copie& copie, Usage usage)
        : usage_(std::move(usage)), avant_(copie), copie_(copie)
    {
        readOnly_ = !usage_.modifiable;
        bindCopy(*this, copie_);
        onField(copie_.CP_Code, [this](FieldCall& call) { return PREVOYANCE_ChampContrat(call); });
        onField(Terme, [this](FieldCall& call) { return PREVOYANCE_ChampCopie(call); });

        FIN_STD_DeclareCommande(Enregistrer, [this] { return save(); });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] { return close(); });
        FIN_STD_DeclareCommande(SuivreLeContrat, [this] {
            if (const auto contrat = readContratPrevoyance(copie_.CP_Code))
                takeOverContrat(*contrat, copie_);
            return ScreenAnswer::Redisplay;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        ecran().FixeEnConsultation(readOnly_);
        SUNT_ActiveBouton(!readOnly_, Enregistrer);
    }

private:
    static constexpr int Terme = 28;
    enum Bouton { Enregistrer = 230, SuivreLeContrat = 232 };
    enum Champ {
        Debut = 3,
        Fin = 4,
        Reference = 5,
        Caisse = 6,
        Base = 7,
        NatureBase = 13,
        Unite = 14,
        Nature = 15,
        Option = 16,
        Population = 17,
        Adultes = 18,
        Autres = 19,
    };
    static constexpr int pourLaPrevoyanceSeule[] = {NatureBase, Option, Population, Adultes,
                                                    Autres};

    bool modified() const { return !copie_.CP_Code.isBlank() && copie_ != avant_; }

    Answer PREVOYANCE_ChampContrat(FieldCall& call)
    {
        if (!call.validating()) {
            SUNT_ActiveBouton(copie_.PS_ContratIndiv && !readOnly_, SuivreLeContrat);
            return usage_.adding ? Answer::Yes : Answer::Disabled;
        }
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        const std::optional<F_PREVOYANCE> contrat = saisieContratPrevoyance(call);
        if (!contrat)
            return Answer::No;
        if (std::ranges::count(usage_.deja, contrat->CP_Code, &Copie::CP_Code) != 0) {
            MAIN_AfficheMessage(Boite::Information, messageDejaAffilie);
            return Answer::No;
        }
        takeOverContrat(*contrat, copie_);
        copie_.PS_Population = contrat->CP_Population; // his own from then on
        return Answer::YesRedisplay;
    }

    Answer PREVOYANCE_ChampCopie(FieldCall& call)
    {
        const int champ = call.field.CodeChamp;
        if (champ == Base && !call.validating())
            PREVOYANCE_ChampBase(call, copie_.PS_NatureDuContrat);
        if (!call.validating()) {
            const bool sansObjet = copie_.PS_NatureDuContrat == NatureRetraiteSupplementaire &&
                                   std::ranges::count(pourLaPrevoyanceSeule, champ) != 0;
            return sansObjet ? Answer::Disabled : Answer::Yes;
        }
        if (!accepts(check(call)))
            return Answer::No;
        if (champ == Nature && call.changed())
            changeDeNature(int(call.value.integer()));
        if (call.changed() && champ <= Population && departsFromContract(call))
            copie_.PS_ContratIndiv = 1;
        return Answer::YesRedisplay;
    }

    void changeDeNature(int nature)
    {
        copie_.PS_Base = basePrevoyanceSelon(nature);
        if (nature == NatureRetraiteSupplementaire) {
            for (const int champ : pourLaPrevoyanceSeule)
                PREVOYANCESALARIE_ResoutChamp(copie_, champ).clear();
        }
    }

    Answer check(FieldCall& call) const
    {
        switch (call.field.CodeChamp) {
        case Fin:
            return yesIf(dateInOrder(typedDate(call), copie_.PS_DebutContrat));
        case Caisse:
            return yesIf(saisieCaisse(call).has_value());
        case Base:
            return PREVOYANCE_ChampBase(call, copie_.PS_NatureDuContrat);
        default:
            return Answer::Yes;
        }
    }

    bool departsFromContract(const FieldCall& call) const
    {
        Copie conforme;
        takeOverContrat(readContratPrevoyance(copie_.CP_Code).value_or(F_PREVOYANCE()), conforme);
        const ValueRef terme = PREVOYANCESALARIE_ResoutChamp(conforme, call.field.CodeChamp);
        return terme.isText() ? terme.text().trimmed() != call.value.text().trimmed()
                              : terme.integer() != call.value.integer();
    }

    ScreenAnswer save()
    {
        if (copie_.CP_Code.isBlank()) {
            MAIN_AfficheMessage(Boite::Information, MessageStandard::ContratObligatoire);
            return ScreenAnswer::FirstField;
        }
        if (readOnly_ || !modified())
            return ScreenAnswer::Close;
        return usage_.enregistre(copie_) ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    ScreenAnswer close()
    {
        const int reponse =
            modified() ? MAIN_AfficheBoite(Boite::Enregistrer) : Reponse::Abandonner;
        if (reponse == Reponse::Enregistrer)
            return save();
        return reponse == Reponse::Annuler ? ScreenAnswer::Stay : ScreenAnswer::Close;
    }

    const Usage usage_;
    const Copie avant_;
    Copie copie_;
};

void openCopie(const Copie& copie, FicheCopie::Usage usage)
{
    OuvreEcran(ecranCopie, std::make_shared<FicheCopie>(copie, std::move(usage)),
               {.alwaysModal = true});
}

class PagePrevoyance : public ExtensionFiche {
public:
    PagePrevoyance(ContexteFiche& fiche, F_RENSSAL& personnel)
        : fiche_(fiche), personnel_(personnel), contrats_(personnel)
    {
        constexpr int fonctionListe = 25;
        MemoryRows& liste = MemoryRows::declare(fiche, numeroListe, lignes_,
                                                [this](const Copie& ligne) { ligne_ = ligne; });
        liste.beforeFill = [this] { lignes_ = contrats_.contrats(); };
        liste.onSelection = [this] { PREVOYANCE_LigneListe(); };
        fiche.onValidate(fonctionListe, [this](FieldCall& call) {
            return PREVOYANCE_CommandeListe(call.command);
        });
        bindCopy(fiche, ligne_);
        declareCasesRattachement(fiche, personnel, [this] { return modifiable(); });
    }

    void recordLoaded() override { saved(); }
    bool modified() const override { return contrats_.modifies(); }
    bool commit() override { return contrats_.PREVOYANCE_ValideContrats(false); }
    void saved() override { contrats_.forget(); }
    bool rollback() override
    {
        contrats_.forget();
        return contrats_.PREVOYANCE_ValideContrats(true);
    }

private:
    static constexpr int numeroListe = 12;

    bool modifiable() const { return fiche_.FIN_STD_FicheModifiable(); }

    void PREVOYANCE_LigneListe()
    {
        SUNT_ActiveBouton(modifiable(), Commande::Creer);
        SUNT_ActiveBouton(!lignes_.empty(), Commande::Modifier);
        SUNT_ActiveBouton(modifiable() && !lignes_.empty(), Commande::Supprimer);
        activateCasesRattachement(modifiable());
    }

    Answer PREVOYANCE_CommandeListe(int commande)
    {
        const Copie choisie = ligne_;
        if (commande == Commande::Creer && modifiable()) {
            Copie nouvelle;
            nouvelle.PS_NbEnfantCouvert = personnel_.FP_Famille_.NbEnfants;
            open(nouvelle);
        } else if (commande == Commande::Modifier && !lignes_.empty()) {
            open(choisie);
        } else if (commande == Commande::Supprimer && !lignes_.empty() && modifiable()) {
            if (MAIN_AfficheMessage(Boite::Question, messageRetirerContrat,
                                    choisie.CP_Code.text().trimmed()) == Reponse::Oui)
                reportUnless(contrats_.remove(choisie, askEffet(personnel_)));
        } else {
            return Answer::Yes;
        }
        return Answer::YesRedisplay;
    }

    // A copy with no code is a new one.
    void open(const Copie& avant)
    {
        const bool adding = avant.CP_Code.isBlank();
        const auto enregistre = [&](const Copie& copie) {
            return reportUnless(adding ? contrats_.add(copie)
                                       : contrats_.modify(avant, copie, askEffet(personnel_)));
        };
        openCopie(avant, {adding, modifiable(), contrats_.contrats(), enregistre});
    }

    ContexteFiche& fiche_;
    const F_RENSSAL& personnel_;
    ContratsDuSalarie contrats_;
    std::vector<Copie> lignes_;
    Copie ligne_;
};

} // namespace

void PREVOYANCE_SaisitContrat(F_PREVOYANCESALARIE& contrat)
{
    openCopie(contrat, {.adding = true, .enregistre = [&contrat](const Copie& saisie) {
                            contrat = saisie;
                            return true;
                        }});
}

void registerProvidentPage()
{
    addRecordExtension(
        "prevoyance",
        [](ContexteFiche& fiche, F_RENSSAL& personnel) {
            return std::make_unique<PagePrevoyance>(fiche, personnel);
        },
        PageSalarie::Prevoyance);

    declareScreenSample(ecranEffet, [] { askEffet({}); });
    declareScreenSample(ecranCopie, [] {
        Copie copie;
        PREVOYANCE_SaisitContrat(copie);
    });
}

} // namespace ravo
