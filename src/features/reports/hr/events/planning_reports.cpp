#include "features/reports/hr/events/planning_reports.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/forms/valeur.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"

#include <QLocale>

namespace ravo {

namespace {

constexpr int messageNature = 5406;
constexpr int labelTotal = 109;

QString titleOf(const F_GHR& nature)
{
    return nature.NE_IntituleCourt.isEmpty() ? nature.NE_Intitule.text()
                                             : nature.NE_IntituleCourt.text();
}

// "Absence pour maladie (heures)" says how it is typed, too.
QString withoutUnit(const QString& title)
{
    const qsizetype unit = title.endsWith(')') ? title.lastIndexOf(" (") : -1;
    return unit > 0 ? title.left(unit) : title;
}

double valueOn(const std::map<QString, std::map<DayNumber, double>>& values, const QString& nature,
               DayNumber jour)
{
    const auto days = values.find(nature);
    if (days == values.end())
        return 0;
    const auto value = days->second.find(jour);
    return value == days->second.end() ? 0 : value->second;
}

} // namespace

void TObjetEditionEvt::CreeEnvironnement()
{
    TObjetEditionEvenements::CreeEnvironnement();
    natureChoisie_ = parametresTemps().NatureHTrav;
}

void TObjetEditionEvt::EnregistreGestionnaires()
{
    TObjetEditionEvenements::EnregistreGestionnaires();
    bindNature("natureChoisie", natureChoisie_);
    bindNature("natureComparee", natureComparee_);
    bind("coupureSemaine", coupureSemaine_);
    bind("naturesSurPages", naturesSurPages_);
    bind("pageParSalarie", pageParGroupe);
    bindComputed("absence", [this] { return ligne_.absence; });
    bindComputed("libelleTotal", [this] { return libelleTotal(); });
    // A total of the whole report has no day.
    bindComputed("semaine", [this] {
        const DayNumber jour = ligne_.evenement.EV_PeriodeDebut;
        return jour == 0 ? 0 : semaineAffichee(jour);
    });
    bindComputed("jourDeSemaine", [this] {
        if (ligne_.evenement.EV_PeriodeDebut == 0 ||
            ligne_.evenement.EV_PeriodeFin != ligne_.evenement.EV_PeriodeDebut)
            return QString();
        const CalendarDate day = DateDepuisJour(ligne_.evenement.EV_PeriodeDebut);
        return QLocale(QLocale::French).toString(QDate(day.annee, day.mois, day.jour), u"dddd");
    });
    const auto time = [this](Int16 F_GHRSAL::*minutes) {
        const int value = ligne_.evenement.*minutes;
        return value == 0 ? QString() : HEURE_Formate(value);
    };
    bindComputed("heureDebut", [=] { return time(&F_GHRSAL::EV_HeureDebut); });
    bindComputed("heureFin", [=] { return time(&F_GHRSAL::EV_HeureFin); });
    bindComputed("duree", [this] {
        constexpr int day = 24 * 60;
        const int minutes = ligne_.evenement.EV_HeureFin - ligne_.evenement.EV_HeureDebut;
        return (minutes < 0 ? minutes + day : minutes) / 60.0; // it may end the next day
    });
    bindComputed("comparee", [this] { return valeurEnColonne(0); });
    bindComputed("titreComparee", [this] { return titreDeColonne(0); });
    for (int column = 1; column <= int(ligne_.autres.size()); ++column) {
        bindComputed(QString("autre%1").arg(column),
                     [this, column] { return valeurEnColonne(column); });
        bindComputed(QString("titreAutre%1").arg(column),
                     [this, column] { return titreDeColonne(column); });
    }
}

// The first column is that of the nature compared. Without one, the others start there.
std::optional<std::size_t> TObjetEditionEvt::autreEnColonne(int colonne)
{
    const std::size_t rank = colonne - (nature(natureComparee_) ? 1 : 0);
    return rank < ligne_.autres.size() ? std::optional(rank) : std::nullopt;
}

double TObjetEditionEvt::valeurEnColonne(int colonne)
{
    if (colonne == 0 && nature(natureComparee_))
        return ligne_.comparee;
    const std::optional<std::size_t> rank = autreEnColonne(colonne);
    return rank ? ligne_.autres[*rank] : 0;
}

QString TObjetEditionEvt::titreDeColonne(int colonne)
{
    if (const F_GHR* comparee = nature(natureComparee_); comparee && colonne == 0)
        return titleOf(*comparee);
    const std::optional<std::size_t> rank = autreEnColonne(colonne);
    const std::size_t own = (ligne_.page - 1) * ligne_.autres.size() + rank.value_or(0);
    return rank && own < colonnes_.size() ? titleOf(*colonnes_[own]) : QString();
}

Lancement TObjetEditionEvt::LanceImpression()
{
    if (nature(natureChoisie_))
        return TObjetEditionEvenements::LanceImpression();
    tell(messageNature);
    return Lancement::Arret;
}

// Someone without a payslip to come may have a planning beyond his departure.
bool TObjetEditionEvt::ValideEvenement(const F_SAL& candidat, bool force)
{
    if (candidat.SA_Etat_Paie == EtatPaie::HorsPaie) {
        LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Fiche);
        if (presencesDe(*apart_.add<F_RENSSAL>(), periode()).empty())
            return false;
    }
    return TObjetEditionEvenements::ValideEvenement(candidat, force);
}

// One of these must exist: the dashboard and the time sheet do without a planning.
std::vector<F_GHRSAL> TObjetEditionEvt::evenementsDe(const F_SAL& salarie)
{
    const int numero = salarie.SA_No_Salarie;
    std::vector<F_GHRSAL> events =
        evenementsFinissant(apart_.add<F_EVTPOS>().as<F_GHRSAL>(), numero, periode());
    if (genre != GenreEdition::Positions && genre != GenreEdition::BordereauDesTemps)
        std::ranges::copy(evenementsFinissant(apart_.add<F_GHRSAL>(), numero, periode()),
                          std::back_inserter(events));
    std::erase_if(events, [this](const F_GHRSAL& event) {
        return isCancelled(event) || event.NE_CodeNature != natureChoisie_;
    });
    return events;
}

TObjetEditionEvt::ParJour TObjetEditionEvt::parJour(const std::vector<F_GHRSAL>& evenements)
{
    ParJour values;
    for (const F_GHRSAL& event : evenements) {
        if (isCancelled(event))
            continue;
        for (const DayNumber day : joursDe({event.EV_PeriodeDebut, event.EV_PeriodeFin}))
            values[event.NE_CodeNature][day] += valeurDuJour(*evaluation().donnees, event, day);
    }
    return values;
}

// The natures that NE_Imprimable adds to the chosen one, or to the one compared.
double TObjetEditionEvt::somme(const ParJour& valeurs, int liste, DayNumber jour)
{
    double sum = 0;
    for (const auto& [code, nature] : natures()) {
        if (nature.NE_Imprimable == liste && nature.NE_Code != natureChoisie_ &&
            nature.NE_Code != natureComparee_)
            sum += valueOn(valeurs, code, jour);
    }
    return sum;
}

// By day, whether or not they end within the period.
std::map<DayNumber, QString> TObjetEditionEvt::absencesDe(const F_SAL& salarie)
{
    const Periode jours = periode();
    std::map<DayNumber, QString> names;
    for (const F_GHRSAL& event : evenementsFinissant(apart_.add<F_GHRSAL>(), salarie.SA_No_Salarie,
                                                     {jours.debut, DateSansFin})) {
        const F_GHR* own = nature(event.NE_CodeNature);
        if (isCancelled(event) || isBefore(jours.fin, event.EV_PeriodeDebut) || !own ||
            own->NE_TypeNombre != TypeNature::Absences)
            continue;
        for (const DayNumber day : joursDe({std::max<DayNumber>(event.EV_PeriodeDebut, jours.debut),
                                            std::min<DayNumber>(event.EV_PeriodeFin, jours.fin)}))
            names[day] = withoutUnit(titleOf(*own));
    }
    return names;
}

// An absence of the payslip has no column of its own: it is in that of the same kind. What another
// indemnity pays is in none.
double TObjetEditionEvt::valeurDeColonne(const ParJour& valeurs, const F_GHR& colonne,
                                         DayNumber jour)
{
    double sum = valueOn(valeurs, colonne.NE_Code, jour);
    if (colonne.NE_TypeNombre != TypeNature::Absences)
        return sum;
    for (const auto& [code, nature] : natures()) {
        F_GHRSAL absence;
        giveNatureTo(absence, nature);
        const bool hasColumn =
            nature.NE_Code == natureComparee_ || std::ranges::count(colonnes_, &nature) != 0;
        if (!hasColumn && nature.NE_TypeNombre == colonne.NE_TypeNombre &&
            nature.NE_SousType == colonne.NE_SousType && !estChomee(*evaluation().donnees, absence))
            sum += valueOn(valeurs, code, jour);
    }
    return sansBruit(sum);
}

bool TObjetEditionEvt::jourRetenu(DayNumber jour, const ParJour& prevu,
                                  const ParJour& realise) const
{
    const auto has = [&](const ParJour& values) {
        const auto days = values.find(natureChoisie_);
        return days != values.end() && days->second.contains(jour);
    };
    return has(prevu) || (genre != GenreEdition::Positions && has(realise));
}

double TObjetEditionEvt::valeurPrevue(DayNumber jour, const ParJour& prevu)
{
    return valueOn(prevu, natureChoisie_, jour);
}

DayNumber TObjetEditionEvt::debutDeSemaine(DayNumber jour) const
{
    // 0 is Monday there, and Saturday in JourSemaine.
    const int first = (parametresTemps().DebutSemaine + int(Lundi)) % DaysInAWeek;
    return addDays(jour, -((int(JourDeLaSemaine(jour)) - first + DaysInAWeek) % DaysInAWeek));
}

std::vector<const F_GHR*> TObjetEditionEvt::autresNatures()
{
    std::vector<const F_GHR*> others;
    const int option =
        colonnesPrevues() ? OptionNature::GenereeAuPrevu : OptionNature::GenereeAuReel;
    for (const auto& [code, nature] : natures()) {
        if (nature.NE_Code != natureChoisie_ && nature.NE_Code != natureComparee_ &&
            nature.NE_BaseDeCalcul.test(OptionNature::DansLaGrille) &&
            nature.NE_BaseDeCalcul.test(option))
            others.push_back(&nature);
    }
    return others;
}

QString TObjetEditionEvt::masqueSelonLesNatures(const QString& large)
{
    constexpr int upright = 2;
    return autresNatures().size() <= upright ? large + 'P' : large;
}

std::vector<LigneEvenement> TObjetEditionEvt::lignesDe(const F_SAL& salarie)
{
    enum Liste { DeLaComparee = 1, DeLaChoisie = 2 };
    const Periode jours = periode();
    const auto read = [&](const File<F_GHRSAL>& file) {
        return evenementsFinissant(file, salarie.SA_No_Salarie, jours);
    };
    const std::vector<F_GHRSAL> planning = read(apart_.add<F_EVTPOS>().as<F_GHRSAL>());
    const std::vector<F_GHRSAL> events = sansLesAbsences(read(apart_.add<F_GHRSAL>()));
    const ParJour planned = parJour(planning);
    const ParJour done = parJour(events);
    std::map<DayNumber, QString> absences = absencesDe(salarie);

    colonnes_ = autresNatures();
    constexpr int columns = std::tuple_size_v<decltype(LigneEvenement::autres)>;
    const int pages =
        naturesSurPages_ ? std::max<int>((colonnes_.size() + columns - 1) / columns, 1) : 1;

    std::vector<LigneEvenement> lines;
    for (int page = 1; page <= pages; ++page) {
        for (const DayNumber jour : joursDe(jours)) {
            if (!jourRetenu(jour, planned, done))
                continue;
            LigneEvenement line{
                .nature = nature(natureChoisie_), .absence = absences[jour], .page = page};
            const auto ofDay = [&](const F_GHRSAL& event) {
                return event.NE_CodeNature == natureChoisie_ && event.EV_PeriodeDebut == jour;
            };
            // Its times, real ones first.
            for (const std::vector<F_GHRSAL>* source : {&planning, &events}) {
                if (const auto event = std::ranges::find_if(*source, ofDay); event != source->end())
                    line.evenement = *event;
            }
            line.evenement.EV_PeriodeDebut = line.evenement.EV_PeriodeFin = jour;
            // The same days on a further page count once.
            if (page == 1) {
                line.prevu = valeurPrevue(jour, planned);
                line.realise =
                    sansBruit(valueOn(done, natureChoisie_, jour) + somme(done, DeLaChoisie, jour));
            }
            line.comparee =
                sansBruit(valueOn(colonnesPrevues() ? planned : done, natureComparee_, jour) +
                          (colonnesPrevues() ? 0 : somme(done, DeLaComparee, jour)));
            for (int column = 0; column < columns; ++column) {
                const std::size_t rank = (page - 1) * columns + column;
                if (rank < colonnes_.size())
                    line.autres[column] =
                        valeurDeColonne(colonnesPrevues() ? planned : done, *colonnes_[rank], jour);
            }
            if (coupureSemaine_)
                line.groupe = FormateDate(debutDeSemaine(jour));
            lines.push_back(line);
        }
    }
    const bool sansReel =
        std::ranges::all_of(lines, [](const LigneEvenement& line) { return line.realise == 0; });
    for (LigneEvenement& line : lines)
        line.sansReel = sansReel;
    return lines;
}

QString TObjetEditionEvt::libelleDeGroupe(const LigneEvenement& ligne) const
{
    return programText(u"EVTSEM").arg(
        semaineAffichee(debutDeSemaine(ligne.evenement.EV_PeriodeDebut)));
}

// The total of several employees is a line, under that of the last one.
void TObjetEditionEvt::BlocsEtatDebut(Blocs& blocs)
{
    if (phase != Phase::Totaux)
        TObjetEditionEvenements::BlocsEtatDebut(blocs);
}

void TObjetEditionEvt::BlocsFicheVariante(Blocs& blocs)
{
    if (phase == Phase::Totaux)
        blocs.set(BlocEdition::Fiche);
    else
        TObjetEditionEvenements::BlocsFicheVariante(blocs);
}

QString TObjetEditionEvt::libelleTotal() const
{
    const QString total = LibelleCodeC(labelTotal);
    if (phase != Phase::Totaux)
        return total;
    const Colonne& shown = colonnes.front();
    return shown.genre == GenreColonne::Total ? programText(u"GATOTG")
                                              : total + ' ' + shown.ligne.salarie.SA_Nom.text();
}

// --- The three reports

void TObjetEvtPOS::EnregistreGestionnaires()
{
    TObjetEditionEvt::EnregistreGestionnaires();
    bind("totauxSeuls", totauxSeuls_);
}

Lancement TObjetEvtPOS::LanceImpression()
{
    masque = totauxSeuls_ ? "EvtPOT" : masqueSelonLesNatures("EvtPOS");
    return TObjetEditionEvt::LanceImpression();
}

void TObjetEvtBor::EnregistreGestionnaires()
{
    TObjetEditionEvt::EnregistreGestionnaires();
    bind("avecPrevu", avecPrevu_);
}

Lancement TObjetEvtBor::LanceImpression()
{
    masque = masqueSelonLesNatures(avecPrevu_ ? "EvtBorPs" : "EvtBors");
    return TObjetEditionEvt::LanceImpression();
}

Lancement TObjetEvtFeu::LanceImpression()
{
    masque = masqueSelonLesNatures("EvtFeus");
    return TObjetEditionEvt::LanceImpression();
}

// --- The dashboard

void TObjetEvtTaBor::CreeEnvironnement()
{
    TObjetEditionEvt::CreeEnvironnement();
    coupureSemaine_ = false;
}

void TObjetEvtTaBor::EnregistreGestionnaires()
{
    TObjetEditionEvt::EnregistreGestionnaires();
    bind("vueHebdomadaire", vueHebdomadaire_);
    bind("cumuls", cumuls_);
    bind("affichePrevu", affichePrevu_);
    bind("afficheRealise", afficheRealise_);
    bind("ecarts", ecarts_);
    bind("sourcePrevu", sourcePrevu_);
    // At least one of the two shows; only both have something to compare.
    const auto either = [this](bool& shown, bool& other) {
        onValidate(shown, [this, &other](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            ecarts_ = call.value.integer() != 0 && other;
            other |= call.value.integer() == 0;
            return Answer::YesRedisplay;
        });
    };
    either(affichePrevu_, afficheRealise_);
    either(afficheRealise_, affichePrevu_);
    enabledIf(ecarts_, [this] { return affichePrevu_ && afficheRealise_; });
    enabledIf(FieldKey::value(sourcePrevu_), [this] { return affichePrevu_; });
}

Lancement TObjetEvtTaBor::LanceImpression()
{
    masque = "EvtTBo";
    if (affichePrevu_ && afficheRealise_)
        masque += QString(ecarts_ ? "e" : "") + (cumuls_ ? "c" : "");
    else
        masque += affichePrevu_ ? "pc" : "rc";
    return TObjetEditionEvt::LanceImpression();
}

bool TObjetEvtTaBor::jourRetenu(DayNumber jour, const ParJour&, const ParJour&) const
{
    return std::ranges::any_of(
        presences_, [=](const TPresenceSociete& presence) { return estPresent(presence, jour); });
}

// The hours of his weekly model, but for the days off that it names.
double TObjetEvtTaBor::valeurPrevue(DayNumber jour, const ParJour& prevu)
{
    if (!affichePrevu_)
        return 0;
    if (sourcePrevu_ == Planning)
        return TObjetEditionEvt::valeurPrevue(jour, prevu);
    const auto prevues = HeuresPrevues(evaluation(), {jour, jour}).jourModele(jour);
    return prevues.travaille ? prevues.heures.HTrav.get() : 0;
}

std::vector<LigneEvenement> TObjetEvtTaBor::lignesDe(const F_SAL& salarie)
{
    presences_ = presencesDe(*fiche, periode());
    std::vector<LigneEvenement> days = TObjetEditionEvt::lignesDe(salarie);
    if (!vueHebdomadaire_)
        return days;
    std::vector<LigneEvenement> weeks;
    for (const LigneEvenement& day : days) {
        const DayNumber first = debutDeSemaine(day.evenement.EV_PeriodeDebut);
        if (weeks.empty() || debutDeSemaine(weeks.back().evenement.EV_PeriodeDebut) != first) {
            F_GHRSAL& whole = weeks.emplace_back(day).evenement;
            whole.EV_HeureDebut = whole.EV_HeureFin = 0;
            continue;
        }
        LigneEvenement& week = weeks.back();
        week.evenement.EV_PeriodeFin = day.evenement.EV_PeriodeFin;
        week.prevu = sansBruit(week.prevu + day.prevu);
        week.realise = sansBruit(week.realise + day.realise);
        if (week.absence.isEmpty())
            week.absence = day.absence;
    }
    return weeks;
}

const AtStartUp atStartUp([] {
    const auto registers = [](int commande, DescriptionEdition description) {
        description.traits.horsPaie = true;
        registerReport({.numero = commande, .travaux = {Travail::Planning}}, description);
    };
    using namespace GenreEdition;
    registers(368, {Positions, 5414, 0, "EvtPOS", fabriqueDe<TObjetEvtPOS>});
    registers(369, {BordereauDesTemps, 5415, 0, "EvtBors", fabriqueDe<TObjetEvtBor>});
    registers(370, {FeuilleDeTemps, 5416, 0, "EvtFeus", fabriqueDe<TObjetEvtFeu>});
    registers(371, {TableauDeBord, 5417, 0, "EvtTBorc", fabriqueDe<TObjetEvtTaBor>});
});

} // namespace ravo
