#include "features/loans/loan_reports.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/loans/loan_reports.h"
#include "core/report-objects/report.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/loans/loans.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/code_range.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { Decisions = 791, Etats = 813, Statistiques = 5812 };
enum Message { DateApresLeMois = 310, AucunEtatDePret = 318, AucunEtatDeSalarie = 319 };
enum Commandes { EtatStatistiques = 5801, EtatDecisions = 5802 };
constexpr int masques = 51;
enum Table {
    tableModesDePaiement = 65,
    tableDeblocages = 5810,
    tableArrets = 5811,
    tableSalaries = 5812
};
constexpr int libelleBase = 976; // the constant of the salary that debts are measured against

enum Champ { Numeros = 57 };

// In the order of the choices.
constexpr EtatPrets genres[] = {
    EtatPrets::Liste,    EtatPrets::Echeances, EtatPrets::Situation,  EtatPrets::Amortissement,
    EtatPrets::Preteurs, EtatPrets::Salaries,  EtatPrets::Endettement};
constexpr TriPrets tris[] = {TriPrets::Matricule,      TriPrets::Preteur,       TriPrets::Type,
                             TriPrets::Objet,          TriPrets::Numero,        TriPrets::Categorie,
                             TriPrets::Departement,    TriPrets::Etablissement, TriPrets::Nom,
                             TriPrets::ModeDePaiement, TriPrets::DateDeDecision};
constexpr int choixPreteur = 1;

// The choices of an order that a report does not offer, one bit each.
int trisRetires(EtatPrets etat)
{
    switch (etat) {
    case EtatPrets::Preteurs:
        return 0x7FF & ~(1 << choixPreteur);
    case EtatPrets::Decisions:
        return 0x3F0;
    case EtatPrets::Echeances:
        return 0x700;
    default:
        return 0x780;
    }
}

int masqueDe(const SelectionPrets& selection)
{
    constexpr int desDecisions[] = {7, 9, 10, 11, 12};
    return selection.etat == EtatPrets::Decisions ? desDecisions[int(selection.decision)]
                                                  : int(selection.etat);
}

class EditionPrets : public TObjetEdition {
public:
    explicit EditionPrets(EtatPrets etat)
    {
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        selection_.etat = etat;
        if (etat == EtatPrets::Liste)
            selection_.deblocages = 1; // what was not paid out yet is not owed
        selection_.dates = selection_.datesDecisions = mois;
        selection_.baseDeSalaire = Operand::ofCode(LibelleCodeC(libelleBase).leftJustified(10));
        declareOptions();
        declareValues();
        if (etat == EtatPrets::Statistiques)
            onLevel(0,
                    lectureDuTableau(statistiques_,
                                     [this](const LigneStatistiquePrets& ligne) {
                                         statistique_ = ligne;
                                         rangee_ = intituleDuCode(selection_.parObjet
                                                                      ? TypeTableGRH::ObjetDuPret
                                                                      : TypeTableGRH::TypeDePret,
                                                                  ligne.code);
                                     }),
                    [this] { return Blocs{statistique_.genre}; });
        else
            onLevel(0,
                    lectureDuTableau(etat_.lignes,
                                     [this](const LigneEtatPrets& ligne) { display(ligne); }),
                    [this] { return Blocs{ligne_.genre}; });
    }

    void init() override
    {
        TObjetEdition::init();
        TABGRH_DefinitMasqueCode(TypeTableGRH::TypeDePret);
    }

private:
    void declareOptions()
    {
        bind("genre", genre_);
        bind("decision", selection_.decision);
        bind("tri", tri_);
        bind("du", du_);
        bind("au", au_);
        bind("decideDu", decideDu_);
        bind("decideAu", decideAu_);
        bind("deblocages", selection_.deblocages);
        bind("arrets", selection_.arrets);
        bind("salaries", selection_.salaries);
        bind("base", selection_.baseDeSalaire);
        bind("parObjet", selection_.parObjet);
        bind("detail", selection_.detail);
        au_ = selection_.dates.fin;
        ajusteLesDates();
        decideDu_ = selection_.datesDecisions.debut;
        decideAu_ = selection_.datesDecisions.fin;

        onField(FieldKey::value(genre_), [this](FieldCall& call) {
            if (!call.validating() || !call.changed())
                return Answer::Yes;
            selection_.etat = genres[call.value.integer()];
            tri_ = selection_.etat == EtatPrets::Preteurs ? choixPreteur : 0;
            ajusteLesDates();
            return Answer::YesRedisplay;
        });
        visibleIf(selection_.detail, [this] { return selection_.etat == EtatPrets::Endettement; });
        declareDates(du_, au_);
        declareDates(decideDu_, decideAu_);
        onField(FieldKey::value(tri_), [this](FieldCall& call) {
            if (call.displaying())
                removeOrdres(call.field);
            return Answer::Yes;
        });
        onValidate(selection_.baseDeSalaire, [](FieldCall& call) {
            const bool coded = call.zoom() || call.value.operand()->isCode();
            return coded ? controlCode(call, NatureCode::Constante) : Answer::Yes;
        });

        using enum NatureCode;
        declareIntervalle("types", selection_.types, CodeTableGRH, TypeTableGRH::TypeDePret);
        declareIntervalle("objets", selection_.objets, CodeTableGRH, TypeTableGRH::ObjetDuPret);
        declareIntervalle("preteurs", selection_.preteurs, CodeTableGRH,
                          TypeTableGRH::EtablissementPreteur);
        declareIntervalle("categories", selection_.categories, UniteOrganisation, 3);
        declareIntervalle("departements", selection_.departements, UniteOrganisation, 0);
        declareIntervalle("etablissements", selection_.etablissements, Etablissement, 0);
        declareIntervalle("matricules", selection_.matricules, Salarie, 0);
        bind("premierNumero", selection_.premierNumero);
        bind("dernierNumero", selection_.dernierNumero);
        onValidate(Numeros, [](FieldCall& call) {
            if (!call.zoom())
                return Answer::Yes;
            const auto choisi = PRET_L_ChoisitPret(int(call.value.integer()));
            return choisi && call.value.setNumber(*choisi) ? Answer::YesRedisplay : Answer::No;
        });
    }

    void declareDates(Day& debut, Day& fin)
    {
        onValidate(debut, [&fin, poussee = PushedEnd()](FieldCall& call) mutable {
            poussee.follow(typedDate(call), fin);
            return Answer::YesRedisplay;
        });
        onValidate(
            fin, [&debut](FieldCall& call) { return yesIf(dateInOrder(typedDate(call), debut)); });
    }

    // Lists, positions and decisions are of loans of any age. A debt is known up to the month being
    // paid, and its instalments are those of that month.
    void ajusteLesDates()
    {
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        if (selection_.etat == EtatPrets::Liste || selection_.etat == EtatPrets::Situation ||
            selection_.etat == EtatPrets::Decisions)
            du_ = 0;
        else if (du_ == 0)
            du_ = mois.debut;
        if (selection_.etat == EtatPrets::Echeances ||
            (selection_.etat == EtatPrets::Endettement && isBefore(mois.fin, du_)))
            du_ = mois.debut;
        if (selection_.etat == EtatPrets::Echeances ||
            (selection_.etat == EtatPrets::Endettement && (au_ == 0 || isBefore(mois.fin, au_))))
            au_ = mois.fin;
    }

    void declareIntervalle(const QString& nom, IntervalleCodes& intervalle, NatureCode nature,
                           int type)
    {
        declareBornes(*this, nom, intervalle,
                      [=](FieldCall& call) { return controlCode(call, nature, type); });
    }

    void declareValues()
    {
        bindRecord(pret_);
        bindRecord(ligne_.echeance);
        bind("salarie", salarie_);
        bind("groupe", ligne_.groupe);
        bind("motif", ligne_.motif);
        bind("dateAvantReport", dateAvantReport_);
        bind("prochaine", ligne_.prochaine);
        bind("restantes", ligne_.restantes);
        bind("taux", taux_);
        bind("periode", periode_);
        bind("selection", choisis_);
        bind("modeDePaiement", modeDePaiement_);
        bind("franchise", franchise_);
        bind("type", type_);
        bind("objet", objet_);
        bind("preteur", preteur_);
        static constexpr std::array<const char*, NombreDeMontants> noms{
            "prete",   "echeances", "interets", "tva",           "intercalaires", "amorti",
            "restant", "suivante",  "decide",   "apresDecision", "ecarts",        "baseSalaire"};
        for (std::size_t i = 0; i < noms.size(); ++i)
            bind(noms[i], ligne_.montants[i]);

        bind("legende", legende_);
        bind("rangee", rangee_);
        for (int i = 0; i < colonnesParPage; ++i) {
            const QString rang = QString::number(i + 1);
            bind("titre" + rang, statistique_.titres[i]);
            bind("montant" + rang, statistique_.montants[i]);
            bind("part" + rang, statistique_.parts[i]);
            bindComputed("unite" + rang, [this, i] {
                return statistique_.titres[i].isEmpty() ? QString() : QString("%");
            });
        }
    }

    void display(const LigneEtatPrets& ligne)
    {
        ligne_ = ligne;
        pret_ = ligne.pret ? ligne.pret->pret : F_PRET();
        salarie_ = ligne.pret ? ligne.pret->salarie : QString();
        dateAvantReport_ = ligne.dateAvantReport;
        taux_ = ligne.tauxEndettement();
        modeDePaiement_ = LibelleCodeTable(tableModesDePaiement, pret_.PR_ModeDePaiement + 1);
        type_ = intituleDuCode(TypeTableGRH::TypeDePret, pret_.TG_TypeDePret);
        objet_ = intituleDuCode(TypeTableGRH::ObjetDuPret, pret_.TG_ObjetDuPret);
        preteur_ = intituleDuCode(TypeTableGRH::EtablissementPreteur, pret_.TG_Etabpreteur);
        franchise_ = pret_.PR_Franchise ? programText(u"PREOUI") : QString();
    }

    // --- What the report says under its title

    static QString texteDesDates(DayNumber debut, DayNumber fin)
    {
        if (fin == DateSansFin)
            return debut == 0 ? QString() : programText(u"PREDEP").arg(FormateDate(debut));
        return debut == 0 ? programText(u"PREAU").arg(FormateDate(fin))
                          : programText(u"PREDU").arg(FormateDate(debut), FormateDate(fin));
    }

    QString texteDeLaPeriode() const
    {
        // These two hold the loans of any date.
        if (selection_.etat == EtatPrets::Amortissement ||
            selection_.etat == EtatPrets::Statistiques)
            return {};
        const auto& [debut, fin] = selection_.dates;
        if (selection_.etat == EtatPrets::Decisions)
            return programText(u"PREDEC").arg(texteDesDates(decideDu_, decideAu_));
        return texteDesDates(selection_.etat == EtatPrets::Situation ? DayNumber(0) : debut, fin);
    }

    // Only what leaves some of them out.
    QString texteDeLaSelection() const
    {
        QStringList textes;
        const auto choix = [&](int table, int membres, int nombre) {
            QStringList pris;
            for (int rang = 0; rang < nombre; ++rang) {
                if (membres >> rang & 1)
                    pris << LibelleCodeTable(table, rang + 1);
            }
            if (pris.size() < nombre)
                textes << pris.join(", ");
        };
        choix(tableDeblocages, selection_.deblocages, 2);
        choix(tableArrets, selection_.arrets, 2);
        choix(tableSalaries, selection_.salaries, 4);
        const auto bornes = [&](QStringView cle, const QString& de, const QString& a) {
            const QString premier = de.trimmed();
            const QString dernier = a.trimmed();
            if (!premier.isEmpty() || !dernier.isEmpty())
                textes << programText(cle) + ' ' +
                              programText(premier.isEmpty()   ? u"PREFIN"
                                          : dernier.isEmpty() ? u"PREDEB"
                                                              : u"PREENT")
                                  .replace("%1", premier)
                                  .replace("%2", dernier);
        };
        const auto numero = [](int n) { return n == 0 ? QString() : QString::number(n); };
        bornes(u"PREBT", selection_.types.de, selection_.types.a);
        bornes(u"PREBO", selection_.objets.de, selection_.objets.a);
        bornes(u"PREBP", selection_.preteurs.de, selection_.preteurs.a);
        bornes(u"PREBN", numero(selection_.premierNumero), numero(selection_.dernierNumero));
        bornes(u"PREBS", selection_.matricules.de, selection_.matricules.a);
        bornes(u"PREBC", selection_.categories.de, selection_.categories.a);
        bornes(u"PREBD", selection_.departements.de, selection_.departements.a);
        bornes(u"PREBE", selection_.etablissements.de, selection_.etablissements.a);
        return textes.join(" · ");
    }

    void removeOrdres(const DescripteurChamp& champ) const
    {
        AjouteCodes(champ, ~0u);
        RetireCodes(champ, trisRetires(selection_.etat));
    }

    static bool refuse(int message)
    {
        MAIN_AfficheMessage(Boite::Information, message);
        return false;
    }

    bool composeRangs() override
    {
        selection_.tri = tris[tri_];
        selection_.dates = {du_, au_ == 0 ? DateSansFin : au_.get()};
        selection_.datesDecisions = {decideDu_, decideAu_};
        if (selection_.dates.fin < du_ || decideAu_ < decideDu_)
            return refuse(MessageStandard::IntervalleInverse);
        if (selection_.deblocages == 0 || selection_.arrets == 0)
            return refuse(AucunEtatDePret);
        if (selection_.salaries == 0)
            return refuse(AucunEtatDeSalarie);
        const DayNumber fin = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
        const bool reports = selection_.etat == EtatPrets::Decisions &&
                             selection_.decision == DecisionEditee::Report;
        if ((selection_.etat == EtatPrets::Endettement && au_ > fin) ||
            (reports && std::max(au_, decideAu_) > fin))
            return refuse(DateApresLeMois);

        periode_ = texteDeLaPeriode();
        choisis_ = texteDeLaSelection();
        setMasque(masques, masqueDe(selection_));
        if (selection_.etat == EtatPrets::Statistiques) {
            legende_ = programText(selection_.parObjet ? u"PREOBJ" : u"PRETYP");
            statistiques_ = computeStatistiquesPrets(selection_);
            return !statistiques_.empty() || refuse(MessageStandard::RienAImprimer);
        }
        etat_ = computeEtatPrets(selection_);
        return !etat_.lignes.empty() || refuse(MessageStandard::RienAImprimer);
    }

    SelectionPrets selection_;
    int genre_ = 0;
    int tri_ = 0;
    Day du_, au_, decideDu_, decideAu_;

    LignesEtatPrets etat_;
    LigneEtatPrets ligne_;
    F_PRET pret_;
    QString salarie_;
    QString periode_;
    QString choisis_;
    QString modeDePaiement_;
    QString franchise_;
    QString type_, objet_, preteur_, rangee_; // what their codes stand for
    Day dateAvantReport_;
    double taux_ = 0;

    std::vector<LigneStatistiquePrets> statistiques_;
    LigneStatistiquePrets statistique_;
    QString legende_;
};

void open(int ecran, EtatPrets etat)
{
    OuvreEcran(ecran, std::make_shared<EditionPrets>(etat));
}

} // namespace

void PRET_E_LanceEtatPrets()
{
    open(Etats, EtatPrets::Liste);
}

void PRET_E_LanceStatistiques()
{
    open(Statistiques, EtatPrets::Statistiques);
}

void PRET_E_LanceDecisions()
{
    open(Decisions, EtatPrets::Decisions);
}

void registerLoanReports()
{
    registerEmployeeAction(ActionSalarie::ImprimerPrets,
                           [](const DemandeSalarie&) { PRET_E_LanceEtatPrets(); });
    registerCommand({.numero = DroitPret::Imprimer,
                     .run = PRET_E_LanceEtatPrets,
                     .droit = DroitPret::Imprimer});
    registerCommand({.numero = EtatStatistiques,
                     .run = PRET_E_LanceStatistiques,
                     .droit = DroitPret::Imprimer});
    registerCommand(
        {.numero = EtatDecisions, .run = PRET_E_LanceDecisions, .droit = DroitPret::Imprimer});
    declareScreenSample(Etats, PRET_E_LanceEtatPrets);
    declareScreenSample(Statistiques, PRET_E_LanceStatistiques);
    declareScreenSample(Decisions, PRET_E_LanceDecisions);
}

} // namespace ravo
