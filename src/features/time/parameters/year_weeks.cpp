#include "features/time/parameters/year_weeks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/journal.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "features/time/parameters/groups.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {

namespace {

enum Ecran { Intervalle = 1032, ChoixSemaine = 1033 };
enum Groupe { Textes = 202, PremiereAnnee };
enum Champ { ModeleDeLaSemaine = 40 };
constexpr int commandeAppliquer = 223;

QString weekLabel(DayNumber lundi)
{
    return 'S' + QString::number(semaineAffichee(lundi));
}

struct ListeDesSemaines : ContexteStandard {
    const DayNumber first = DonneLundiDeLaSemaine(DonneDatesPeriodeCourante(0).debut);
    QString numero;
    Day debut;
    Day fin;
    MemoryRows rows{
        *this, 1,
        [this] { return daysBetween(first, DonneDatesPeriodeCourante(1).fin) / DaysInAWeek + 1; },
        [this](int row) { show(row); }};

    explicit ListeDesSemaines(DayNumber jour)
    {
        bind("numero", numero);
        bind("debut", debut);
        bind("fin", fin);
        rows.select(daysBetween(first, jour) / DaysInAWeek);
    }

    void show(int row)
    {
        debut = addDays(first, DaysInAWeek * row);
        fin = DonneDimancheDeLaSemaine(debut);
        numero = weekLabel(debut);
    }
};

} // namespace

std::optional<Periode> ChoisitSemaine(DayNumber jour)
{
    const auto liste = std::make_shared<ListeDesSemaines>(
        jour != 0 ? jour : SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
    if (OuvreEcran(ChoixSemaine, liste, {.alwaysModal = true}) != Commande::Valider)
        return std::nullopt;
    liste->rows.reload();
    return Periode{liste->debut, liste->fin};
}

SemainesDeLAnnee::SemainesDeLAnnee(ContexteStandard& contexte) : contexte_(contexte)
{
    declareYear(0);
    declareYear(1);
    bindTexts(contexte, Textes, [this](int numero) {
        return numero <= int(annees_.size())
                   ? summary(annees_[numero - 1])
                   : titreDuGroupe(TypeFiche::ModeleHebdomadaire, modele_);
    });
    declareRange();
}

void SemainesDeLAnnee::declareYear(int decalage)
{
    Annee& annee = annees_[decalage];
    const Periode jours = DonneDatesPeriodeCourante(decalage);
    annee.premiere =
        daysBetween(DonneLundiDeLaSemaine(DonneDatesPeriodeCourante(0).debut), jours.debut) /
        DaysInAWeek;
    annee.nombre = std::min<int>(GHR_NombreDeSemaines(decalage), semaines_.size() - annee.premiere);
    annee.titre = QString::number(DateDepuisJour(jours.debut).annee);

    int numero = 0;
    for (const ValueRef value : std::initializer_list<ValueRef>{
             annee.numero, annee.debut, annee.fin, annee.modele, annee.intitule, annee.heures})
        contexte_.bind(PremiereAnnee + decalage, ++numero, value);
    MemoryRows::declare(
        contexte_, decalage + 1, [&annee] { return annee.nombre; },
        [&annee, this](int row) { showWeek(annee, row); });
    contexte_.onValidate(ModeleDeLaSemaine + decalage, [&annee, this](FieldCall& call) {
        if (!needsCheck(call))
            return Answer::Yes;
        const int row = annee.courante;
        if (!accepts(saisieGroupe(call, TypeFiche::ModeleHebdomadaire)))
            return Answer::No;
        if (semaines_[annee.premiere + row].modele != call.value.integer())
            setModel(annee.premiere + row, int(call.value.integer()));
        showWeek(annee, row);
        return Answer::YesRedisplay;
    });
}

void SemainesDeLAnnee::showWeek(Annee& annee, int row)
{
    const SemaineCalendrier& semaine = semaines_[annee.premiere + row];
    annee.courante = row;
    annee.numero = weekLabel(semaine.debut);
    annee.debut = semaine.debut;
    annee.fin = semaine.fin;
    annee.modele = Byte(semaine.modele);
    annee.intitule = titreDuGroupe(TypeFiche::ModeleHebdomadaire, semaine.modele);
    annee.heures = semaine.heures;
}

QString SemainesDeLAnnee::summary(const Annee& annee) const
{
    double heures = 0;
    for (const SemaineCalendrier& semaine :
         std::span(semaines_).subspan(annee.premiere, annee.nombre))
        heures += semaine.heures;
    return programText(u"TPSMOY").arg(
        annee.titre, CALCCST_FormateReel(0, 2, heures / std::max(annee.nombre, 1)));
}

void SemainesDeLAnnee::load(const PlanningAnnuel& planning, bool copie)
{
    planning_ = planning;
    modeleLu_ = planning.modeleHebdomadaire;
    semaines_ = GHR_ConstruitCalendrierAnnuel(openFile<F_GHRCAL>(), planning);
    changed_.clear();
    for (int semaine = 0; copie && semaine < int(semaines_.size()); ++semaine) {
        if (semaines_[semaine].saisie)
            changed_.insert(semaine);
    }
}

void SemainesDeLAnnee::changeModeleParDefaut(int modele, bool gardeLePasse)
{
    planning_.modeleHebdomadaire = modele;
    const CalendrierAnnuel avant = semaines_;
    ravo::changeModeleParDefaut(semaines_, modele, gardeLePasse);
    for (int rang = 0; rang < int(semaines_.size()); ++rang) {
        if (semaines_[rang].saisie != avant[rang].saisie)
            changed_.insert(rang);
    }
}

void SemainesDeLAnnee::setModel(int rang, int modele)
{
    SemaineCalendrier& semaine = semaines_[rang];
    semaine.modele = modele;
    semaine.heures = heuresDuModele(modele);
    semaine.selonLeContrat = false;
    // An employee's week may have to undo one of his planning, so even the default is stored.
    semaine.saisie =
        planning_.type == TypeCalendrier::PlanningSalarie || modele != planning_.modeleHebdomadaire;
    changed_.insert(rang);
}

bool SemainesDeLAnnee::save(const PlanningAnnuel& planning)
{
    // A week that equals the default follows it when it changes, even if it was chosen once.
    const bool isModel = planning.type == TypeCalendrier::PlanningModele;
    const bool follows = isModel && planning.modeleHebdomadaire != modeleLu_;
    std::vector<SemaineCalendrier> changed;
    for (int semaine = 0; semaine < int(semaines_.size()); ++semaine) {
        if (changed_.contains(semaine) || (follows && !semaines_[semaine].saisie))
            changed.push_back(semaines_[semaine]);
    }
    const auto calendriers = openFile<F_GHRCAL>();
    payees_.reset();
    if (isModel) {
        PlanningAnnuel avant = planning;
        avant.modeleHebdomadaire = modeleLu_;
        const auto payees = retireSemainesPayees(calendriers, avant, changed);
        if (!payees)
            return false;
        if (!payees->empty())
            payees_ = {payees->front().debut, payees->back().fin};
    }
    return GHR_EnregistreCalendrier(calendriers, planning, changed);
}

void SemainesDeLAnnee::declareRange()
{
    contexte_.bind("premierJour", premierJour_);
    contexte_.bind("dernierJour", dernierJour_);
    contexte_.bind("modele", modele_);
    contexte_.bind("pas", pas_);
    contexte_.onValidate(
        modele_, [](FieldCall& call) { return saisieGroupe(call, TypeFiche::ModeleHebdomadaire); });
    for (const bool first : {true, false})
        contexte_.onValidate(first ? premierJour_ : dernierJour_, [=, this](FieldCall& call) {
            if (!needsCheck(call))
                return Answer::Yes;
            auto jour = DayNumber(call.value.integer());
            if (call.zoom())
                jour = ChoisitSemaine(jour).value_or(Periode{jour, jour}).debut;
            if (jour == 0)
                return refuseAvec(call, programText(u"TPSDAT"));
            const Periode montrees{semaines_.front().debut, derniereSemaine().fin};
            if (isBefore(jour, montrees.debut) || isBefore(montrees.fin, jour))
                return refuseAvec(call, programText(u"TPSMON").arg(FormateDate(montrees.debut),
                                                                   FormateDate(montrees.fin)));
            const Periode semaine{DonneLundiDeLaSemaine(jour), DonneDimancheDeLaSemaine(jour)};
            premierJour_ = first ? semaine.debut : std::min(premierJour_.get(), semaine.debut);
            dernierJour_ = first ? std::max(dernierJour_.get(), semaine.fin) : semaine.fin;
            call.value.setNumber(first ? semaine.debut : semaine.fin);
            return Answer::YesRedisplay;
        });
    contexte_.FIN_STD_DeclareCommande(commandeAppliquer, [this] {
        const SemaineCalendrier& courante = semaines_[annees_[0].courante];
        premierJour_ = courante.debut;
        dernierJour_ = courante.fin;
        modele_ = Byte(planning_.modeleHebdomadaire);
        pas_ = 1;
        if (WINSTD_OuvreEcranStandard(contexte_, Intervalle) == Commande::Valider)
            applyToRange();
        return ScreenAnswer::Redisplay;
    });
}

const SemaineCalendrier& SemainesDeLAnnee::derniereSemaine() const
{
    return semaines_[annees_[1].premiere + annees_[1].nombre - 1];
}

void SemainesDeLAnnee::applyToRange()
{
    for (int rang = 0; rang < annees_[1].premiere + annees_[1].nombre; ++rang) {
        const DayNumber lundi = semaines_[rang].debut;
        const int weeks = daysBetween(premierJour_, lundi) / DaysInAWeek;
        if (lundi >= premierJour_ && lundi <= dernierJour_ && weeks % std::max<int>(pas_, 1) == 0)
            setModel(rang, modele_);
    }
}

} // namespace ravo
