// Analytic axes, and the plans whose accounts, put end to end, make those of an axis.
#include "features/company/accounting/accounting.h"

#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int traitementAxes = 560;
constexpr int traitementPlans = 561;
enum Ecran { Axes = 5610, FicheAxe, Plans, FichePlan, EditionPlans };
constexpr int champPlan = 20;
enum Message { FormeRefusee = 896, CompteTropLong = 5602, PlanInconnu };
constexpr int longestAccount = 25;
constexpr int highestPlan = 254;
constexpr int masquePlans = 3;

// --- Axes. There are eleven, from 0: they are changed, and neither created nor deleted.

class Axe : public Fiche<F_AXE> {
public:
    explicit Axe(const OptionsFiche& options) : Fiche(options)
    {
        bind("plan", plan_);
        bind("titrePlan", titrePlan_);
        onValidate(champPlan, [this](FieldCall& call) {
            const Answer answer = controlCode(call, NatureCode::PlanAnalytique);
            if (accepts(answer))
                fiche.AXE_Plans[rows_.current()] = Byte(call.value.integer());
            return answer;
        });
        onValidate(fiche.AXE_NombreDePlans, [this](FieldCall& call) {
            return call.value.integer() < 0 || call.value.integer() > std::ssize(fiche.AXE_Plans)
                       ? Answer::No
                       : Answer::YesRedisplay;
        });
        // The main axis always serves: the lines and the breakdowns that name no other use it.
        enabledIf(fiche.AXE_AxeActif, [this] { return fiche.AXE_Code != 0; });
        beforeSaving([this](CommandCall& call) { return complete() ? Check::GoOn : call.stay(); });
    }

private:
    void recordLoaded() override { setSubtitle(fiche.AXE_Intitule); }

    bool complete()
    {
        FileOwner apart;
        const auto plans = apart.files().add<F_PLAN>();
        int length = 0;
        for (int rank = 0; rank < fiche.AXE_NombreDePlans; ++rank) {
            if (!CherchePlan(plans, fiche.AXE_Plans[rank])) {
                MAIN_AfficheMessage(Boite::Information, PlanInconnu,
                                    QString::number(fiche.AXE_Plans[rank]));
                return false;
            }
            length += plans->PLAN_Format_.Longueur;
        }
        if (length > longestAccount)
            MAIN_AfficheMessage(Boite::Information, CompteTropLong,
                                QString::number(longestAccount));
        return length <= longestAccount;
    }

    Byte plan_;
    QString titrePlan_;
    MemoryRows rows_{*this, 1, [this] { return int(fiche.AXE_NombreDePlans); },
                     [this](int row) {
                         plan_ = fiche.AXE_Plans[row];
                         titrePlan_ =
                             libelleCode(NatureCode::PlanAnalytique, QString::number(plan_));
                     }};
};

struct ListeAxes : ContexteListe {
    File<F_AXE> axe = files().add<F_AXE>();

    explicit ListeAxes(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = axe, .mode = mode});
        onListCommand(Commande::Modifier, [](const OptionsFiche& options) {
            OuvreEcran(FicheAxe, std::make_shared<Axe>(options), {.workspace = true});
        });
    }
};

void manageAxes()
{
    EXECUTE2_OuvreListe<ListeAxes>(traitementAxes, Axes, ModeListe::Gestion);
}

// --- Plans

class Plan : public Fiche<F_PLAN> {
public:
    explicit Plan(const OptionsFiche& options) : Fiche(options)
    {
        enabledIf(fiche.PLAN_Code, [this] { return creating(); });
        // The accounts have the form that the plan had when they were typed.
        onField(fiche.PLAN_Format_.Forme, [this](FieldCall& call) {
            if (!call.validating())
                return creating() || !hasAccounts(fiche.PLAN_Code) ? Answer::Yes : Answer::Disabled;
            if (!call.changed())
                return Answer::Yes;
            const QString forme = call.value.text().toUpper();
            if (!setFormeDeCode(fiche.PLAN_Format_, forme)) {
                MAIN_AfficheMessage(Boite::Information, FormeRefusee);
                return Answer::No;
            }
            call.value.setText(forme);
            return Answer::YesRedisplay;
        });
    }

    static bool hasAccounts(int plan)
    {
        return anyRecord<F_CPA>([=](const F_CPA& compte) { return compte.CA_Plan == plan; });
    }

private:
    void newRecord() override
    {
        FileOwner apart;
        const auto plans = apart.files().add<F_PLAN>();
        int code = 1;
        while (code < highestPlan && CherchePlan(plans, code))
            ++code;
        fiche.PLAN_Code = Byte(code);
        fiche.PLAN_Format_ = plainCodeMask(4);
    }

    void recordLoaded() override { setSubtitle(fiche.PLAN_Intitule); }
};

bool planInUse(int plan)
{
    return plan == 0 || Plan::hasAccounts(plan) || anyRecord<F_AXE>([=](const F_AXE& axe) {
               return std::ranges::count(std::span(axe.AXE_Plans).first(axe.AXE_NombreDePlans),
                                         Byte(plan));
           });
}

struct EditionDesPlans : EditionIntervalle {
    File<F_PLAN> plans = files().add<F_PLAN>();

    EditionDesPlans()
    {
        std::vector<Borne> codes;
        for (const F_PLAN& plan : records(plans, 1))
            codes.push_back({numberCode(plan.PLAN_Code), plan.PLAN_Intitule});
        declareRange(codes, [](QString& code, const QString&) {
            int plan = code.toInt();
            const bool chosen = ChoisitPlan(plan);
            code = numberCode(plan);
            return chosen;
        });
        onLevel(0, lectureDuFichier(plans, 1,
                                    [this] { return inRange(numberCode(plans->PLAN_Code)); }));
    }

    bool composeRangs() override
    {
        setMasque(tableDesMasques, masqueDEdition(masquePlans, export_));
        return hasRecord(SPREMIERE(plans, 1)) || nothingToPrint();
    }
};

void editPlans()
{
    OuvreEcran(EditionPlans, std::make_shared<EditionDesPlans>());
}

struct ListePlans : ContexteListe {
    File<F_PLAN> plan = files().add<F_PLAN>();

    explicit ListePlans(ModeListe mode, int code = 0)
    {
        PrepareClePlan(plan, code);
        FSS_L_InitContexteListe({.fichier = plan, .mode = mode});
        FSS_L_DeclareRecherche(plan->PLAN_Code, plan->PLAN_Intitule);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            OuvreEcran(FichePlan, std::make_shared<Plan>(options), {.workspace = true});
        });
        onListCommand(Commande::Imprimer, editPlans);
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, plan,
                             {.test = [code = int(plan->PLAN_Code)] { return !planInUse(code); },
                              .testFirst = true});
        });
    }
};

void managePlans()
{
    EXECUTE2_OuvreListe<ListePlans>(traitementPlans, Plans, ModeListe::Gestion);
}

// --- The accounts of an axis

// Calls `each` with the plans of an axis and the section that the account holds of each: an open
// one is empty, or made of "?". False when the axis has none, or as soon as `each` answers false.
bool forSections(TBaseF& files, int axe, const QString& compte,
                 const std::function<bool(const F_PLAN&, const QString&)>& each)
{
    const auto axes = files.add<F_AXE>();
    const auto plans = files.add<F_PLAN>();
    PrepareCleAxe(axes, axe);
    if (!found(SCHERCHER(axes, 1)) || axes->AXE_NombreDePlans == 0)
        return false;
    qsizetype position = 0;
    for (const Byte plan : std::span(axes->AXE_Plans).first(axes->AXE_NombreDePlans)) {
        if (!CherchePlan(plans, plan))
            return false;
        const int length = plans->PLAN_Format_.Longueur;
        const QString section = compte.mid(position, length).trimmed();
        if (!each(plans, section.count(u'?') == section.size() ? QString() : section))
            return false;
        position += length;
    }
    return compte.trimmed().size() <= position;
}

// The place of each employee decides on the sections that are left open.
bool findAxisAccount(const DemandeCode& demande)
{
    const Chooser* sections = findChooser(NatureCode::CompteAnalytique);
    const auto comptes = demande.owner.files().add<F_CPA>();
    QString compte;
    QStringList titres;
    const bool known =
        forSections(demande.owner.files(), demande.type, demande.code.text(),
                    [&](const F_PLAN& plan, QString section) {
                        const int length = plan.PLAN_Format_.Longueur;
                        const bool open = section.isEmpty();
                        if (!open && !sections->cherche({.owner = demande.owner,
                                                         .nature = NatureCode::CompteAnalytique,
                                                         .code = section,
                                                         .type = plan.PLAN_Code}))
                            return false;
                        titres << (open ? "?" : comptes->CA_Intitule.text());
                        compte += open ? QString(length, u'?') : section.leftJustified(length);
                        return true;
                    });
    comptes->CA_Intitule = titres.join(" / ");
    return known && demande.code.setText(compte);
}

// One section after another.
bool chooseCompteDAxe(QString& compte, int axe)
{
    FileOwner apart;
    QString chosen;
    return forSections(apart.files(), axe, compte,
                       [&](const F_PLAN& plan, QString section) {
                           const bool answer = ChoisitCompteAnalytique(section, plan.PLAN_Code);
                           chosen += section.leftJustified(plan.PLAN_Format_.Longueur);
                           return answer;
                       }) &&
           !(compte = chosen).isEmpty();
}

} // namespace

bool ChoisitPlan(int& plan)
{
    const auto liste = chooseInList<ListePlans>(traitementPlans, Plans, ModeListe::Choix, plan);
    if (liste)
        plan = liste->plan->PLAN_Code;
    return bool(liste);
}

void registerAxesAndPlans()
{
    registerCommand({.numero = traitementAxes, .run = manageAxes});
    registerCommand({.numero = traitementPlans, .run = managePlans});
    registerChooser(NatureCode::PlanAnalytique,
                    {.cherche =
                         [](const DemandeCode& demande) {
                             const QString text = demande.code.text();
                             return CherchePlan(demande.owner.files().add<F_PLAN>(),
                                                text.isEmpty() ? int(demande.code.integer())
                                                               : text.toInt());
                         },
                     .choisit = onNumberCode([](int& plan, int) { return ChoisitPlan(plan); })});
    registerChooser(NatureCode::CompteDAxe,
                    {.cherche = findAxisAccount, .choisit = onTextCode(chooseCompteDAxe)});
    declareScreenSample(Axes, manageAxes);
    declareScreenSample(
        FicheAxe, [] { OuvreEcran(FicheAxe, std::make_shared<Axe>(OptionsFiche{.record = 1})); });
    declareScreenSample(Plans, managePlans);
    declareScreenSample(FichePlan, [] {
        OuvreEcran(FichePlan, std::make_shared<Plan>(OptionsFiche{.mode = ModeFiche::Creation}));
    });
    declareScreenSample(EditionPlans, editPlans);
}

} // namespace ravo
