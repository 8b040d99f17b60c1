#include "features/reports/hr/events/calendar_report.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/time_tables.h"
#include "core/printing/print_job.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "features/time/parameters/nature_fields.h"
#include "features/time/parameters/table_fields.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

constexpr int joursAuPlus = 62;
constexpr int typeAbsences = 2;
constexpr int tableMois = 4;
constexpr int messageTropLong = 5407;
constexpr int gris = 0xDEDEDE;
constexpr int blanc = 0xFFFFFF;
constexpr int trait = 0xC8CED8;
enum Champ { Jour = 804, EnTete, Mois, Presents, Legende };
constexpr int blocTotaux = 41;

} // namespace

void TObjetCalendrier::CreeEnvironnement()
{
    TObjetEditionRien::CreeEnvironnement();
    lecture = LireSal::Fiche;
    type_ = typeAbsences;
    modePeriode = ModePeriode::Dates;
    const DayNumber first = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    setPeriode({first, DonneFinDeMois(addDays(DonneFinDeMois(first), 1))});
}

void TObjetCalendrier::EnregistreGestionnaires()
{
    TObjetEditionRien::EnregistreGestionnaires();
    bind("tousLesPlannings", tousLesPlannings_);
    bind("planning", planning_);
    bind("typeEvenements", type_);
    bind("nbSalaries", salaries_);
    bindComputed("mois", [this] { return mois(); });
    onField(type_, {.display = [](FieldCall& call) {
                offreLesTypes(call, true);
                return Answer::Yes;
            }});
    onField(tousLesPlannings_, [this](FieldCall& call) {
        if (call.validating() && call.changed())
            selectionModifiee();
        return reaffiche(call);
    });
    onField(planning_, [this](FieldCall& call) { return choosePlanning(call); });
    onField(Jour, [this](FieldCall& call) { return draw(call); });
    onField(Legende, [this](FieldCall& call) { return explain(call); });
    onField(EnTete, [this](FieldCall& call) {
        const std::optional<std::size_t> rank = rangDe(call.field);
        if (!rank)
            return Answer::No;
        const CalendarDate day = DateDepuisJour(addDays(debut, int(*rank)));
        IMPRESS_ColoreChamp(day.mois % 2 == 0 ? gris : blanc, 0, trait);
        call.value.setText(QString::number(day.jour));
        return Answer::Yes;
    });
    onField(Mois, [this](FieldCall& call) {
        const std::optional<std::size_t> rank = rangDe(call.field);
        call.value.setText(rank ? moisAuDessusDe(int(*rank)) : QString());
        return Answer::Yes;
    });
    onField(Presents, [this](FieldCall& call) {
        const std::optional<std::size_t> rank = rangDe(call.field);
        if (!rank)
            return Answer::No;
        IMPRESS_ColoreChamp(blanc, 0, trait);
        call.value.setText(QString::number(presents_[*rank]));
        return Answer::Yes;
    });
}

Answer TObjetCalendrier::choosePlanning(FieldCall& call)
{
    if (call.displaying())
        return tousLesPlannings_ ? Answer::Disabled : Answer::Yes;
    if (!needsCheck(call))
        return Answer::Yes;
    selectionModifiee();
    return saisieTableTemps(call, TableTemps::Plannings);
}

Lancement TObjetCalendrier::LanceImpression()
{
    if (TObjetEditionRien::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    const int length = daysBetween(debut, fin) + 1;
    if (length > joursAuPlus) {
        tell(messageTropLong);
        return Lancement::Arret;
    }
    aspects_.emplace(FiltreCalendrier{.type = type_});
    presents_.assign(length, 0);
    salaries_ = 0;
    return Lancement::Continue;
}

bool TObjetCalendrier::ValideEvenement(const F_SAL& candidat, bool)
{
    LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Fiche);
    const F_RENSSAL& personne = *apart_.add<F_RENSSAL>();
    return !presencesDe(personne, periode()).empty() &&
           (tousLesPlannings_ ||
            personne.FP_GHR_CodePAM.text().trimmed() == planning_.text().trimmed());
}

void TObjetCalendrier::AvantColonneSalarie(Colonne&)
{
    jours_ = GHRCAL_ConstruitJours(evaluation(), periode(), {.type = type_});
    ++salaries_;
    for (std::size_t rank = 0; rank < jours_.size(); ++rank)
        presents_[rank] += jours_[rank].travail && !jours_[rank].absent;
}

bool TObjetCalendrier::FicheSuivante(bool premiere)
{
    variante = true;
    return premiere;
}

// --- What it prints

std::optional<std::size_t> TObjetCalendrier::rangDe(const DescripteurChamp& champ) const
{
    const std::size_t rank = DeuxChiffresEnNombre(champ.Code) - 1;
    return rank < presents_.size() ? std::optional(rank) : std::nullopt;
}

Answer TObjetCalendrier::draw(FieldCall& call)
{
    const std::optional<std::size_t> rank = rangDe(call.field);
    if (!rank || *rank >= jours_.size())
        return Answer::No;
    const int code = jours_[*rank].code;
    const AspectDuJour aspect = (*aspects_)[code];
    IMPRESS_ColoreChamp(code == JourOuvre ? blanc : aspect.fond,
                        code == JourOuvre ? 0 : aspect.texte, trait);
    call.value.setText(aspect.lettre);
    return Answer::Yes;
}

// "M : Maladie", in the colours of those days.
Answer TObjetCalendrier::explain(FieldCall& call)
{
    const auto entries = aspects_->legende(true);
    const std::size_t rank = DeuxChiffresEnNombre(call.field.Code) - 1;
    if (rank >= entries.size())
        return Answer::No;
    const auto& [titre, code] = entries[rank];
    const AspectDuJour aspect = (*aspects_)[code];
    IMPRESS_ColoreChamp(aspect.fond, aspect.texte);
    call.value.setText(aspect.lettre.trimmed().isEmpty() ? titre : aspect.lettre + " : " + titre);
    return Answer::Yes;
}

// "Mars 2026", over the first of its days that has room for it.
QString TObjetCalendrier::moisAuDessusDe(int rang) const
{
    constexpr int place = 5;
    const DayNumber day = addDays(debut, rang);
    const CalendarDate date = DateDepuisJour(day);
    const int shown = daysBetween(day, std::min(fin.get(), DonneFinDeMois(day))) + 1;
    if ((rang != 0 && date.jour != 1) || shown < place)
        return {};
    return QString("%1 %2").arg(LibelleCodeTable(tableMois, date.mois + 1)).arg(date.annee);
}

// "Février, mars 2026"
QString TObjetCalendrier::mois() const
{
    QStringList months;
    for (DayNumber day = debut; !isBefore(fin, day); day = addDays(DonneFinDeMois(day), 1)) {
        const CalendarDate date = DateDepuisJour(day);
        const bool lastOfYear = date.mois == 12 || isBefore(fin, addDays(DonneFinDeMois(day), 1));
        const QString month = LibelleCodeTable(tableMois, date.mois + 1);
        months << (months.isEmpty() ? month : month.toLower()) +
                      (lastOfYear ? QString(" %1").arg(date.annee) : QString());
    }
    return months.join(", ");
}

bool TObjetCalendrier::EtapeFinGroupeSansSuite()
{
    etat = Etat::Cloture;
    return true;
}

// The company's own days, with those who are there.
bool TObjetCalendrier::EtapeSpecifique()
{
    if (etat != Etat::Cloture)
        return false;
    etat = Etat::PremierSpecifique;
    jours_ = GHRCAL_ConstruitJours(*evaluation().donnees, periode());
    return true;
}

void TObjetCalendrier::BlocsSpecifiques(Blocs& blocs)
{
    if (etat != Etat::Cloture)
        blocs.set(blocTotaux);
}

const AtStartUp atStartUp([] {
    registerReport(498,
                   {GenreEdition::Calendrier, 5418, 0, "CALENDRIER", fabriqueDe<TObjetCalendrier>});
});

} // namespace ravo
