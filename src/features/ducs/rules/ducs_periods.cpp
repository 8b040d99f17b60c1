#include "features/ducs/rules/ducs_periods.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"

#include <QTime>

namespace ravo {

GenreDUCS genreDePeriodicite(int periodicite)
{
    return periodicite < PeriodiciteDUCS::Trimestre ? GenreDUCS::Mois
           : periodicite < PeriodiciteDUCS::Annee   ? GenreDUCS::Trimestre
                                                    : GenreDUCS::Annee;
}

GenreDUCS genreDeDeclaration(const F_DUCS1& entete)
{
    return entete.D1_Mois != 0        ? GenreDUCS::Mois
           : entete.D1_Trimestre != 0 ? GenreDUCS::Trimestre
                                      : GenreDUCS::Annee;
}

Periode periodeContenant(DayNumber jour, GenreDUCS genre)
{
    const TypePeriode type = genre == GenreDUCS::Annee       ? TypePeriode::Annee
                             : genre == GenreDUCS::Trimestre ? TypePeriode::Trimestre
                                                             : TypePeriode::Mois;
    return TObjetDates::DonneBornesPeriode(type, jour, false);
}

DayNumber finDesPaies()
{
    return SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
}

Periode DUCS_E_PeriodeEntiere(GenreDUCS genre)
{
    const Class_PAI& parametres = SocieteCourante->DonnePAI();
    const Periode mois = parametres.DonneMoisDePaie();
    return genre == GenreDUCS::Mois ? mois
           : genre == GenreDUCS::Trimestre
               ? TObjetDates::DonneBornesPeriode(TypePeriode::Trimestre, mois.debut, false)
               : parametres.DonneDatesPeriode();
}

Periode DUCS_E_CalculeBornes(GenreDUCS genre)
{
    const Periode whole = DUCS_E_PeriodeEntiere(genre);
    return {whole.debut, std::min(whole.fin, finDesPaies())};
}

void setPeriodeDUCS(F_DUCS1& entete, GenreDUCS genre, const Periode& periode)
{
    const CalendarDate debut = DateDepuisJour(periode.debut);
    const bool annuelle = genre == GenreDUCS::Annee;
    entete.D1_Annee = Byte((annuelle ? DateDepuisJour(periode.fin).annee : debut.annee) % 100);
    entete.D1_Trimestre = annuelle ? 0 : Byte(NumeroTrimestre(debut.mois, false));
    entete.D1_Mois = genre == GenreDUCS::Mois ? Byte(MoisDansTrimestre(debut.mois, false)) : 0;
}

DayNumber DUCS_E_DateSelonReference(DayNumber jour, const TRegleJour& regle)
{
    enum { PremierDuMois, DernierDuMois, PremierDuMoisSuivant };
    switch (regle.Reference) {
    case PremierDuMois:
        return addDays(DonneDebutDeMois(jour), regle.Decalage);
    case DernierDuMois:
        return addDays(DonneFinDeMois(jour), regle.Decalage);
    case PremierDuMoisSuivant:
        return addDays(DonneFinDeMois(jour), regle.Decalage + 1);
    default:
        return 0;
    }
}

void DUCS_E_PeriodeEditee(F_DUCS1& entete)
{
    const GenreDUCS genre = genreDeDeclaration(entete);
    const DayNumber paiement = entete.D1_.DatedeVersement;
    const bool shifted =
        genre == GenreDUCS::Mois && entete.D1_DecalagePaiement != 0 && paiement != 0;
    const CalendarDate date = DateDepuisJour(shifted ? paiement : PeriodeDUCS(entete).fin);
    entete.D1_AnneeEditee = Byte(date.annee % 100);
    entete.D1_TrimestreEdite =
        genre == GenreDUCS::Annee ? 0 : Byte(NumeroTrimestre(date.mois, true));
    entete.D1_MoisEdite = genre == GenreDUCS::Mois ? Byte(MoisDansTrimestre(date.mois, true)) : 0;
}

void horodateDUCS(F_DUCS1& entete)
{
    const QTime now = QTime::currentTime();
    entete.ZR_D1_FlagInfosGenerales &= Byte(~calculeeEtIntacte);
    entete.D1_DateModif = DonneDateDuJour();
    entete.D1_Imprime_ = {};
    entete.D1_HeureModif = now.hour() * 10000 + now.minute() * 100 + now.second();
}

} // namespace ravo
