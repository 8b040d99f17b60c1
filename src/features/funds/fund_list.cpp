// The list of the funds, to manage them, choose one or tick several.
#include "core/forms/marks/shared_selection.h"
#include "core/payroll/parameters/fund_dependents.h"
#include "core/platform/switches.h"
#include "core/session/reservations.h"
#include "core/session/run_mode.h"
#include "features/funds/attachments.h"
#include "features/funds/fund_record.h"
#include "features/funds/funds.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/plan_flags_column.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/screens/lists/hidden_marks.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

constexpr int reservationRubriques = 2221;
constexpr int reservationDeclarations = 2222;
enum CommandeDuPlan {
    Parametrer = 131,
    MarquerStandard = 132,
    Standard = 233,
    EffacerStandard = 237
};

struct OptionsListe {
    ModeListe mode = ModeListe::Choix;
    int code = 0;
    int plusPetit = 0;
    EnsembleMarques* marques = nullptr;
    bool inverse = false;
    bool marqueesSeules = false;
};

class ListeCaisses : public ContexteListe {
public:
    File<F_KES> caisse = files().add<F_KES>();

    explicit ListeCaisses(const OptionsListe& options) : options_(options)
    {
        PoseCleNumero(*caisse, options.code);
        FSS_L_InitContexteListe({.fichier = caisse,
                                 .mode = options.mode,
                                 .marques = options.marques,
                                 .inverse = options.inverse,
                                 .choixCoche = true});
        FSS_L_DeclareRecherche(caisse->KE_Code, caisse->KE_Intitule1);
        bind(groupeDuPlan, champDuPlan, indicateur_);
        const auto ouvre = [this](const OptionsFiche& options) {
            KES_G_OuvreCaisse(options, options_.marqueesSeules);
        };
        onListCommand(Commande::Modifier, ouvre);
        onListCommand(Commande::Imprimer, KES_E_EditeCaisses);
        if (!planEnLectureSeule()) {
            onListCommand({Commande::Creer, Commande::Dupliquer}, ouvre);
            onListCommand(Commande::Supprimer, [this] { remove(); });
        }
        declarePlanCommands();
    }

    void init() override
    {
        ContexteListe::init();
        if (maintenanceDuPlan() || diagnosticMode())
            addColonneDuPlan(*this);
        const bool plan = modeExecution() == ModeExecution::PlanStandard;
        MENU_RetireCommande(!plan, Parametrer);
        MENU_RetireCommande(!plan || !options_.marques, MarquerStandard);
        for (const int commande : {Standard, EffacerStandard})
            MENU_RetireCommande(!maintenanceDuPlan(), commande);
    }

private:
    bool isStandard() const { return caisse->ZR_KE_FlagInfosGenerales & IndicateurPlan::Standard; }

    RowAnswer acceptLigne() override
    {
        if (caisse->KE_Code < options_.plusPetit)
            return RowAnswer::Stop;
        return acceptIf(
            !(caisse->ZR_KE_FlagInfosGenerales & IndicateurPlan::CodeReserve) &&
            (!options_.marqueesSeules || options_.marques->contains(caisse.recordNumber())));
    }

    bool prepareCle(Bord bord) override
    {
        PoseCleNumero(*caisse, bord == Bord::Debut ? options_.plusPetit : plusGrandCodeCaisse);
        return true;
    }

    void loadLigne() override { indicateur_ = isStandard() ? "N" : ""; }

    void ligneChoisie() override { MENU_CocheCommande(isStandard(), Standard); }

    void remove()
    {
        const Reservation rubriques = ReserveTraitement(reservationRubriques);
        if (!rubriques)
            return GBITMAP_VideSelection(*this);
        const Reservation declarations = ReserveTraitement(reservationDeclarations);
        if (!declarations)
            return GBITMAP_VideSelection(*this);
        const int code = caisse->KE_Code;
        const RecordNumber position = caisse.recordNumber();
        deleteFiche(*this, caisse,
                    {.test = [=] { return !rattachementsUtilises(code); },
                     .end = [=, this] { SELECT_RetireMarque(options_.marques, position); },
                     .reserve = [] { return ReserveTraitementListe(2000); },
                     .designation = QString("%1 - %2").arg(code).arg(caisse->KE_Intitule1.text())});
    }

    void declarePlanCommands()
    {
        onListCommand(Parametrer,
                      [](const OptionsFiche& options) { KES_G_OuvreCaisse(options, true); });
        onListCommand(MarquerStandard, [this] {
            for ([[maybe_unused]] const F_KES& each : records(caisse, 1)) {
                if (isStandard())
                    markLigne(true);
            }
        });
        onListCommand(Standard, Needs::Marks, [this] {
            const EnsembleMarques chosen = marquesOuSelection(*this, options_.marques);
            basculeIndicateur(caisse, &F_KES::ZR_KE_FlagInfosGenerales, IndicateurPlan::Standard,
                              &chosen);
        });
        onListCommand(EffacerStandard, [this] {
            setIndicateur(caisse, &F_KES::ZR_KE_FlagInfosGenerales, IndicateurPlan::Standard, false,
                          [this] { return isStandard(); });
        });
        needRightOf(Commande::Modifier, {Parametrer, Standard, EffacerStandard});
    }

    OptionsListe options_;
    QString indicateur_;
};

void onFirstFund(const std::function<void(FicheCaisse&)>& then)
{
    const auto premiere = openFile<F_KES>();
    SPREMIERE(premiere, 1);
    FicheCaisse fiche({.record = premiere.recordNumber()});
    then(fiche);
}

} // namespace

void KES_L_GereCaisses()
{
    EXECUTE2_OuvreListe<ListeCaisses>(traitementCaisses, EcranCaisses::Liste,
                                      OptionsListe{.mode = ModeListe::Gestion});
}

bool KES_L_ChoisitCaisse(int& code, int plusPetit)
{
    const auto liste = chooseInList<ListeCaisses>(
        traitementCaisses, EcranCaisses::Choix, OptionsListe{.code = code, .plusPetit = plusPetit});
    if (liste)
        code = liste->caisse->KE_Code;
    return bool(liste);
}

bool KES_L_ChoisitCaisse(EnsembleMarques& marques, int ecran, bool marqueesSeules)
{
    const OptionsListe options{.marques = &marques,
                               .inverse = ecran == EcranCaisses::MarquesInversees,
                               .marqueesSeules = marqueesSeules};
    return bool(chooseInList<ListeCaisses>(traitementCaisses, ecran, options));
}

Answer KES_ControleCaisse(FieldCall& call, bool interactif)
{
    int code = int(call.value.integer());
    const bool unknown = call.validating() && code != 0 && !readCaisse(code);
    if (interactif || !unknown) {
        const Answer answer = controlCode(call, NatureCode::Caisse);
        // Whoever gives up the creation of an unknown fund keeps the former one.
        return unknown && call.value.integer() == 0 ? Answer::No : answer;
    }
    return KES_L_ChoisitCaisse(code) && call.value.setNumber(code) ? Answer::YesRedisplay
                                                                   : Answer::No;
}

void declareFundSamples()
{
    using namespace EcranCaisses;
    declareScreenSample(Liste, KES_L_GereCaisses);
    declareScreenSample(Choix, [] {
        int code = 0;
        KES_L_ChoisitCaisse(code);
    });
    for (const int ecran : {Marques, MarquesInversees})
        declareScreenSample(ecran, [=] {
            EnsembleMarques marques;
            KES_L_ChoisitCaisse(marques, ecran);
        });
    declareScreenSample(Edition, KES_E_EditeCaisses);
    declareScreenSample(EcranCaisses::Fiche, [] {
        const auto premiere = openFile<F_KES>();
        SPREMIERE(premiere, 1);
        KES_G_OuvreCaisse({.record = premiere.recordNumber()});
    });
    for (const int ecran : FicheCaisse::sousEcrans)
        declareScreenSample(ecran, [=] {
            onFirstFund([=](FicheCaisse& fiche) { WINSTD_OuvreEcranStandard(fiche, ecran); });
        });
}

} // namespace ravo
