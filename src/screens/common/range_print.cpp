#include "screens/common/range_print.h"

#include "print/job/output/printers.h"
#include "print/job/print_job.h"
#include "runtime/interaction.h"
#include "runtime/standard_messages.h"
#include "runtime/text.h"

#include <ranges>

namespace ravo {

bool nothingToPrint()
{
    MAIN_AfficheMessage(Boite::Information, MessageStandard::RienAImprimer);
    return false;
}

bool codeBefore(const QString& a, const QString& b)
{
    return foldText(a) < foldText(b);
}

QString numberCode(int number)
{
    return QString::number(number).rightJustified(5);
}

void EditionIntervalle::declareRange(std::vector<Borne> codes,
                                     std::function<bool(QString&, const QString&)> choisit)
{
    choisit_ = std::move(choisit);
    setCodes(std::move(codes));
    bind("premierCode", shown_[0]);
    bind("dernierCode", shown_[1]);
    bind("premierLibelle", de_.libelle);
    bind("dernierLibelle", a_.libelle);
    bind("export", export_);
    onValidate(1, [this](FieldCall& call) { return takeBound(call, true); });
    onValidate(2, [this](FieldCall& call) { return takeBound(call, false); });
    FIN_STD_DeclareTestCommande(Commande::Valider, [this](CommandCall& call) {
        if (!prepare())
            return call.stay();
        if (export_)
            IMPRESS_FixeDestination(destination_code::Export);
        return Check::GoOn;
    });
}

void EditionIntervalle::setCodes(std::vector<Borne> codes)
{
    codes_ = std::move(codes);
    if (codes_.empty())
        setRange({}, {});
    else
        setRange(codes_.front(), codes_.back());
}

void EditionIntervalle::setRange(Borne de, Borne a)
{
    de_ = std::move(de);
    a_ = std::move(a);
    shown_ = {de_.code.trimmed(), a_.code.trimmed()};
}

void EditionIntervalle::narrowTo(const QString& code)
{
    const Borne only = find(code).value_or(Borne());
    setRange(only, only);
}

bool EditionIntervalle::before(const QString& a, const QString& b) const
{
    return codeBefore(a, b);
}

bool EditionIntervalle::inRange(const QString& code) const
{
    return !before(code, de_.code) && !before(a_.code, code);
}

std::optional<EditionIntervalle::Borne> EditionIntervalle::find(const QString& code) const
{
    const auto same = std::ranges::find(codes_, foldText(code.trimmed()), [](const Borne& borne) {
        return foldText(borne.code.trimmed());
    });
    return same == codes_.end() ? std::nullopt : std::optional(*same);
}

std::optional<EditionIntervalle::Borne> EditionIntervalle::findAbridged(const QString& typed,
                                                                        bool first) const
{
    if (!typed.contains('_'))
        return std::nullopt;
    const QString start = foldText(typed.section('_', 0, 0));
    auto alike = codes_ | std::views::filter([&](const Borne& borne) {
                     return foldText(borne.code).startsWith(start);
                 });
    if (alike.empty())
        return std::nullopt;
    return first ? alike.front() : alike.back();
}

Answer EditionIntervalle::takeBound(FieldCall& call, bool first)
{
    QString code = (first ? de_ : a_).code;
    if (call.zoom() ? !choisit_(code, first ? QString() : de_.code) : !call.changed())
        return yesIf(!call.zoom());
    std::optional<Borne> borne = find(call.zoom() ? code : call.value.text());
    if (!borne && bornesAbregees_)
        borne = findAbridged(call.value.text(), first);
    if (!borne || (!first && before(borne->code, de_.code))) {
        MAIN_AfficheMessage(Boite::Information, borne ? MessageStandard::IntervalleInverse
                                                      : MessageStandard::CodeInconnu);
        return Answer::No;
    }
    setRange(first ? *borne : de_, first && before(borne->code, a_.code) ? a_ : *borne);
    call.value.setText(borne->code.trimmed());
    return Answer::YesRedisplay;
}

} // namespace ravo
