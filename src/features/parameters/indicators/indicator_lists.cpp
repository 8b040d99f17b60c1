// The list of indicators, and those of their values.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_BILSAL.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/indicators/indicators.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/commands.h"
#include "features/parameters/indicators/indicator_calculation.h"
#include "features/parameters/indicators/indicator_screens.h"
#include "features/parameters/indicators/indicators.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

#include <set>

namespace ravo {
namespace {

using namespace EcransIndicateurs;

enum Traitement {
    Definitions = 216,
    DuSalarie = 217,
    Lancement = 218,
    DeLaSociete = 220,
    Historique = 221,
    SuppressionIndicateurs = 249
};

// Those that the social report works out from others: no month has a value of them.
std::set<QString> indicateursDeduits()
{
    std::set<QString> codes;
    for (const F_BIL& indicateur : records(openFile<F_BIL>(), 1)) {
        if (!indicateur.IB_Expression.isBlank())
            codes.insert(indicateur.IB_Code);
    }
    return codes;
}

QString intitule(const QString& code)
{
    const auto indicateurs = openFile<F_BIL>();
    PrepareCleIndicateurBilan(*indicateurs, code);
    return !code.isEmpty() && found(SCHERCHER(indicateurs, 1)) ? indicateurs->IB_Intitule.text()
                                                               : QString();
}

struct ListeIndicateurs : ContexteListe {
    const File<F_BIL> indicateur = files().add<F_BIL>();

    explicit ListeIndicateurs(ModeListe mode, const QString& code = {})
    {
        PrepareCleIndicateurBilan(*indicateur, code);
        FSS_L_InitContexteListe({.fichier = indicateur, .mode = mode});
        FSS_L_DeclareRecherche(indicateur->IB_Code, indicateur->IB_Intitule);
        onListCommand({Commande::Creer, Commande::Modifier}, BIL_G_OuvreIndicateur);
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, indicateur,
                             {.test = [this] { return !isUsed(); }, .testFirst = true});
        });
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(indicateur->ZR_IB_FlagInfosGenerales));
    }

    bool isUsed() const
    {
        const ShortString<4> code = indicateur->IB_Code;
        return anyRecord<F_BILCUM>([&](const F_BILCUM& c) { return c.IB_Code == code; }) ||
               anyRecord<F_BILSAL>([&](const F_BILSAL& s) { return s.IB_Code == code; });
    }
};

// The field of an indicator's code, with its label as "intitule".
template <typename Fiche>
void declareCode(Fiche& fiche, ShortString<4>& code, QString& libelle)
{
    fiche.bind("intitule", libelle);
    fiche.onField(
        code,
        {.display = [&](FieldCall&) { return fiche.creating() ? Answer::Yes : Answer::Disabled; },
         .enter = [&](FieldCall&) { return yesIf(fiche.creating()); },
         .validate =
             [&](FieldCall& call) {
                 QString saisi = codeIndicateur(call.value.text());
                 if ((call.zoom() || intitule(saisi).isEmpty()) && !BIL_L_ChoisitIndicateur(saisi))
                     return Answer::No;
                 call.value.setText(saisi);
                 code = saisi;
                 libelle = intitule(saisi);
                 return Answer::YesRedisplay;
             }});
}

bool exigeCode(const ShortString<4>& code)
{
    constexpr int indicateurManquant = 5816;
    if (code.isEmpty())
        MAIN_AfficheMessage(Boite::Information, indicateurManquant);
    return !code.isEmpty();
}

// An employee's own value of an indicator, in place of the company's.
struct FicheValeur : Fiche<F_BILSAL> {
    FicheValeur(const OptionsFiche& options, int salarie) : Fiche(options), salarie_(salarie)
    {
        declareCode(*this, fiche.IB_Code, intitule_);
        onValidate(fiche.BS_Valeur, [](FieldCall& call) {
            const bool coded = call.zoom() || call.value.operand()->isCode();
            return coded ? controlCode(call, NatureCode::Constante) : Answer::Yes;
        });
        beforeSaving([this](CommandCall& call) {
            return exigeCode(fiche.IB_Code) ? Check::GoOn : call.stay();
        });
    }
    void newRecord() override { fiche.SA_No_Salarie = salarie_; }
    void recordLoaded() override { intitule_ = intitule(fiche.IB_Code); }
    Neighbour filter() override
    {
        return fichier->SA_No_Salarie == fiche.SA_No_Salarie ? Neighbour::Take : Neighbour::Stop;
    }

private:
    int salarie_;
    QString intitule_;
};

// What an indicator was worth in a month: an employee's, or under number 0 the company's.
struct FicheCumul : Fiche<F_BILCUM> {
    FicheCumul(const OptionsFiche& options, int salarie) : Fiche(options), salarie_(salarie)
    {
        declareCode(*this, fiche.IB_Code, intitule_);
        int unite = 0;
        for (auto* code :
             {&fiche.OR_Departement, &fiche.OR_Service, &fiche.OR_Unite, &fiche.OR_Categorie})
            onValidate(*code, [type = unite++](FieldCall& call) {
                return controlCode(call, NatureCode::UniteOrganisation, type);
            });
        onValidate(fiche.ET_Etablissement,
                   [](FieldCall& call) { return controlCode(call, NatureCode::Etablissement); });
        beforeSaving([this](CommandCall& call) {
            return exigeCode(fiche.IB_Code) ? Check::GoOn : call.stay();
        });
    }
    void newRecord() override
    {
        fiche.SA_No_Salarie = salarie_;
        fiche.BC_DateDebut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
        // The report counts it with his others.
        const auto personnel = openFile<F_RENSSAL>();
        PrepareCleFichePersonnel(*personnel, salarie_);
        if (salarie_ == 0 || !found(SCHERCHER(personnel, 1)))
            return;
        const auto& affectation = personnel->FP_Affectation_;
        fiche.ET_Etablissement = personnel->FP_Etab_.Code;
        fiche.OR_Departement = affectation.Departement;
        fiche.OR_Service = affectation.Service;
        fiche.OR_Unite = affectation.Unite;
        fiche.OR_Categorie = affectation.Categorie;
    }
    void recordLoaded() override { intitule_ = intitule(fiche.IB_Code); }
    void beforeWrite() override
    {
        fiche.BC_Saisie = 1;
        if (fiche.SA_No_Salarie != 0)
            fiche.BC_CalculIndicateur = fiche.BC_CalculValeur != 0;
    }
    Neighbour filter() override
    {
        return fichier->SA_No_Salarie == fiche.SA_No_Salarie ? Neighbour::Take : Neighbour::Stop;
    }

private:
    int salarie_;
    QString intitule_;
};

// The rows of one employee in F_BILSAL or F_BILCUM.
template <typename R, typename FicheDeLigne>
class ListeDuSalarie : public ContexteListe {
public:
    ListeDuSalarie(int ecranFiche, int salarie, const QString& nom, bool consultation = false,
                   Periode periode = {})
        : salarie_(salarie), nom_(nom), periode_(periode)
    {
        readOnly_ = consultation;
        ligne_->SA_No_Salarie = salarie;
        FSS_L_InitContexteListe({.fichier = ligne_});
        FSS_L_DeclareRecherche(ligne_->IB_Code, {});
        bind("intitule", intitule_);
        bind("etablissement", etablissement_);
        for (std::size_t type = 0; type < unites_.size(); ++type)
            bind(std::array{"departement", "service", "unite", "categorie"}[type], unites_[type]);
        onListCommand({Commande::Creer, Commande::Modifier}, [=](OptionsFiche options) {
            options.serie = false;
            OuvreEcran(ecranFiche, std::make_shared<FicheDeLigne>(options, salarie),
                       {.workspace = true});
        });
        onListCommand(Commande::Supprimer, [this] { FSS_S_OuvreFiche(*this, ligne_); });
    }

    void init() override
    {
        ContexteListe::init();
        if (!nom_.isEmpty())
            setSubtitle(nom_);
    }

private:
    RowAnswer acceptLigne() override
    {
        if (ligne_->SA_No_Salarie != salarie_)
            return RowAnswer::Stop;
        if constexpr (std::is_same_v<R, F_BILCUM>)
            return acceptIf((ligne_->BC_CalculValeur != 0 || !deduits_.contains(ligne_->IB_Code)) &&
                            (periode_.fin == 0 || (ligne_->BC_DateDebut >= periode_.debut &&
                                                   ligne_->BC_DateDebut <= periode_.fin)));
        return RowAnswer::Accept;
    }

    bool prepareCle(Bord bord) override
    {
        SVIDER(ligne_);
        ligne_->SA_No_Salarie = salarie_;
        if (bord == Bord::Fin)
            ligne_->IB_Code = "____";
        return true;
    }

    void loadLigne() override
    {
        intitule_ = intitule(ligne_->IB_Code);
        if constexpr (std::is_same_v<R, F_BILCUM>) {
            etablissement_ = titreOuCode(NatureCode::Etablissement, ligne_->ET_Etablissement);
            int type = 0;
            for (const QString code : {ligne_->OR_Departement, ligne_->OR_Service, ligne_->OR_Unite,
                                       ligne_->OR_Categorie}) {
                unites_[type] = titreOuCode(NatureCode::UniteOrganisation, code, type);
                ++type;
            }
        }
    }

    const File<R> ligne_ = files().template add<R>();
    int salarie_;
    QString nom_;
    Periode periode_;
    QString intitule_;
    QString etablissement_;
    std::array<QString, 4> unites_;
    const std::set<QString> deduits_ = indicateursDeduits();
};

using ListeValeurs = ListeDuSalarie<F_BILSAL, FicheValeur>;
using ListeCumuls = ListeDuSalarie<F_BILCUM, FicheCumul>;

void valeursDe(const F_SAL& salarie, bool consultation)
{
    EXECUTE2_OuvreListe<ListeValeurs>(DuSalarie, Valeurs, Valeur, salarie.SA_No_Salarie,
                                      identiteSalarie(salarie), consultation);
}

void historiqueDe(const F_SAL& salarie, bool consultation)
{
    struct ChoixPeriode : ContexteEcran {
        Day du, au;
        ChoixPeriode()
        {
            const Periode annee = SocieteCourante->DonnePAI().DonneDatesPeriode();
            du = annee.debut;
            au = annee.fin;
            bind("du", du);
            bind("au", au);
        }
    };
    const F_SAL lui = salarie;
    const auto choix = std::make_shared<ChoixPeriode>();
    if (OuvreEcran(ChoixDePeriode, choix) == Commande::Valider)
        EXECUTE2_OuvreListe<ListeCumuls>(Historique, Cumuls, Cumul, lui.SA_No_Salarie,
                                         identiteSalarie(lui), consultation,
                                         Periode{choix->du, choix->au});
}

void BIL_M_Lance()
{
    EXECUTE2_OuvreListe<ListeIndicateurs>(Definitions, Indicateurs, ModeListe::Gestion);
}

void BILSOC_LanceIndicateurs()
{
    EXECUTE2_OuvreListe<ListeCumuls>(DeLaSociete, CumulsSociete, Cumul, 0, QString());
}

// On the first employee, for the gallery.
void surLePremier(void (*ouvre)(const F_SAL&, bool consultation))
{
    const auto salaries = openFile<F_SAL>();
    if (hasRecord(SPREMIERE(salaries, 1)))
        ouvre(salaries, false);
}

} // namespace

bool BIL_L_ChoisitIndicateur(QString& code)
{
    const auto liste = chooseInList<ListeIndicateurs>(Definitions, Choix, ModeListe::Choix, code);
    if (liste)
        code = liste->indicateur->IB_Code;
    return bool(liste);
}

void registerIndicators()
{
    registerCommand({.numero = Definitions,
                     .besoin = Besoin::SocieteOuPlan,
                     .travaux = {Travail::Indicateurs},
                     .run = BIL_M_Lance});
    registerCommand({.numero = DeLaSociete,
                     .prealables = {Prealable::FermerTout},
                     .travaux = {Travail::Indicateurs},
                     .run = BILSOC_LanceIndicateurs});
    registerCommand({.numero = Lancement,
                     .prealables = {Prealable::FermerTout},
                     .travaux = {Travail::Indicateurs, Travail::Bulletins, Travail::LectureDuPlan},
                     .run = [] { BILSOC_LanceCalcul(false); }});
    registerCommand({.numero = SuppressionIndicateurs,
                     .prealables = {Prealable::FermerTout},
                     .travaux = {Travail::Indicateurs},
                     .run = [] { BILSOC_LanceCalcul(true); }});
    registerEmployeeAction(ActionSalarie::Indicateurs, [](const DemandeSalarie& demande) {
        valeursDe(demande.salarie, demande.readOnly);
    });
    registerEmployeeAction(ActionSalarie::HistoriqueIndicateurs, [](const DemandeSalarie& demande) {
        historiqueDe(demande.salarie, demande.readOnly);
    });

    declareScreenSample(Indicateurs, BIL_M_Lance);
    declareScreenSample(Choix, [] {
        QString code;
        BIL_L_ChoisitIndicateur(code);
    });
    declareScreenSample(Indicateur, [] { BIL_G_OuvreIndicateur({.mode = ModeFiche::Creation}); });
    declareScreenSample(5816, BIL_G_OuvreClavier);
    declareScreenSample(CumulsSociete, BILSOC_LanceIndicateurs);
    declareScreenSample(Valeurs, [] { surLePremier(valeursDe); });
    declareScreenSample(ChoixDePeriode, [] { surLePremier(historiqueDe); });
    declareScreenSample(
        Cumuls, [] { EXECUTE2_OuvreListe<ListeCumuls>(Historique, Cumuls, Cumul, 1, QString()); });
    declareScreenSample(Valeur, [] {
        OuvreEcran(Valeur,
                   std::make_shared<FicheValeur>(OptionsFiche{.mode = ModeFiche::Creation}, 1));
    });
    declareScreenSample(Cumul, [] {
        OuvreEcran(Cumul,
                   std::make_shared<FicheCumul>(OptionsFiche{.mode = ModeFiche::Creation}, 0));
    });
    declareScreenSample(Calcul, [] { BILSOC_LanceCalcul(false); });
    declareScreenSample(Effacement, [] { BILSOC_LanceCalcul(true); });
}

} // namespace ravo
