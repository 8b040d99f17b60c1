#include "toolkit/common/code_range.h"

#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"

#include <ranges>

namespace ravo {

bool codeBefore(const QString& a, const QString& b)
{
    return foldText(a) < foldText(b);
}

void PlageDeCodes::declare(ContexteEcran& contexte, const QString& nom, Choix choisit)
{
    choisit_ = std::move(choisit);
    contexte.bind(nom + "De", montres_[0]);
    contexte.bind(nom + "A", montres_[1]);
    contexte.bind(nom + "DeLibelle", de_.libelle);
    contexte.bind(nom + "ALibelle", a_.libelle);
    for (const bool premiere : {true, false})
        contexte.onField(montres_[!premiere], [=, this](FieldCall& call) {
            if (call.validating())
                return enter(call, premiere);
            return !active || active() ? Answer::Yes : Answer::Disabled;
        });
}

void PlageDeCodes::setAllCodes(std::vector<Code> codes)
{
    codes_ = std::move(codes);
    if (codes_.empty())
        set({}, {});
    else
        set(codes_.front(), codes_.back());
}

void PlageDeCodes::set(Code de, Code a)
{
    de_ = std::move(de);
    a_ = std::move(a);
    montres_ = {de_.code.trimmed(), a_.code.trimmed()};
}

void PlageDeCodes::limitTo(const QString& code)
{
    const Code seul = find(code).value_or(Code());
    set(seul, seul);
}

bool PlageDeCodes::contient(const QString& code) const
{
    return (facultative && a_.code.isEmpty()) || (!avant(code, de_.code) && !avant(a_.code, code));
}

std::optional<PlageDeCodes::Code> PlageDeCodes::find(const QString& code) const
{
    const auto same = std::ranges::find(codes_, foldText(code.trimmed()), [](const Code& each) {
        return foldText(each.code.trimmed());
    });
    return same == codes_.end() ? std::nullopt : std::optional(*same);
}

std::optional<PlageDeCodes::Code> PlageDeCodes::findAbregee(const QString& saisie,
                                                            bool premiere) const
{
    if (!saisie.contains('_'))
        return std::nullopt;
    const QString start = foldText(saisie.section('_', 0, 0));
    auto alike = codes_ | std::views::filter([&](const Code& each) {
                     return foldText(each.code).startsWith(start);
                 });
    if (alike.empty())
        return std::nullopt;
    return premiere ? alike.front() : alike.back();
}

Answer PlageDeCodes::enter(FieldCall& call, bool premiere)
{
    QString code = (premiere ? de_ : a_).code;
    if (call.zoom() ? !choisit_(code, premiere ? QString() : de_.code) : !call.changed())
        return yesIf(!call.zoom());
    if (facultative && !call.zoom() && call.value.text().trimmed().isEmpty()) {
        set({}, {});
        return Answer::YesRedisplay;
    }
    std::optional<Code> borne = find(call.zoom() ? code : call.value.text());
    if (!borne && bornesAbregees)
        borne = findAbregee(call.value.text(), premiere);
    if (!borne || (!premiere && avant(borne->code, de_.code))) {
        MAIN_AfficheMessage(Boite::Information, borne ? MessageStandard::IntervalleInverse
                                                      : MessageStandard::CodeInconnu);
        return Answer::No;
    }
    set(premiere ? *borne : de_, premiere && avant(borne->code, a_.code) ? a_ : *borne);
    call.value.setText(borne->code.trimmed());
    if (change)
        change();
    return Answer::YesRedisplay;
}

void declareBornes(ContexteEcran& contexte, const QString& nom, IntervalleCodes& intervalle,
                   const FieldHandler& controle,
                   const std::function<QString(const QString& code)>& libelle)
{
    contexte.bind(nom + "DeLibelle", intervalle.libelleDe);
    contexte.bind(nom + "ALibelle", intervalle.libelleA);
    contexte.bind(nom + "De", intervalle.de);
    contexte.bind(nom + "A", intervalle.a);
    for (const bool premiere : {true, false})
        contexte.onValidate(premiere ? intervalle.de : intervalle.a, [=, &intervalle](
                                                                         FieldCall& call) {
            const Answer answer = controle(call);
            if (!accepts(answer))
                return answer;
            QString& autre = premiere ? intervalle.a : intervalle.de;
            const Answer order = call.value.text().isEmpty() || autre.isEmpty()
                                     ? Answer::Yes
                                     : validateBorne(call, autre, premiere, textBefore);
            if (!accepts(order) || !libelle)
                return order == Answer::Yes ? answer : order;
            (premiere ? intervalle.libelleDe : intervalle.libelleA) = libelle(call.value.text());
            if (order == Answer::YesRedisplay)
                intervalle.libelleA = intervalle.libelleDe;
            return Answer::YesRedisplay;
        });
}

Answer validateBorne(FieldCall& call, ValueRef autre, bool premiere,
                     bool (*avant)(ValueRef a, ValueRef b))
{
    const bool inverse = premiere ? avant(autre, call.value) : avant(call.value, autre);
    if (!call.changed() || !inverse)
        return Answer::Yes;
    if (premiere) {
        ValueCopy(call.value).storeInto(autre);
        return Answer::YesRedisplay;
    }
    MAIN_AfficheMessage(Boite::Information, MessageStandard::IntervalleInverse);
    return Answer::No;
}

bool numberBefore(ValueRef a, ValueRef b)
{
    return a.number() < b.number();
}

bool textBefore(ValueRef a, ValueRef b)
{
    return codeBefore(a.text(), b.text());
}

bool openTextBefore(ValueRef a, ValueRef b)
{
    return !a.text().trimmed().isEmpty() && textBefore(a, b);
}

bool dateBefore(ValueRef a, ValueRef b)
{
    return isBefore(DayNumber(a.integer()), DayNumber(b.integer()));
}

} // namespace ravo
