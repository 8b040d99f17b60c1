#include "core/datamodel/histories/timeline.h"

#include "core/datamodel/histories/kept_fields.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/forms/lists/file_position.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace ravo {

Chronologie::Chronologie(const RecordFile& historique, int type, const F_RENSSAL& fiche,
                         Etat actuel, DayNumber depuis, DayNumber sejourSuivant)
    : historique_(historique), actuel_(std::move(actuel)), depuis_(depuis), suivant_(sejourSuivant),
      veilleDuDepart_(fiche.FP_Societe_.DateDepart == 0
                          ? DayNumber()
                          : DayNumber(fiche.FP_Societe_.DateDepart - 1))
{
    const auto compared = [type](const FieldDescription& field) {
        const auto holds = [&field](const KeptField& kept) {
            return kept.compared && field.offset >= kept.inHistory &&
                   field.offset + field.size <= kept.inHistory + kept.size;
        };
        return std::ranges::any_of(keptFields(type), holds) ||
               (type == TypeHistorique::Salaire && field.type == FieldType::Operand);
    };
    for (const FieldDescription& field : historique.table().fields) {
        if (compared(field))
            valeurs_.push_back({field.offset, field.size, field.type == FieldType::Date});
    }

    SVIDER(historique);
    const RecordBytes buffer = historique.buffer();
    TeteHistorique& tete = historique.as<TeteHistorique>();
    tete = {{}, fiche.SA_Matricule, Byte(type), Jour31Decembre1979};
    for (Status status = SCHERCHER(historique, 1); hasRecord(status);
         status = SAVANCER(historique, 1)) {
        // An open record is no change.
        if (tete.SA_Matricule != fiche.SA_Matricule || tete.Date == DateSansFin)
            break;
        // The first of a day is the only one that is ever read.
        if (!lignes_.empty() && lignes_.back().date() == tete.Date && tete.Date >= depuis)
            retirees_.push_back(historique.recordNumber());
        else
            lignes_.push_back({Etat(buffer.begin(), buffer.end())});
    }
    separe(suivant_);
    for (std::size_t rang = 0; rang < lignes_.size(); ++rang)
        lignes_[rang].portait = !egales(lignes_[rang].etat, suivant(rang));
    for (Ligne& ligne : suite_)
        ligne.portait = true;
}

void Chronologie::separe(DayNumber suivant)
{
    const auto premiere = lignes_.begin() + rangDe(suivant);
    suite_.assign(std::make_move_iterator(premiere), std::make_move_iterator(lignes_.end()));
    lignes_.erase(premiere, lignes_.end());
}

void Chronologie::range()
{
    // Without any, what this kind holds was the same in all of them.
    if (suite_.empty())
        return;
    Ligne& sienne = ligneDu(addDays(suivant_, -1));
    for (const Valeur& valeur : valeurs_)
        copy(valeur, actuel_, sienne.etat);
    sienne.modifiee = sienne.portait = true;
    std::ranges::move(std::exchange(suite_, {}), std::back_inserter(lignes_));
    suivant_ = DateSansFin;
    actuel_ = lignes_.back().etat;
    remove(lignes_.size() - 1);
}

void Chronologie::insere(const Etat& apres, DayNumber embauche, DayNumber prochain, DayNumber fin)
{
    if (!lignes_.empty())
        fin = std::max(fin, addDays(lignes_.back().date(), 1));
    ligneDu(fin);
    // What he was before all of them lasts until the eve of this one.
    if (rangDe(prochain) != 0)
        ligneDu(addDays(embauche, -1));
    for (std::size_t rang = rangDe(prochain); rang-- > rangDe(embauche);)
        remove(rang);
    separe(prochain);
    suivant_ = prochain;
    actuel_ = apres;
    if (suite_.size() == 1 && egales(suite_.front().etat, apres)) {
        std::ranges::move(std::exchange(suite_, {}), std::back_inserter(lignes_));
        remove(lignes_.size() - 1);
    }
}

bool Chronologie::egale(const Valeur& valeur, const Etat& a, const Etat& b) const
{
    return std::equal(a.begin() + valeur.offset, a.begin() + valeur.offset + valeur.size,
                      b.begin() + valeur.offset);
}

bool Chronologie::egales(const Etat& a, const Etat& b) const
{
    return std::ranges::all_of(valeurs_, [&](const Valeur& valeur) { return egale(valeur, a, b); });
}

void Chronologie::copy(const Valeur& valeur, const Etat& de, Etat& vers)
{
    std::copy_n(de.begin() + valeur.offset, valeur.size, vers.begin() + valeur.offset);
}

const Chronologie::Etat& Chronologie::suivant(std::size_t rang) const
{
    return rang + 1 < lignes_.size() ? lignes_[rang + 1].etat : actuel_;
}

std::size_t Chronologie::rangDe(DayNumber date) const
{
    return std::ranges::find_if(lignes_, [=](const Ligne& each) { return each.date() >= date; }) -
           lignes_.begin();
}

Chronologie::Ligne& Chronologie::ligneDu(DayNumber date)
{
    const std::size_t rang = rangDe(date);
    if (rang < lignes_.size() && lignes_[rang].date() == date)
        return lignes_[rang];
    Ligne nouvelle{rang < lignes_.size() ? lignes_[rang].etat : actuel_};
    TeteHistorique& tete = nouvelle.tete();
    tete.NoEnreg = 0;
    tete.Date = date;
    if (tete.Entite == TypeHistorique::Salaire)
        reinterpret_cast<F_HST_SALAIRE*>(nouvelle.etat.data())->AR_DernierJour = true;
    return *lignes_.insert(lignes_.begin() + rang, std::move(nouvelle));
}

void Chronologie::corrigeEmbauche(const Etat& apres, DayNumber ancienne, DayNumber nouvelle)
{
    const auto holds = [](const Valeur& valeur, const Etat& etat, DayNumber jour) {
        return reinterpret_cast<const Day&>(etat[valeur.offset]) == jour;
    };
    for (const Valeur& valeur : valeurs_) {
        if (!valeur.date || !holds(valeur, actuel_, ancienne) || !holds(valeur, apres, nouvelle))
            continue;
        for (Ligne& ligne : lignes_) {
            if (holds(valeur, ligne.etat, ancienne)) {
                copy(valeur, apres, ligne.etat);
                ligne.modifiee = true;
            }
        }
        copy(valeur, apres, actuel_);
    }
    // Another stay moves with its first day, and so does all that changed when he came back. Once
    // the return is taken back, so are those changes.
    if (nouvelle <= depuis_)
        return;
    const std::size_t veille = rangDe(DayNumber(ancienne - 1));
    if (veille < lignes_.size() && lignes_[veille].date() == ancienne - 1 &&
        !egales(lignes_[veille].etat, suivant(veille))) {
        lignes_[veille].tete().Date = DayNumber(nouvelle - 1);
        lignes_[veille].modifiee = true;
        std::ranges::stable_sort(lignes_, {}, &Ligne::date);
    }
}

bool Chronologie::change(const Valeur& valeur, std::size_t rang) const
{
    return rang < lignes_.size() && !egale(valeur, lignes_[rang].etat, suivant(rang));
}

bool Chronologie::neSuitQueLeDepart(const Valeur& valeur, std::size_t rang) const
{
    for (; rang < lignes_.size(); ++rang) {
        if (change(valeur, rang) && lignes_[rang].date() != veilleDuDepart_)
            return false;
    }
    return true;
}

void Chronologie::change(const Etat& apres, DayNumber date, DateDEffet effet, bool nouvelles,
                         std::optional<DayNumber> deplacee)
{
    const auto moves = [&](const Valeur& valeur) {
        const std::size_t rang = deplacee ? rangDe(*deplacee) : lignes_.size();
        return change(valeur, rang) && lignes_[rang].date() == *deplacee;
    };
    for (const Valeur& valeur : valeurs_) {
        const bool moved = moves(valeur);
        if (egale(valeur, actuel_, apres) && !moved)
            continue;
        DayNumber jour = date;
        bool dejaChangee = false;
        bool revenue = false;
        for (std::size_t rang = rangDe(depuis_); rang < lignes_.size() && !revenue; ++rang) {
            if (!change(valeur, rang))
                continue;
            dejaChangee = true;
            if (effet != DateDEffet::Proposee)
                continue;
            jour = lignes_[rang].date();
            // Back to what it was, it takes back what his departure had made of it meanwhile.
            revenue =
                egale(valeur, lignes_[rang].etat, apres) && neSuitQueLeDepart(valeur, rang + 1);
        }
        if (!dejaChangee && !nouvelles && !moved)
            continue;

        const Etat avant = moved ? lignes_[rangDe(*deplacee)].etat : Etat();
        ligneDu(jour);
        for (Ligne& ligne : lignes_) {
            if (ligne.date() > jour)
                copy(valeur, apres, ligne.etat);
            else if (moved && ligne.date() >= *deplacee)
                copy(valeur, avant, ligne.etat);
            else
                continue;
            ligne.modifiee = true;
        }
        copy(valeur, apres, actuel_);
    }
    // What no row is to follow, such as the dates of the payslip.
    actuel_ = apres;
}

void Chronologie::keep(DayNumber date)
{
    ligneDu(date).gardee = true;
}

void Chronologie::remove(std::size_t rang)
{
    if (const RecordNumber position = lignes_[rang].tete().NoEnreg; position != 0)
        retirees_.push_back(position);
    lignes_.erase(lignes_.begin() + rang);
}

void Chronologie::removeBlank()
{
    for (std::size_t rang = lignes_.size(); rang-- > 0;) {
        Ligne& ligne = lignes_[rang];
        const RecordNumber position = ligne.tete().NoEnreg;
        // One that never held a change was typed.
        if (ligne.gardee || (position != 0 && !ligne.portait) || !egales(ligne.etat, suivant(rang)))
            continue;
        remove(rang);
    }
}

bool Chronologie::write()
{
    removeBlank();
    for (const RecordNumber position : retirees_) {
        if (!readAt(historique_, position) || !written(SDETRUIRE(historique_)))
            return false;
    }
    std::ranges::move(std::exchange(suite_, {}), std::back_inserter(lignes_));
    for (Ligne& ligne : lignes_) {
        const RecordNumber position = ligne.tete().NoEnreg;
        if (position != 0 && !ligne.modifiee)
            continue;
        if (position != 0 && !readAt(historique_, position))
            return false;
        std::ranges::copy(ligne.etat, historique_.buffer().begin());
        if (!written(position == 0 ? SCREER(historique_) : SMODIFIER(historique_)))
            return false;
    }
    return true;
}

} // namespace ravo
