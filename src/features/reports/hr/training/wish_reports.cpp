#include "features/reports/hr/training/wish_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/wishes.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "features/company/tables/hr_tables.h"
#include "features/reports/hr/training/report_kinds.h"
#include "features/training/training_codes.h"
#include "toolkit/common/code_range.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Commande { ExclureStatuts = 233 };
enum Champ { Option = 871 };
enum Bloc { Souhait = 1, CoutDuStage, Statut, Entretien, Total, Precisions, Justification };

bool entre(const Day& jour, const Day& debut, const Day& fin)
{
    return jour >= debut && (fin == 0 || jour <= fin);
}

} // namespace

void TObjetSouhaits::CreeEnvironnement()
{
    TObjetEditionCalculee::CreeEnvironnement();
    if (genre != EditionFormation::Souhaits)
        modePeriode = ModePeriode::Dates;
    avecHistorique_ = genre == EditionFormation::SuiviDesSouhaits;
    exclus = EnsembleMarques();
}

void TObjetSouhaits::EnregistreGestionnaires()
{
    const auto change = [this] { selectionModifiee(); };
    const std::tuple<const char*, NatureCode, int> intervalles[] = {
        {"stages", NatureCode::Stage, 0},
        {"themes", NatureCode::CodeTableGRH, Theme},
        {"domaines", NatureCode::CodeTableGRH, Domaine},
        {"actions", NatureCode::CodeTableGRH, TypeAction},
        {"classes", NatureCode::CodeTableGRH, ActionFormation},
        {"motifs", NatureCode::CodeTableGRH, MotifRefusReport},
        {"cadres", NatureCode::CodeTableGRH, CadreFonctionnement},
        {"financements", NatureCode::CodeTableGRH, TypeFinancement}};
    for (std::size_t i = 0; i < codes_.size(); ++i) {
        const auto& [nom, nature, type] = intervalles[i];
        declareBornes(
            *this, nom, codes_[i],
            [=, nature = nature, type = type](FieldCall& call) {
                if (call.changed() || call.zoom())
                    change();
                return checkCodeDeFormation(call, nature, type);
            },
            [=, nature = nature, type = type](const QString& code) {
                return libelleDeFormation(nature, code, type);
            });
    }
    bind("premierePriorite", premierePriorite_);
    bind("dernierePriorite", dernierePriorite_);
    for (std::size_t i = 0; i < types_.size(); ++i)
        bind("type" + QString::number(i + 1), types_[i]);
    bind("avecParticipation", avecParticipation_);
    bind("sansParticipation", sansParticipation_);
    bind("affectationDu", affectationDu_);
    bind("affectationAu", affectationAu_);
    bind("delaiDu", delaiDu_);
    bind("delaiAu", delaiAu_);
    bind("avecCouts", avecCouts_);
    bind("avecHistorique", avecHistorique_);
    bind("export", export_);
    onValidate(Option, [change](FieldCall& call) {
        if (call.changed())
            change();
        return Answer::Yes;
    });
    const auto borne = [=, this](ValueRef saisie, ValueRef autre, bool premiere, bool ouverte) {
        onField(FieldKey::value(saisie),
                {.display =
                     [this](FieldCall&) {
                         followPeriode();
                         return Answer::Yes;
                     },
                 .validate =
                     [=](FieldCall& call) {
                         if (call.changed())
                             change();
                         // No day is no bound.
                         if (ouverte && (call.value.integer() == 0 || autre.integer() == 0))
                             return Answer::Yes;
                         return validateBorne(call, autre, premiere,
                                              ouverte ? dateBefore : numberBefore);
                     }});
    };
    borne(premierePriorite_, dernierePriorite_, true, false);
    borne(dernierePriorite_, premierePriorite_, false, false);
    borne(affectationDu_, affectationAu_, true, true);
    borne(affectationAu_, affectationDu_, false, true);
    borne(delaiDu_, delaiAu_, true, true);
    borne(delaiAu_, delaiDu_, false, true);

    bindRecord(ligne_.souhait);
    bindRecord(ligne_.statut);
    for (const auto& [nom, valeur] : std::initializer_list<std::pair<const char*, ValueRef>>{
             {"identite", ligne_.identite},
             {"stage", ligne_.stage},
             {"domaine", ligne_.domaine},
             {"theme", ligne_.theme},
             {"statut", ligne_.intituleStatut},
             {"motif", ligne_.motif},
             {"cadre", ligne_.cadre},
             {"financement", ligne_.financement},
             {"objectif", ligne_.objectif},
             {"typeAction", ligne_.typeAction},
             {"classification", ligne_.classification},
             {"report", ligne_.report},
             {"entretien", ligne_.entretien},
             {"session", ligne_.session},
             {"nature", ligne_.nature},
             {"budget", ligne_.budget},
             {"deductible", ligne_.deductible},
             {"nombre", ligne_.nombre}})
        bind(nom, valeur);
}

bool TObjetSouhaits::EvenementCommande(int commande)
{
    if (commande != ExclureStatuts)
        return false;
    TABGRH_L_MarqueCodes(StatutSouhait, *exclus);
    selectionModifiee();
    return true;
}

// The statuses are those assigned in the period of the report, until other days are typed.
void TObjetSouhaits::followPeriode()
{
    const Periode actuelle = periode();
    if (affectationDu_ == suivie_.debut && affectationAu_ == suivie_.fin) {
        affectationDu_ = actuelle.debut;
        affectationAu_ = actuelle.fin;
        suivie_ = actuelle;
    }
}

Lancement TObjetSouhaits::LanceImpression()
{
    followPeriode();
    return TObjetEditionCalculee::LanceImpression();
}

bool TObjetSouhaits::keep(const F_SOUHAIT& souhait) const
{
    if (souhait.SO_DateDemande < debut || souhait.SO_DateDemande > fin ||
        souhait.SO_Priorite < premierePriorite_ || souhait.SO_Priorite > dernierePriorite_)
        return false;
    const std::vector<F_SOUHAITHISTOSTATUTS> statuts = statutsDe(souhait);
    const F_SOUHAITHISTOSTATUTS dernier =
        statuts.empty() ? F_SOUHAITHISTOSTATUTS() : statuts.back();
    // Days that were not typed leave out no wish that waits for its first status.
    const bool sansStatut =
        statuts.empty() && affectationDu_ == suivie_.debut && affectationAu_ == suivie_.fin;
    const std::array siens{souhait.ST_Stage,
                           souhait.TG_ThemeSouhait,
                           souhait.TG_DomaineSouhait,
                           souhait.SO_TypeDAction,
                           souhait.SO_ClassificationAF,
                           dernier.SHS_CodeMotifReport,
                           dernier.SHS_CadreFonctionnement,
                           dernier.SHS_TypeFinancement};
    for (std::size_t i = 0; i < siens.size(); ++i) {
        if (!codes_[i].contient(siens[i]))
            return false;
    }
    if (!(participationDe(souhait).SA_Matricule.isBlank() ? sansParticipation_
                                                          : avecParticipation_) ||
        !(sansStatut || entre(dernier.SHS_DateAffectation, affectationDu_, affectationAu_)) ||
        !entre(dernier.SHS_DateFinDelai, delaiDu_, delaiAu_))
        return false;
    const F_TABGRH statut = codeGRH(StatutSouhait, dernier.SHS_CodeStatut);
    if (statut.TG_Table.isBlank())
        return true;
    const std::size_t type = statut.TG_.TypeStatutSouhait;
    return (type >= types_.size() || types_[type]) && !exclus->contains(statut.NoEnreg);
}

std::vector<F_SOUHAIT> TObjetSouhaits::souhaitsDe(const F_SAL& candidat) const
{
    std::vector<F_SOUHAIT> gardes;
    const auto file = openFile<F_SOUHAIT>();
    SVIDER(file);
    file->SA_Matricule = candidat.SA_Matricule;
    for (const F_SOUHAIT& souhait : recordsOf(file, 1, &F_SOUHAIT::SA_Matricule)) {
        if (keep(souhait))
            gardes.push_back(souhait);
    }
    return gardes;
}

bool TObjetSouhaits::ValideEvenement(const F_SAL& candidat, bool)
{
    return !souhaitsDe(candidat).empty();
}

TObjetSouhaits::Ligne TObjetSouhaits::ligneDe(const F_SOUHAIT& souhait, const F_SAL& candidat) const
{
    Ligne ligne{.souhait = souhait,
                .identite = nomComplet(candidat),
                .stage = stageDe(souhait.ST_Stage).ST_Intitule,
                .domaine = intituleGRH(Domaine, souhait.TG_DomaineSouhait),
                .theme = intituleGRH(Theme, souhait.TG_ThemeSouhait),
                .objectif = intituleGRH(Objectif, souhait.TG_Objectif),
                .typeAction = intituleGRH(TypeAction, souhait.SO_TypeDAction),
                .classification = intituleGRH(ActionFormation, souhait.SO_ClassificationAF),
                .nombre = 1};
    if ((ligne.stage + ligne.domaine + ligne.theme).isEmpty())
        ligne.stage = objetDuSouhait(souhait);
    const DayNumber aujourdhui = DonneDateDuJour();
    for (const F_SOUHAITHISTOSTATUTS& statut : statutsDe(souhait)) {
        if (statut.SHS_DateAffectation <= aujourdhui)
            ligne.statut = statut;
    }
    return ligne;
}

void TObjetSouhaits::add(const Ligne& ligne)
{
    const auto rang = [this](int bloc, Ligne valeurs) {
        valeurs.intituleStatut = intituleGRH(StatutSouhait, valeurs.statut.SHS_CodeStatut);
        valeurs.motif = intituleGRH(MotifRefusReport, valeurs.statut.SHS_CodeMotifReport);
        valeurs.cadre = intituleGRH(CadreFonctionnement, valeurs.statut.SHS_CadreFonctionnement);
        valeurs.financement = intituleGRH(TypeFinancement, valeurs.statut.SHS_TypeFinancement);
        if (const int mois = valeurs.statut.SHS_NbMoisReport)
            valeurs.report = programText(u"CAR101").arg(mois);
        addRang(bloc, [this, valeurs] { ligne_ = valeurs; });
    };
    rang(Souhait, ligne);
    rang(Precisions, ligne);
    if (!ligne.souhait.SO_Justificatif1.isBlank() || !ligne.souhait.SO_Justificatif2.isBlank())
        rang(Justification, ligne);
    if (genre == EditionFormation::SouhaitsDesEntretiens) {
        // Each wish has its own interview and session, or none.
        Ligne entretien = ligne;
        entretien.entretien = libelleDeCompetenceDemandee(ligne.souhait.SO_CompDemandeeLiee);
        const F_FORMATION session = formationDe(participationDe(ligne.souhait).FO_Formation);
        if (!session.FO_Code.isBlank())
            entretien.session = session.FO_Code.text() + ' ' + session.FO_Intitule.text();
        if (!entretien.entretien.isEmpty() || !entretien.session.isEmpty())
            rang(Entretien, entretien);
    }
    if (avecCouts_) {
        for (const LigneDeCout& cout : coutsDuStage(ligne.souhait.ST_Stage)) {
            Ligne duStage = ligne;
            duStage.nature = intituleGRH(NatureCout, cout.nature);
            duStage.budget = cout.montants[cout.collectif ? Cout::Budget : Cout::BudgetIndividuel];
            duStage.deductible = cout.montants[cout.collectif ? Cout::BudgetDeductible
                                                              : Cout::BudgetIndividuelDeductible];
            rang(CoutDuStage, duStage);
        }
    }
    if (avecHistorique_) {
        for (const F_SOUHAITHISTOSTATUTS& statut : statutsDe(ligne.souhait)) {
            Ligne passe = ligne;
            passe.statut = statut;
            rang(Statut, passe);
        }
    }
}

bool TObjetSouhaits::composeRangs()
{
    Ligne total;
    const bool finie = parcourt([&](const LigneSelection& choisi) {
        for (const F_SOUHAIT& souhait : souhaitsDe(choisi.salarie)) {
            add(ligneDe(souhait, choisi.salarie));
            ++total.nombre;
        }
    });
    if (total.nombre != 0)
        addRang(Total, [this, total] { ligne_ = total; });
    return finie;
}

const AtStartUp atStartUp([] {
    for (const auto& [commande, genre] : {std::pair(270, EditionFormation::Souhaits),
                                          {272, EditionFormation::SuiviDesSouhaits},
                                          {275, EditionFormation::SouhaitsDesEntretiens}})
        registerReport(commande, {genre,
                                  7270,
                                  0,
                                  "SOUHAITS",
                                  fabriqueDe<TObjetSouhaits>,
                                  {.anticipe = true,
                                   .exerciceAPart = genre == EditionFormation::Souhaits,
                                   .horsPaie = genre == EditionFormation::Souhaits}});
});

} // namespace ravo
