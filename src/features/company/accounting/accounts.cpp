// The three charts of accounts. They differ by what a record holds and by who uses it.
#include "features/company/accounting/accounting.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ANA.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/accounting_entries.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/input_masks.h"
#include "core/payroll/accounting/account_titles.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

enum Ecran { Generaux = 5600, General, Analytiques, Analytique, Auxiliaire, Edition };
constexpr int ecranAuxiliaires = 230;

// What tells the charts apart. `type` is the plan of an analytic account, and 0 elsewhere.
template <typename R>
struct Chart;

template <>
struct Chart<F_CPG> {
    static constexpr int commande = 180, liste = Generaux, fiche = General, masque = 0;
    static constexpr int zone = NumeroMasque::CompteGeneral;

    static ValueRef code(F_CPG& compte) { return compte.CG_Compte; }
    static QString intitule(const F_CPG& compte) { return compte.CG_Intitule; }
    static bool belongs(const F_CPG&, int) { return true; }
    static void prepare(F_CPG& compte, const QString& code, int) { PrepareCleCompte(compte, code); }

    static bool inUse(const F_CPG& compte)
    {
        const auto& code = compte.CG_Compte;
        const F_PAI& paie = parametresPaie();
        return paie.PP_CollectifSalarie == code || paie.PP_GeneralAttente == code ||
               anyRecord<F_ECR>([&](const F_ECR& each) { return each.EG_CompteGeneral == code; }) ||
               anyRecord<F_CPX>([&](const F_CPX& each) { return each.CX_Collectif == code; });
    }
};

template <>
struct Chart<F_CPX> {
    static constexpr int commande = 181, liste = ecranAuxiliaires, fiche = Auxiliaire, masque = 1;
    static constexpr int zone = NumeroMasque::CompteAuxiliaire;

    static ValueRef code(F_CPX& compte) { return compte.CX_Compte; }
    static QString intitule(const F_CPX& compte) { return compte.CX_Intitule; }
    static bool belongs(const F_CPX&, int) { return true; }
    static void prepare(F_CPX& compte, const QString& code, int) { PrepareCleCompte(compte, code); }

    static bool inUse(const F_CPX& compte)
    {
        const auto& code = compte.CX_Compte;
        return anyRecord<F_ECR>([&](const F_ECR& each) { return each.CX_Compte == code; }) ||
               anyRecord<F_RENSSAL>([&](const F_RENSSAL& each) {
                   return each.FP_Salaire_.CompteAuxiliaire == code;
               });
    }
};

template <>
struct Chart<F_CPA> {
    static constexpr int commande = 182, liste = Analytiques, fiche = Analytique, masque = 2;
    static constexpr int zone = NumeroMasque::CompteAnalytique;

    static ValueRef code(F_CPA& compte) { return compte.CA_Compte; }
    static QString intitule(const F_CPA& compte) { return compte.CA_Intitule; }
    static bool belongs(const F_CPA& compte, int plan) { return compte.CA_Plan == plan; }
    static void prepare(F_CPA& compte, const QString& code, int plan)
    {
        PrepareCleCompteAnalytique(compte, plan, code);
    }

    static bool inUse(const F_CPA& compte)
    {
        const auto& code = compte.CA_Compte;
        const auto receives = [&](const auto& each) { return each.VA_CptAnalytique == code; };
        return (compte.CA_Plan == 0 &&
                parametresPaie().PP_AnalytiqueAttente.text() == code.text()) ||
               anyRecord<F_ANA>([&](const F_ANA& each) { return each.CA_Compte == code; }) ||
               anyRecord<F_VAN>(receives) || anyRecord<F_HVAN>(receives);
    }
};

constexpr int allPlans = -1;

template <typename R>
class FicheCompte : public FicheCodee<R> {
protected:
    FicheCompte(const OptionsFiche& options, const QString& code)
        : FicheCodee<R>(options, Chart<R>::code, code)
    {
    }

    void recordLoaded() override
    {
        this->setSubtitle(Chart<R>::code(this->fiche).text().trimmed());
    }
};

// A collective account takes the entries of auxiliary accounts, and an analytic one is broken down.
class CompteGeneral : public FicheCompte<F_CPG> {
public:
    explicit CompteGeneral(const OptionsFiche& options, const QString& code = {}, int = 0)
        : FicheCompte(options, code)
    {
        bind("nature", nature_);
        onValidate(FieldKey::value(nature_), [this](FieldCall& call) {
            fiche.ZR_CG_Caracteristique = Byte((fiche.ZR_CG_Caracteristique & 0x3F) |
                                               QList{0, 0x80, 0x40}[int(call.value.integer())]);
            return Answer::Yes;
        });
    }

private:
    void showRecord() override
    {
        nature_ = fiche.ZR_CG_Caracteristique & CompteCollectif     ? 1
                  : fiche.ZR_CG_Caracteristique & CompteAAnalytique ? 2
                                                                    : 0;
    }

    int nature_ = 0;
};

class CompteAuxiliaire : public FicheCompte<F_CPX> {
public:
    explicit CompteAuxiliaire(const OptionsFiche& options, const QString& code = {}, int = 0,
                              QString intitule = {}, QString collectif = {})
        : FicheCompte(options, code), intitule_(std::move(intitule)),
          collectif_(std::move(collectif))
    {
        bind("titreCollectif", titreCollectif_);
        onField(fiche.CX_Collectif,
                {.display =
                     [this](FieldCall&) {
                         titreCollectif_ =
                             libelleCode(NatureCode::CompteGeneral, fiche.CX_Collectif);
                         return Answer::Yes;
                     },
                 .validate =
                     [](FieldCall& call) { return controlCode(call, NatureCode::CompteGeneral); }});
    }

private:
    void newRecord() override
    {
        FicheCompte::newRecord();
        fiche.CX_Intitule = intitule_;
        fiche.CX_IntituleAbrege = intituleAbrege(intitule_);
        fiche.CX_Collectif =
            collectif_.isEmpty() ? parametresPaie().PP_CollectifSalarie.text() : collectif_;
    }

    const QString intitule_;
    const QString collectif_;
    QString titreCollectif_;
};

class CompteAnalytique : public FicheCompte<F_CPA> {
public:
    explicit CompteAnalytique(const OptionsFiche& options, const QString& code = {}, int plan = 0)
        : FicheCompte(options, code), plan_(std::max(plan, 0))
    {
        bind("titrePlan", titrePlan_);
        onField(fiche.CA_Plan,
                {.display =
                     [this](FieldCall&) {
                         titrePlan_ = libelleCode(NatureCode::PlanAnalytique,
                                                  QString::number(fiche.CA_Plan));
                         return creating() && !codeReserved() ? Answer::Yes : Answer::Disabled;
                     },
                 .enter = [this](FieldCall&) { return yesIf(creating() && !codeReserved()); },
                 .validate =
                     [](FieldCall& call) {
                         const Answer answer = controlCode(call, NatureCode::PlanAnalytique);
                         return answer == Answer::Yes ? Answer::YesRedisplay : answer;
                     }});
    }

private:
    Answer saisieDuCode(FieldCall& call) override
    {
        if (call.displaying()) {
            definitMasqueDesSections(fiche.CA_Plan);
            ReformateChamp(call.field);
        }
        return FicheCompte::saisieDuCode(call);
    }

    void newRecord() override
    {
        FicheCompte::newRecord();
        fiche.CA_Plan = Byte(plan_);
    }

    const int plan_;
    QString titrePlan_;
};

template <typename R>
struct FicheOf;
template <>
struct FicheOf<F_CPG> {
    using Type = CompteGeneral;
};
template <>
struct FicheOf<F_CPX> {
    using Type = CompteAuxiliaire;
};
template <>
struct FicheOf<F_CPA> {
    using Type = CompteAnalytique;
};

template <typename R>
class EditionComptes : public EditionIntervalle {
public:
    EditionComptes()
    {
        std::vector<Borne> codes;
        for (R& compte : records(comptes_, 1))
            codes.push_back({Chart<R>::code(compte).text(), Chart<R>::intitule(compte)});
        std::ranges::stable_sort(codes, codeBefore, &Borne::code);
        declareRange(codes, [](QString& code, const QString&) {
            if constexpr (std::same_as<R, F_CPG>)
                return ChoisitCompteGeneral(code);
            else if constexpr (std::same_as<R, F_CPX>)
                return ChoisitCompteAuxiliaire(code);
            else
                return ChoisitCompteAnalytique(code, allPlans);
        });
        onLevel(0, lectureDuFichier(comptes_, 1,
                                    [this] { return inRange(Chart<R>::code(*comptes_).text()); }));
    }

private:
    bool composeRangs() override
    {
        setMasque(tableDesMasques, masqueDEdition(Chart<R>::masque, export_));
        return hasRecord(SPREMIERE(comptes_, 1)) || nothingToPrint();
    }

    File<R> comptes_ = files().add<R>();
};

template <typename R>
void editComptes()
{
    OuvreEcran(Edition, std::make_shared<EditionComptes<R>>());
}

template <typename R>
class ListeComptes : public ContexteListe {
public:
    File<R> compte = files().add<R>();

    explicit ListeComptes(ModeListe mode, const QString& code = {}, int plan = allPlans)
        : plan_(plan)
    {
        Chart<R>::prepare(compte, code, std::max(plan, 0));
        if (plan > 0)
            setSubtitle(libelleCode(NatureCode::PlanAnalytique, QString::number(plan)));
        bind("plan", titrePlan_);
        FSS_L_InitContexteListe({.fichier = compte, .mode = mode});
        FSS_L_DeclareRecherche(Chart<R>::code(*compte), titleOf(*compte));
        onListCommand(Commande::Creer, [this](const OptionsFiche& options) {
            openFiche<typename FicheOf<R>::Type>(Chart<R>::fiche, options, QString(), plan_);
        });
        onListCommand(Commande::Modifier, [](const OptionsFiche& options) {
            openFiche<typename FicheOf<R>::Type>(Chart<R>::fiche, options);
        });
        onListCommand(Commande::Imprimer, editComptes<R>);
        onListCommand(Commande::Supprimer, [this] {
            const R removed = *compte;
            FSS_S_OuvreFiche(
                *this, compte,
                {.test = [=] { return !Chart<R>::inUse(removed); }, .testFirst = true});
        });
    }

private:
    static ValueRef titleOf(R& record)
    {
        if constexpr (std::same_as<R, F_CPG>)
            return record.CG_Intitule;
        else if constexpr (std::same_as<R, F_CPX>)
            return record.CX_Intitule;
        else
            return record.CA_Intitule;
    }

    RowAnswer acceptLigne() override
    {
        return plan_ == allPlans || Chart<R>::belongs(*compte, plan_) ? RowAnswer::Accept
                                                                      : RowAnswer::Stop;
    }

    void loadLigne() override
    {
        if constexpr (std::same_as<R, F_CPA>)
            titrePlan_ = titreOuCode(NatureCode::PlanAnalytique, QString::number(compte->CA_Plan));
    }

    bool prepareCle(Bord bord) override
    {
        if (plan_ == allPlans)
            return false;
        Chart<R>::prepare(compte, {}, plan_ + (bord == Bord::Fin));
        return true;
    }

    const int plan_;
    QString titrePlan_;
};

template <typename R>
void manageComptes()
{
    EXECUTE2_OuvreListe<ListeComptes<R>>(Chart<R>::commande, Chart<R>::liste, ModeListe::Gestion);
}

template <typename R>
bool choose(QString& code, int plan = allPlans)
{
    const auto liste = chooseInList<ListeComptes<R>>(Chart<R>::commande, Chart<R>::liste,
                                                     ModeListe::Choix, code, plan);
    if (liste)
        code = Chart<R>::code(*liste->compte).text();
    return bool(liste);
}

// A code may be typed short: it takes the form of its plan when there is such an account.
template <typename R>
bool findAccount(const DemandeCode& demande)
{
    const auto comptes = demande.owner.files().add<R>();
    const auto exists = [&](const QString& code) {
        Chart<R>::prepare(comptes, code, demande.type);
        return found(SCHERCHER(comptes, 1)) && takeSpelling(demande, Chart<R>::code(*comptes));
    };
    if (exists(demande.code.text()))
        return true;
    if constexpr (std::same_as<R, F_CPA>) {
        definitMasqueDesSections(demande.type);
        const QString whole = MASQUE_Applique(masqueDesCodes, false, demande.code.text());
        return exists(whole);
    }
    return false;
}

template <typename R>
void registerChart(NatureCode nature)
{
    registerCommand(
        {.numero = Chart<R>::commande, .travaux = {Travail::Ventilation}, .run = manageComptes<R>});
    registerChooser(nature,
                    {.cherche = [](const DemandeCode& demande) { return findAccount<R>(demande); },
                     .choisit = onTextCode([](QString& code, int plan) {
                         return choose<R>(code, std::same_as<R, F_CPA> ? plan : allPlans);
                     }),
                     .cree =
                         [](const DemandeCode& demande) {
                             QString code = demande.code.text();
                             if constexpr (std::same_as<R, F_CPX>)
                                 GereCompteAuxiliaire(code, demande.intitule);
                             else
                                 manageFiche<typename FicheOf<R>::Type>(
                                     Chart<R>::fiche, code,
                                     OptionsFiche{.mode = ModeFiche::Creation}, code, demande.type);
                             demande.code.setText(code);
                         },
                     .droitCreation = [](int) { return Chart<R>::commande * 100 + 1; }});
    declareScreenSample(Chart<R>::liste, manageComptes<R>);
    declareScreenSample(Chart<R>::fiche, [] {
        QString code;
        manageFiche<typename FicheOf<R>::Type>(Chart<R>::fiche, code,
                                               OptionsFiche{.mode = ModeFiche::Creation});
    });
}

} // namespace

bool ChoisitCompteGeneral(QString& compte)
{
    return choose<F_CPG>(compte);
}

bool ChoisitCompteAuxiliaire(QString& compte)
{
    return choose<F_CPX>(compte);
}

bool ChoisitCompteAnalytique(QString& compte, int plan)
{
    return choose<F_CPA>(compte, plan);
}

void GereCompteAuxiliaire(QString& compte, const QString& intitule, const QString& collectif)
{
    manageFiche<CompteAuxiliaire>(Auxiliaire, compte, OptionsFiche{.mode = ModeFiche::Creation},
                                  compte, 0, intitule, collectif);
}

void registerAccounts()
{
    registerChart<F_CPG>(NatureCode::CompteGeneral);
    registerChart<F_CPX>(NatureCode::CompteAuxiliaire);
    registerChart<F_CPA>(NatureCode::CompteAnalytique);
    declareScreenSample(Edition, editComptes<F_CPG>);
}

} // namespace ravo
