// The company's provident contracts: their list, their form and their print.
#include "core/datamodel/helpers/modification_stamp.h"
#include "core/forms/pushed_end.h"
#include "core/runtime/interaction.h"
#include "core/runtime/system_record.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "features/employees/provident/provident_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {
namespace {

constexpr int traitement = 410;
// No employee record may be open meanwhile.
constexpr int traitementExclusif = 2220;
constexpr Byte codeReserve = 0x01;
constexpr int groupeLibelles = 202;
constexpr int messageRienAImprimer = 931;

enum Ecran { Liste = 948, Propagation = 1207, FicheContrat = 1208, Edition = 1211 };

void bindLabels(ContexteEcran& contexte, F_PREVOYANCE& contrat)
{
    bindContractLabels(contexte, groupeLibelles, [&contrat]() -> TermesAffiches {
        return {contrat.CP_Code, contrat.CP_Caisse, contrat.CP_NatureDuContrat, contrat.CP_Base};
    });
}

class Contrat : public FicheCodee<F_PREVOYANCE> {
public:
    Contrat(const OptionsFiche& options, Reservation reservation)
        : FicheCodee(options, [](F_PREVOYANCE& fiche) { return ValueRef(fiche.CP_Code); }, {}),
          reservation_(std::move(reservation))
    {
        constexpr int selonNature = 9;
        constexpr int groupePropagation = 203;
        bindLabels(*this, fiche);
        bind(groupePropagation, 1, dateEffet_);

        onValidate(fiche.CP_DebutContrat, [this, poussee = PushedEnd()](FieldCall& call) mutable {
            // One that has no end keeps none.
            if (call.changed() && fiche.CP_FinContrat != 0)
                poussee.follow(typedDate(call), fiche.CP_FinContrat);
            return redisplayIfChanged(call);
        });
        onValidate(fiche.CP_FinContrat, [this](FieldCall& call) {
            return yesIf(dateInOrder(typedDate(call), fiche.CP_DebutContrat));
        });
        onValidate(fiche.CP_Caisse, [](FieldCall& call) {
            return saisieCaisse(call) ? Answer::YesRedisplay : Answer::No;
        });
        onField(fiche.CP_Base, [this](FieldCall& call) {
            const Answer answer = PREVOYANCE_ChampBase(call, fiche.CP_NatureDuContrat);
            return aUneBase() ? answer : Answer::Disabled;
        });
        onValidate(fiche.CP_NatureDuContrat,
                   [this](FieldCall& call) { return changeDeNature(call); });
        enabledIf(selonNature, [this] { return aUneBase(); });

        FIN_STD_FixeProcsEnregistrement([this] { return askPropagation(); });
        whileSaving([this] { return propage(); });
    }

private:
    enum Reporter { AvecHistorique = 15, SansHistorique = 21, Non = 16 };

    bool aUneBase() const { return fiche.CP_NatureDuContrat != NatureRetraiteSupplementaire; }

    void beforeWrite() override
    {
        FicheCodee::beforeWrite();
        fiche.CP_ModiFiche_ = modificationActuelle();
    }

    void newRecord() override
    {
        FicheCodee::newRecord();
        fiche.CP_AdherentALaDADSU = 1;
        fiche.CP_Base = basePrevoyanceParDefaut;
    }

    void recordLoaded() override
    {
        avant_ = fiche;
        setSubtitle(fiche.CP_Code);
    }

    // The mark is only on the stub that reserves the code.
    Answer saisieDuCode(FieldCall& call) override
    {
        const Byte marques = fiche.ZR_CP_InfosGenerales;
        fiche.ZR_CP_InfosGenerales |= codeReserve;
        const Answer answer = FicheCodee::saisieDuCode(call);
        fiche.ZR_CP_InfosGenerales = marques;
        return answer;
    }

    Answer changeDeNature(const FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        fiche.CP_Base = basePrevoyanceParDefaut;
        if (call.value.integer() == NatureRetraiteSupplementaire) {
            fiche.CP_Base.clear();
            fiche.CP_CodeOption.clear();
            fiche.CP_CodePopulation.clear();
        }
        return Answer::YesRedisplay;
    }

    bool askPropagation()
    {
        onValidate(dateEffet_, [](FieldCall& call) { return yesIf(call.value.integer() != 0); });
        reporter_ = !creating() && termesDifferents(avant_, fiche)
                        ? WINSTD_OuvreEcranStandard(*this, Propagation)
                        : Non;
        return true;
    }

    bool propage() const
    {
        if (reporter_ != AvecHistorique && reporter_ != SansHistorique)
            return true;
        const Sablier sablier;
        return propageContrat(avant_, fiche,
                              reporter_ == AvecHistorique ? std::optional(dateEffet_.get())
                                                          : std::nullopt);
    }

    const Reservation reservation_;
    F_PREVOYANCE avant_;
    Day dateEffet_ = DonneDateDeTravail();
    int reporter_ = Non;
};

void PREVOYANCE_GereContrat(const OptionsFiche& options)
{
    // Who only looks changes nothing under the open employees.
    Reservation reservation =
        options.consultation ? Reservation() : ReserveTraitement(traitementExclusif);
    if (!options.consultation && !reservation)
        return;
    openFiche<Contrat>(FicheContrat, options, std::move(reservation));
}

class EditionContrats : public EditionIntervalle {
public:
    EditionContrats()
    {
        std::vector<Borne> codes;
        for (const F_PREVOYANCE& contrat : records(contrats_, 1))
            codes.push_back({contrat.CP_Code, contrat.CP_Intitule});
        declareRange(
            codes, [](QString& code, const QString&) { return ChoisitHistoriquePrevoyance(code); });
        bind(groupeOptions, 20, natures_[0]);
        bind(groupeOptions, 21, natures_[1]);
        bindLabels(*this, *contrats_);
        onLevel(0, lectureDuFichier(contrats_, 1, [this] { return retenu(); }));
    }

private:
    bool retenu() const
    {
        const std::size_t nature = contrats_->CP_NatureDuContrat;
        return inRange(contrats_->CP_Code) && nature < natures_.size() && natures_[nature] &&
               !(contrats_->ZR_CP_InfosGenerales & codeReserve);
    }

    bool composeRangs() override
    {
        constexpr int masqueListe = 49, masqueExport = 50;
        setMasque(4, export_ ? masqueExport : masqueListe);
        if (ChercheFicheFiltree(contrats_, 1, true, [this] { return retenu(); }))
            return true;
        MAIN_AfficheMessage(Boite::Information, messageRienAImprimer);
        return false;
    }

    const File<F_PREVOYANCE> contrats_ = files().add<F_PREVOYANCE>();
    std::array<bool, 2> natures_{true, true};
};

struct ListeContrats : ContexteListe {
    File<F_PREVOYANCE> contrat = files().add<F_PREVOYANCE>();

    explicit ListeContrats(ModeListe mode, const QString& code = {})
    {
        PrepareClePrevoyance(contrat, code);
        FSS_L_InitContexteListe({.fichier = contrat, .mode = mode});
        FSS_L_DeclareRecherche(contrat->CP_Code, contrat->CP_Intitule);
        bindLabels(*this, *contrat);
        onListCommand({Commande::Creer, Commande::Modifier}, PREVOYANCE_GereContrat);
        onListCommand(Commande::Imprimer, PREVOYANCE_EditeContrats);
        onListCommand(Commande::Supprimer, [this] { deleteFiche(*this, contrat); });
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(!(contrat->ZR_CP_InfosGenerales & codeReserve));
    }
};

} // namespace

void PREVOYANCE_GereContrats()
{
    EXECUTE2_OuvreListe<ListeContrats>(traitement, Liste, ModeListe::Gestion);
}

bool ChoisitHistoriquePrevoyance(QString& code)
{
    const auto liste = chooseInList<ListeContrats>(traitement, Liste, ModeListe::Choix, code);
    if (liste)
        code = liste->contrat->CP_Code;
    return bool(liste);
}

void PREVOYANCE_EditeContrats()
{
    OuvreEcran(Edition, std::make_shared<EditionContrats>());
}

void registerProvidentContracts()
{
    registerCommand({.numero = traitement, .run = PREVOYANCE_GereContrats});
    registerChooser(
        NatureCode::ContratPrevoyance,
        {.cherche =
             [](const DemandeCode& demande) {
                 const auto contrat = demande.owner.files().add<F_PREVOYANCE>();
                 PrepareClePrevoyance(contrat, demande.code.text());
                 return found(SCHERCHER(contrat, 1)) && takeSpelling(demande, contrat->CP_Code);
             },
         .choisit =
             onTextCode([](QString& code, int) { return ChoisitHistoriquePrevoyance(code); })});
    declareScreenSample(Liste, PREVOYANCE_GereContrats);
    declareScreenSample(FicheContrat,
                        [] { PREVOYANCE_GereContrat({.mode = ModeFiche::Creation}); });
    declareSubScreenSample(Propagation, FicheContrat);
    declareScreenSample(Edition, PREVOYANCE_EditeContrats);
}

} // namespace ravo
