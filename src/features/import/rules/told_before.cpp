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

DayNumber moisDePaie()
{
    return SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
}

bool estDUnAvenant(const F_DITPARFICHIER& fiche)
{
    return fiche.DF_Genre == FaitDit::Fiche && fiche.DF_Fin != 0;
}

bool estDUnAvenantFini(const F_DITPARFICHIER& fiche)
{
    return estDUnAvenant(fiche) && fiche.DF_Fin < moisDePaie();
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

DitAvant::Cle DitAvant::cleDe(const FaitDit& fait)
{
    return {UInt16(fait.salarie), fait.genre, fait.jours.debut, empreinte(fait.quoi)};
}

bool DitAvant::chercheLeDernier(const FaitDit& fait) const
{
    PrepareCleDitParFichier(*fiches_, fait.salarie, fait.genre, fait.jours.debut,
                            empreinte(fait.quoi));
    return !deCeFichier_.contains(cleDe(*fiches_)) && found(SCHERCHER(fiches_, 1));
}

bool DitAvant::estCorrige(const FaitDit& fait, const QString& etat) const
{
    return chercheLeDernier(fait) && fiches_->DF_Dit == empreinte(fait.dit) &&
           fiches_->DF_Etat != empreinte(etat);
}

bool DitAvant::estRedit(const FaitDit& fait, const QString& etat) const
{
    return chercheLeDernier(fait) && fiches_->DF_Dit == empreinte(fait.dit) &&
           fiches_->DF_Etat == empreinte(etat);
}

bool DitAvant::estRevolu(const FaitDit& fait) const
{
    return chercheLeDernier(fait) && estDUnAvenantFini(*fiches_);
}

DayNumber DitAvant::finDite(const FaitDit& fait)
{
    F_DITPARFICHIER dite;
    dite.SA_No_Salarie = fait.salarie;
    dite.DF_Debut = fait.jours.debut;
    dite.DF_Quoi = empreinte(fait.quoi);
    dite.DF_Dit = empreinte(fait.dit);
    if (etaitDitAutrefois(dite))
        return 0;
    PrepareCleDitParFichier(*fiches_, fait.salarie, fait.genre, PremierJour, 0);
    DayNumber fin = 0;
    for (const F_DITPARFICHIER& fiche : readGroupe(fiches_, 1, [&](const F_DITPARFICHIER& each) {
             return each.SA_No_Salarie == fait.salarie && each.DF_Genre == fait.genre &&
                    each.DF_Debut <= fait.jours.debut;
         })) {
        if (fiche.DF_Debut == fait.jours.debut && !deCeFichier_.contains(cleDe(fiche)))
            fin = std::max(fin, fiche.DF_Fin.get());
    }
    return fin;
}

bool DitAvant::estDitDUnAutreMois(FaitDit::Genre genre, int salarie, DayNumber fin) const
{
    PrepareCleDitParFichier(*fiches_, salarie, genre, PremierJour, 0);
    const auto dits = readGroupe(fiches_, 1, [=](const F_DITPARFICHIER& each) {
        return each.SA_No_Salarie == salarie && each.DF_Genre == genre;
    });
    return std::ranges::any_of(dits, [=](const F_DITPARFICHIER& each) {
        return each.DF_Fin == fin && each.DF_Mois != 0 && each.DF_Mois < moisDePaie();
    });
}

bool DitAvant::note(const FaitDit& fait, const QString& etat, bool change)
{
    if ((change && estUneAbsence(fait.genre) && !remplaceLesAbsences(fait)) ||
        (fait.jours.debut != 0 && !oublieLesAnciens(fait)))
        return false;
    PrepareCleDitParFichier(*fiches_, fait.salarie, fait.genre, fait.jours.debut,
                            empreinte(fait.quoi));
    F_DITPARFICHIER fiche = *fiches_;
    const bool isKnown = found(SCHERCHER(fiches_, 1));
    const F_DITPARFICHIER derniere = isKnown ? *fiches_ : F_DITPARFICHIER();
    fiche.NoEnreg = isKnown ? fiches_->NoEnreg : RecordNumber(0);
    fiche.DF_Fin = fait.jours.fin;
    fiche.DF_Dit = empreinte(fait.dit);
    fiche.DF_Etat = empreinte(etat);
    const bool isToldAgain = isKnown && derniere.DF_Dit == fiche.DF_Dit;
    fiche.DF_Mois = isToldAgain ? derniere.DF_Mois.get() : moisDePaie();
    const bool isFirst = deCeFichier_.insert(cleDe(fiche)).second;
    if (isKnown && fiche == derniere)
        return true;
    if (isFirst && !isToldAgain) {
        noteSiCestAncien(fiche, derniere,
                         !fait.alterne && (isKnown ? derniere.DF_Etat != fiche.DF_Etat : change));
        if (isKnown && !metsParmiLesAnciens(derniere))
            return false;
    }
    *fiches_ = fiche;
    return written(isKnown ? SMODIFIER(fiches_) : SCREER(fiches_));
}

// In the month in which it was first said, a file that says it again puts a mistake right. Each
// amendment may have the hours of an earlier one, and gives way to those of his contract.
void DitAvant::noteSiCestAncien(const F_DITPARFICHIER& nouvelle, const F_DITPARFICHIER& derniere,
                                bool givesBack)
{
    const bool begins = estDUnAvenant(nouvelle) && !estDUnAvenantFini(nouvelle) &&
                        nouvelle.DF_Fin != derniere.DF_Fin;
    if (begins || !etaitDitAutrefois(nouvelle))
        ditDuNouveau_ = true;
    else if (!estDUnAvenantFini(derniere) && fiches_->DF_Mois < moisDePaie() &&
             fiches_->DF_Fin < moisDePaie() && givesBack)
        retours_.insert(nouvelle.SA_No_Salarie);
}

// Leaves it in the buffer, or the key of a new one.
bool DitAvant::etaitDitAutrefois(const F_DITPARFICHIER& fiche)
{
    PrepareCleDitParFichier(*fiches_, fiche.SA_No_Salarie, FaitDit::Autrefois, fiche.DF_Debut,
                            empreinte(QString("%1 %2").arg(fiche.DF_Quoi).arg(fiche.DF_Dit)));
    const F_DITPARFICHIER cle = *fiches_;
    if (found(SCHERCHER(fiches_, 1)))
        return true;
    *fiches_ = cle;
    return false;
}

// What the last file said becomes a thing of the past. Companies of before DF_Mois have in DF_Fin
// the month in which it did, and nothing of what still stood.
bool DitAvant::metsParmiLesAnciens(const F_DITPARFICHIER& derniere)
{
    if (etaitDitAutrefois(derniere))
        return true;
    fiches_->NoEnreg = 0;
    fiches_->DF_Mois = derniere.DF_Mois != 0 ? derniere.DF_Mois.get() : moisDePaie();
    return written(SCREER(fiches_));
}

// The lines of one file stand beside each other.
bool DitAvant::remplaceLesAbsences(const FaitDit& fait)
{
    const Cle sienne = cleDe(fait);
    std::vector<F_DITPARFICHIER> remplacees;
    for (const int genre : {FaitDit::Absence, FaitDit::Arret}) {
        PrepareCleDitParFichier(*fiches_, fait.salarie, genre, PremierJour, 0);
        for (const F_DITPARFICHIER& fiche :
             readGroupe(fiches_, 1, [&](const F_DITPARFICHIER& each) {
                 return each.SA_No_Salarie == fait.salarie && each.DF_Genre == genre &&
                        each.DF_Debut <= fait.jours.fin;
             })) {
            const Cle cle = cleDe(fiche);
            if (fiche.DF_Fin >= fait.jours.debut && cle != sienne && !deCeFichier_.contains(cle) &&
                !laisses_.contains(cle))
                remplacees.push_back(fiche);
        }
    }
    return std::ranges::all_of(remplacees, [&](const F_DITPARFICHIER& fiche) {
        return metsParmiLesAnciens(fiche) && found(readRecord(fiches_, fiche.NoEnreg)) &&
               written(SDETRUIRE(fiches_));
    });
}

// Nobody brings the hours of a month again a year later.
bool DitAvant::oublieLesAnciens(const FaitDit& fait)
{
    constexpr int months = 12;
    if (!purges_.insert({fait.salarie, fait.genre}).second)
        return true;
    const DayNumber limite = AjouteMois(moisDePaie(), -months);
    return std::ranges::all_of(std::array{fait.genre, FaitDit::Autrefois}, [&](int genre) {
        PrepareCleDitParFichier(*fiches_, fait.salarie, genre, PremierJour, 0);
        return deleteGroup(fiches_, 1, [&](const F_DITPARFICHIER& fiche) {
            return fiche.SA_No_Salarie == fait.salarie && fiche.DF_Genre == genre &&
                   fiche.DF_Debut < limite;
        });
    });
}

} // namespace ravo
