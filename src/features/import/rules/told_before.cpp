#include "features/import/rules/told_before.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/runtime/calendar.h"

#include <QCryptographicHash>
#include <QtEndian>

namespace ravo {
namespace {

int empreinte(const QString& texte)
{
    return qFromBigEndian<qint32>(
        QCryptographicHash::hash(texte.toUtf8(), QCryptographicHash::Sha256).constData());
}

bool estUneAbsence(int genre)
{
    return genre == FaitDit::Absence || genre == FaitDit::Arret;
}

} // namespace

QString texteDe(const Operand& valeur)
{
    constexpr int digits = 12;
    if (!valeur.isEntered())
        return {};
    return valeur.isCode() ? valeur.code().text() : QString::number(valeur.value(), 'g', digits);
}

DitAvant::Cle DitAvant::cleDe(const F_DITPARFICHIER& fiche)
{
    return {fiche.SA_No_Salarie, fiche.DF_Genre, fiche.DF_Debut, fiche.DF_Quoi};
}

bool DitAvant::estCorrige(const FaitDit& fait, const QString& etat) const
{
    PrepareCleDitParFichier(*fiches_, fait.salarie, fait.genre, fait.jours.debut,
                            empreinte(fait.quoi));
    return !deCeFichier_.contains(cleDe(*fiches_)) && found(SCHERCHER(fiches_, 1)) &&
           fiches_->DF_Dit == empreinte(fait.dit) && fiches_->DF_Etat != empreinte(etat);
}

bool DitAvant::note(const FaitDit& fait, const QString& etat)
{
    if ((estUneAbsence(fait.genre) && !oublieLesAbsences(fait.salarie, fait.jours)) ||
        (fait.jours.debut != 0 && !oublieLesAnciens(fait)))
        return false;
    PrepareCleDitParFichier(*fiches_, fait.salarie, fait.genre, fait.jours.debut,
                            empreinte(fait.quoi));
    F_DITPARFICHIER fiche = *fiches_;
    const bool isKnown = found(SCHERCHER(fiches_, 1));
    const F_DITPARFICHIER derniere = *fiches_;
    fiche.NoEnreg = isKnown ? fiches_->NoEnreg : RecordNumber(0);
    fiche.DF_Fin = fait.jours.fin;
    fiche.DF_Dit = empreinte(fait.dit);
    fiche.DF_Etat = empreinte(etat);
    const bool isFirst = deCeFichier_.insert(cleDe(fiche)).second;
    if (isKnown && fiche == derniere)
        return true;
    ditDuNouveau_ |= !isKnown;
    if (isKnown && isFirst && !remplace(derniere, fiche))
        return false;
    *fiches_ = fiche;
    return written(isKnown ? SMODIFIER(fiches_) : SCREER(fiches_));
}

// Keeps what the last file said as a thing of the past, with the month that it was replaced in: in
// that month, a file that says it again puts a mistake right.
bool DitAvant::remplace(const F_DITPARFICHIER& derniere, const F_DITPARFICHIER& nouvelle)
{
    if (derniere.DF_Dit == nouvelle.DF_Dit)
        return true;
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const auto findAutrefois = [&](int dit) {
        PrepareCleDitParFichier(*fiches_, derniere.SA_No_Salarie, FaitDit::Autrefois,
                                derniere.DF_Debut,
                                empreinte(QString("%1 %2").arg(derniere.DF_Quoi).arg(dit)));
        F_DITPARFICHIER cle = *fiches_;
        cle.NoEnreg = 0;
        const bool isKnown = found(SCHERCHER(fiches_, 1));
        if (!isKnown)
            *fiches_ = cle;
        return isKnown;
    };
    if (!findAutrefois(nouvelle.DF_Dit))
        ditDuNouveau_ = true;
    else if (fiches_->DF_Fin < mois && derniere.DF_Etat != nouvelle.DF_Etat)
        retours_.insert(derniere.SA_No_Salarie);
    const bool isKnown = findAutrefois(derniere.DF_Dit);
    fiches_->DF_Fin = mois;
    return written(isKnown ? SMODIFIER(fiches_) : SCREER(fiches_));
}

// The lines of one file stand beside each other.
bool DitAvant::oublieLesAbsences(int salarie, Periode jours)
{
    return std::ranges::all_of(std::array{FaitDit::Absence, FaitDit::Arret}, [&](int genre) {
        PrepareCleDitParFichier(*fiches_, salarie, genre, PremierJour, 0);
        return changeGroup(
            fiches_, 1,
            [&](const F_DITPARFICHIER& fiche) {
                return fiche.SA_No_Salarie == salarie && fiche.DF_Genre == genre &&
                       fiche.DF_Debut <= jours.fin;
            },
            [&](const F_DITPARFICHIER& fiche) {
                return fiche.DF_Fin < jours.debut || deCeFichier_.contains(cleDe(fiche)) ||
                       written(SDETRUIRE(fiches_));
            });
    });
}

// Nobody brings the hours of a month again a year later.
bool DitAvant::oublieLesAnciens(const FaitDit& fait)
{
    constexpr int months = 12;
    if (!purges_.insert({fait.salarie, fait.genre}).second)
        return true;
    const DayNumber limite =
        AjouteMois(SocieteCourante->DonnePAI().DonneMoisDePaie().debut, -months);
    return std::ranges::all_of(std::array{fait.genre, FaitDit::Autrefois}, [&](int genre) {
        PrepareCleDitParFichier(*fiches_, fait.salarie, genre, PremierJour, 0);
        return deleteGroup(fiches_, 1, [&](const F_DITPARFICHIER& fiche) {
            return fiche.SA_No_Salarie == fait.salarie && fiche.DF_Genre == genre &&
                   fiche.DF_Debut < limite;
        });
    });
}

} // namespace ravo
