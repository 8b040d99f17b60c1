// The system calendar: which days are not worked, and a note for each day.
#include "features/time/planning/working_time.h"

#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/system_calendar.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/time/planning/day_grid.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/document_editor.h"
#include "toolkit/windows/open_screen.h"

#include <QLocale>

namespace ravo {

namespace {

enum Ecran { JoursDeSemaine = 153, NoteDuJour, Calendrier = 156 };
enum Action {
    Note = 200,
    Bascule,
    Semaine,
    MoisSuivant = 221,
    MoisPrecedent,
    AnneeSuivante,
    AnneePrecedente
};
constexpr int groupeTextes = 210;
constexpr int traitementCalendrier = 2010;

QString noteFile(DayNumber jour)
{
    return QString("UTIL/C%1.BLN").arg(jour);
}

class EcranCalendrierSysteme : public ContexteStandard {
public:
    explicit EcranCalendrierSysteme(Reservation reservation) : reservation_(std::move(reservation))
    {
        grille_.declare(1);
        bindTexts(*this, groupeTextes, [this](int numero) {
            if (numero == 1)
                return ConvertitCasse(
                    QLocale(QLocale::French).toString(toQDate(grille_.jour()), "MMMM yyyy"),
                    Casse::Initiale);
            if (numero == 2)
                return jourEnToutesLettres(grille_.jour());
            if (numero == 3)
                return workedDays();
            return readOneDocument(noteFile(grille_.jour()))->toPlainText();
        });
        declareSaving([this] { return calendrier_ != lu_; },
                      [this] {
                          if (calendrier_.save())
                              return true;
                          MAIN_AfficheBoite(Boite::Information, programText(u"TPSECH"));
                          return false;
                      });
        FIN_STD_DeclareCommande(Bascule, [this] {
            calendrier_.mark(grille_.jour(), !calendrier_.chome(grille_.jour()));
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Note, [this] {
            editDocument(NoteDuJour, noteFile(grille_.jour()));
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Semaine, [this] { return markWeekdays(); });
        for (const auto& [commande, mois] : {std::pair(MoisSuivant, 1),
                                             {MoisPrecedent, -1},
                                             {AnneeSuivante, 12},
                                             {AnneePrecedente, -12}})
            FIN_STD_DeclareCommande(commande, [this, mois = mois] {
                const Periode jours = calendrier_.periode();
                return grille_.avance(mois, DateDepuisJour(jours.debut).annee,
                                      DateDepuisJour(jours.fin).annee);
            });
    }

private:
    AspectDeCase aspectOf(DayNumber jour) const
    {
        const QString numero = QString::number(DateDepuisJour(jour).jour);
        return calendrier_.chome(jour) ? AspectDeCase{numero, QColor(0xFF, 0xE0, 0xC0), {}}
                                       : AspectDeCase{numero};
    }

    QString workedDays() const
    {
        const Periode mois = grille_.periode();
        int worked = 0;
        for (const DayNumber jour : joursDe(mois))
            worked += !calendrier_.chome(jour);
        return accordeEnNombre(
            programText(u"TPSJTR").arg(worked).arg(daysBetween(mois.debut, mois.fin) + 1));
    }

    ScreenAnswer markWeekdays()
    {
        BitSet<1> jours;
        Byte mode = 0;
        const auto choix = std::make_shared<ContexteEcran>();
        choix->bind("jours", jours);
        choix->bind("mode", mode);
        if (OuvreEcran(JoursDeSemaine, choix, {.alwaysModal = true}) == Commande::Valider)
            calendrier_.markJoursDeSemaine(jours, mode == 0);
        return ScreenAnswer::Redisplay;
    }

    const Reservation reservation_;
    CalendrierSysteme calendrier_;
    const CalendrierSysteme lu_ = calendrier_;
    GrilleDeJours grille_{*this, DonneDateDuJour(),
                          [this](DayNumber jour) { return aspectOf(jour); }};
};

} // namespace

void Calend_MenuCalendrier()
{
    Reservation reservation = ReserveFonction(traitementCalendrier);
    if (reservation)
        OuvreEcran(Calendrier, std::make_shared<EcranCalendrierSysteme>(std::move(reservation)));
}

} // namespace ravo
