#include "features/time/planning/day_grid.h"

#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/time_units.h"
#include "toolkit/windows/look/colours.h"

#include <QLocale>

namespace ravo {

namespace {

constexpr int commandeAfficher = 250;

int daysSinceMonday(DayNumber jour)
{
    return (JourDeLaSemaine(jour) - Lundi + DaysInAWeek) % DaysInAWeek;
}

} // namespace

QString jourEnToutesLettres(DayNumber jour)
{
    const QDate date = toQDate(jour);
    QString text =
        QLocale(QLocale::French)
            .toString(date, date.day() == 1 ? "dddd d'er' MMMM yyyy" : "dddd d MMMM yyyy");
    text[0] = text[0].toUpper();
    return text;
}

GrilleDeJours::GrilleDeJours(ContexteStandard& contexte, DayNumber jour,
                             std::function<AspectDeCase(DayNumber)> aspect)
    : contexte_(contexte), jour_(jour), aspect_(std::move(aspect))
{
    contexte.FIN_STD_DeclareCommande(commandeAfficher, [] { return ScreenAnswer::Redisplay; });
}

void GrilleDeJours::declare(int champ)
{
    contexte_.onField(champ, [this](FieldCall& call) { return handle(call); });
}

int GrilleDeJours::annee() const
{
    return DateDepuisJour(jour_).annee;
}

Periode GrilleDeJours::periode() const
{
    return annuelle ? Periode{JourDepuisDate(1, 1, annee()), JourDepuisDate(31, 12, annee())}
                    : Periode{DonneDebutDeMois(jour_), DonneFinDeMois(jour_)};
}

ScreenAnswer GrilleDeJours::avance(int mois, int premiereAnnee, int derniereAnnee)
{
    const DayNumber next = AjouteMois(DonneDebutDeMois(jour_), mois);
    const int reached = next != 0 ? DateDepuisJour(next).annee : 0;
    if (reached < premiereAnnee || reached > derniereAnnee) {
        bip_erreur();
        return ScreenAnswer::Stay;
    }
    jour_ = next;
    return ScreenAnswer::Redisplay;
}

std::optional<DayNumber> GrilleDeJours::dayAt(Cellule place) const
{
    if (annuelle)
        return checkedDay(place.colonne, place.ligne, annee());
    const Periode mois = periode();
    const DayNumber jour = addDays(mois.debut, (place.ligne - 1) * DaysInAWeek + place.colonne - 1 -
                                                   daysSinceMonday(mois.debut));
    return jour >= mois.debut && jour <= mois.fin ? std::optional(jour) : std::nullopt;
}

Cellule GrilleDeJours::placeOf(DayNumber jour) const
{
    const CalendarDate date = DateDepuisJour(jour);
    if (annuelle)
        return {date.mois, date.jour};
    const int rang = date.jour - 1 + daysSinceMonday(DonneDebutDeMois(jour));
    return {rang / DaysInAWeek + 1, rang % DaysInAWeek + 1};
}

Answer GrilleDeJours::handle(FieldCall& call)
{
    auto* control = dynamic_cast<TTableur2*>(call.field.controle);
    if (!control)
        return Answer::Yes;
    if (call.entering())
        return dayAt(control->CelluleDemandee()) ? Answer::LockCell : Answer::No;
    if (!call.displaying())
        return Answer::No;
    control->deplacee = [this](Cellule place) {
        const std::optional<DayNumber> jour = dayAt(place);
        if (jour && std::exchange(jour_, *jour) != *jour)
            FIN_STD_EnvoieCommande(contexte_.ecran(), {Command::Screen, commandeAfficher});
    };
    draw(*control);
    return Answer::Yes;
}

void GrilleDeJours::draw(TTableur2& control)
{
    for (int ligne = 1; ligne <= control.NbLignes(); ++ligne) {
        for (int colonne = 1; colonne <= control.NbColonnes(); ++colonne) {
            const Cellule place{ligne, colonne};
            const std::optional<DayNumber> jour = dayAt(place);
            const AspectDeCase aspect = jour ? aspect_(*jour) : AspectDeCase{{}, Colour::window};
            control.FixeTexte(place, aspect.texte);
            control.ColoreCellule(place, aspect.fond, aspect.encre);
        }
    }
    if (control.CelluleActive() != placeOf(jour_))
        control.AtteintCellule(placeOf(jour_));
}

} // namespace ravo
