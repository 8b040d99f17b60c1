// Stamps, rounds and creates events.
#include "core/datamodel/events/event_creation.h"

#include "core/database/own-format/own_files.h"
#include "core/database/transaction.h"
#include "core/forms/lists/file_position.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/time_units.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int longestChain = 10; // natures may follow each other in a circle

void giveNature(F_GHRSAL& evenement, const F_GHR& nature)
{
    constexpr int titleInComment = 30;

    evenement.NE_CodeNature = nature.NE_Code;
    evenement.CT_Nombre = nature.NE_NombreDefaut;
    evenement.IdGHrSal = 0;
    evenement.EV_UniteCaisseCP = nature.NE_UniteCaisseCP;
    evenement.EV_Commentaire = nature.NE_CommentaireParDefaut.isEmpty()
                                   ? nature.NE_Intitule.text().left(titleInComment)
                                   : nature.NE_CommentaireParDefaut.text();
}

Status createFollowers(const EvaluateurOperande& evalue, const File<F_GHR>& natures,
                       const File<F_GHRSAL>& evenements, Horodatage& dernier)
{
    Transaction transaction(evenements);
    for (int count = 0; count < longestChain && !natures->NE_CodeSuivante.isEmpty(); ++count) {
        if (!readNature(natures, natures->NE_CodeSuivante))
            return Status::Refused;
        giveNature(evenements, natures);
        HorodateEvenement(evenements, dernier);
        GHR_ArrondiHorairesEvenement(evalue, evenements, natures);
        if (const Status status = SCREER(evenements); !written(status))
            return status;
    }
    return transaction.commit() ? Status::Done : Status::Failed;
}

int stepOf(const EvaluateurOperande& evalue, const Operand& pas)
{
    constexpr double largest = 32767;
    return int(std::clamp(evalue(pas), -largest, largest));
}

} // namespace

void HorodateEvenement(F_GHRSAL& evenement, Horodatage& dernier)
{
    const DayNumber today = DonneDateDuJour();
    const int firstFree = dernier.jour == today ? dernier.centiemes + 1 : 0;
    dernier = {today, std::max(DonneHeureCentiemes(), firstFree)};

    evenement.EV_DateCreation = dernier.jour;
    evenement.EV_HeureCreation = dernier.centiemes;
    evenement.EV_Utilisateur = currentUserCode();
}

bool GHR_CreeEvenement(const File<F_GHRSAL>& evenements, Horodatage& dernier)
{
    if (evenements->EV_DateCreation == 0)
        HorodateEvenement(evenements, dernier);
    return VARINST_CreeAvecExtension(evenements);
}

bool GHR_CreeEvenementsSuivants(const EvaluateurOperande& evalue, const File<F_GHR>& natures,
                                const File<F_GHRSAL>& evenements, bool enchaine,
                                Horodatage& dernier)
{
    const FileBookmark nature(natures);
    const FileBookmark evenement(evenements);
    if (!enchaine || !readNature(natures, evenements->NE_CodeNature))
        return true;

    const Status status = createFollowers(evalue, natures, evenements, dernier);
    if (status == Status::Full)
        MAIN_AfficheMessage(Boite::Information, MessageStandard::FichierPlein);
    return status == Status::Done;
}

bool readNature(const File<F_GHR>& natures, ShortString<4> code)
{
    if (natures.recordNumber() != 0 && natures->NE_Code == code)
        return true;
    PrepareCleNatureEvenement(natures, code);
    return found(SCHERCHER(natures, 1));
}

void NormaliseTypeNombreNature(F_GHR& nature)
{
    constexpr int absenceReelle = 11, absencePrevue = 13; // options
    constexpr int typeAbsences = 2;

    if (!nature.NE_BaseDeCalcul.test(absenceReelle) &&
        !nature.NE_BaseDeCalcul.test(absencePrevue)) {
        nature.NE_TypeNombre = 0;
        nature.NE_SousType = 0;
    } else if (nature.NE_TypeNombre != typeAbsences) {
        nature.NE_TypeNombre = typeAbsences;
        nature.NE_SousType = std::max<Byte>(nature.NE_SousType, 1);
    }
}

int ArrondiHeure(int heure, int regle, int pas)
{
    if (pas == 0)
        return heure;
    const int lower = heure - heure % pas;
    const int upper = lower == heure ? heure : lower + pas;
    switch (regle) {
    case RegleArrondiHeure::Aucune:
        return heure;
    case RegleArrondiHeure::Inferieur:
        return lower;
    case RegleArrondiHeure::Superieur:
        return upper;
    case RegleArrondiHeure::PlusProche:
        return heure - lower <= upper - heure ? lower : upper;
    case RegleArrondiHeure::Imposee:
        return pas;
    default:
        return 0;
    }
}

void GHR_ArrondiHorairesEvenement(const EvaluateurOperande& evalue, F_GHRSAL& evenement,
                                  const F_GHR& nature)
{
    // The arrival rule decides for both times whether midnight starts the next day.
    const int arrivee = nature.NE_TypeArrondiHeureArrivee;
    const bool rollsOver =
        arrivee == RegleArrondiHeure::Superieur || arrivee == RegleArrondiHeure::PlusProche;
    const auto roundTime = [&](Int16& heure, Day& jour, int regle, const Operand& pas) {
        heure = ArrondiHeure(heure, regle, stepOf(evalue, pas));
        if (heure < MinutesInADay || !rollsOver)
            return false;
        heure -= MinutesInADay;
        jour = addDays(jour, 1);
        return true;
    };

    roundTime(evenement.EV_HeureDebut, evenement.EV_PeriodeDebut, arrivee,
              nature.NE_ValeurArrondiHeureArrivee);
    const bool endMoved =
        roundTime(evenement.EV_HeureFin, evenement.EV_PeriodeFin, nature.NE_TypeArrondiHeureDepart,
                  nature.NE_ValeurArrondiHeureDepart);
    if (endMoved && evenement.EV_PeriodeDebut >= evenement.EV_PeriodeFin) {
        evenement.EV_PeriodeDebut = evenement.EV_PeriodeFin;
        evenement.EV_HeureDebut = std::min(evenement.EV_HeureDebut, evenement.EV_HeureFin);
    }
    // Work that goes on after midnight ends on the day that it is now said to start.
    evenement.EV_PeriodeFin = std::max(evenement.EV_PeriodeFin, evenement.EV_PeriodeDebut);
}

double DureeEnHeures(int debut, int fin)
{
    return (fin - debut + (fin < debut ? MinutesInADay : 0)) / 60.0;
}

} // namespace ravo
