#include "core/session/choosers.h"

#include "core/forms/lists/typed_name.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/own_chooser.h"
#include "core/session/rights.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <map>

namespace ravo {
namespace {

constexpr int boxCreateOrChoose = 122;
constexpr int answerCreate = 11;
constexpr int answerList = 12;

std::map<NatureCode, Chooser> choosers;

bool holdsText(ValueRef code)
{
    return code.isText() || code.operand();
}

bool isEmpty(ValueRef code)
{
    return holdsText(code) ? code.text().trimmed().isEmpty() : code.number() <= 0;
}

bool exists(const Chooser& chooser, const DemandeCode& demande)
{
    return searchCode(chooser, demande) && (!demande.accepte || demande.accepte());
}

bool hasLetters(const QString& typed)
{
    return std::ranges::any_of(typed, [](QChar c) { return c.isLetter(); });
}

// What is no code may be a name, short enough for one: the list opens on its row, not on the code
// that comes next.
IssueCode ListeParNature(const Chooser& chooser, const DemandeCode& demande)
{
    const QString typed = holdsText(demande.code) ? demande.code.text().trimmed() : QString();
    const bool isName = !typedName() && hasLetters(typed) && !searchCode(chooser, demande);
    const QScopedValueRollback name(typedName(),
                                    isName ? std::optional(TypedName{typed}) : typedName());
    if (!chooser.choisit || !chooser.choisit(demande))
        return IssueCode::Refuse;
    return chooser.cherche(demande) ? IssueCode::Choisi : IssueCode::Refuse;
}

// The name that the list shows beside the code does as well. Otherwise nothing was shown.
IssueCode chooseByName(const Chooser& chooser, const DemandeCode& demande)
{
    const QString typed = demande.code.text().trimmed();
    if (!hasLetters(typed))
        return IssueCode::Refuse;
    const QScopedValueRollback name(typedName(), std::optional(TypedName{typed, false}));
    return ListeParNature(chooser, demande);
}

// The record screen may have been left without saving, so the code is searched again.
IssueCode CreeFicheParNature(const Chooser& chooser, const DemandeCode& demande, int right)
{
    if (requireRight(right)) {
        chooser.cree(demande);
        if (exists(chooser, demande))
            return IssueCode::Choisi;
    }
    demande.code.clear();
    return IssueCode::Vide;
}

IssueCode askAboutUnknownCode(const Chooser& chooser, const DemandeCode& demande)
{
    if (searchCode(chooser, demande)) {
        const QString typed = holdsText(demande.code) ? demande.code.text().trimmed()
                                                      : QString::number(demande.code.integer());
        MAIN_AfficheBoite(Boite::Information, programText(u"CODAUT").arg(typed));
        return IssueCode::Refuse;
    }
    const int right = chooser.droitCreation ? chooser.droitCreation(demande.type) : 0;
    if (!chooser.cree || right < 0) {
        MAIN_AfficheMessage(Boite::Information, chooser.messageInconnu);
        return IssueCode::Refuse;
    }
    switch (MAIN_AfficheMessage(boxCreateOrChoose, chooser.messageInconnu)) {
    case answerCreate:
        return CreeFicheParNature(chooser, demande, right);
    case answerList:
        return ListeParNature(chooser, demande);
    default:
        return IssueCode::Refuse;
    }
}

} // namespace

void registerChooser(NatureCode nature, Chooser chooser)
{
    choosers[nature] = std::move(chooser);
}

const Chooser* findChooser(NatureCode nature)
{
    const auto found = choosers.find(nature);
    return found == choosers.end() ? nullptr : &found->second;
}

bool searchCode(const Chooser& chooser, const DemandeCode& demande)
{
    if (chooser.cherche(demande))
        return true;
    if (!chooser.complet || isEmpty(demande.code))
        return false;
    const QString typed = demande.code.text();
    if (demande.code.setText(chooser.complet(typed, demande.type)) && chooser.cherche(demande))
        return true;
    demande.code.setText(typed);
    return false;
}

IssueCode ChoisitCodeParNature(const DemandeCode& demande)
{
    if (!demande.liste && isEmpty(demande.code))
        return IssueCode::Vide;
    const Chooser* chooser = findChooser(demande.nature);
    if (chooser)
        return choisitCodeAvec(*chooser, demande);
    bip_erreur();
    return IssueCode::Refuse;
}

IssueCode choisitCodeAvec(const Chooser& chooser, const DemandeCode& demande)
{
    if (!demande.liste && isEmpty(demande.code))
        return IssueCode::Vide;
    if (demande.liste)
        return ListeParNature(chooser, demande);
    if (exists(chooser, demande))
        return IssueCode::Trouve;
    if (!demande.question)
        return IssueCode::Refuse;
    const IssueCode named = chooseByName(chooser, demande);
    return hasCode(named) ? named : askAboutUnknownCode(chooser, demande);
}

} // namespace ravo
