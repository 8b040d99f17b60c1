#include "screens/company/range_print.h"

#include "print/job/print_job.h"
#include "runtime/text.h"

namespace ravo {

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
    codes_ = std::move(codes);
    choisit_ = std::move(choisit);
    if (!codes_.empty()) {
        de_ = codes_.front();
        a_ = codes_.back();
    }
    bind(groupeOptions, 1, de_.code);
    bind(groupeOptions, 2, a_.code);
    bind(groupeOptions, 5, de_.libelle);
    bind(groupeOptions, 6, a_.libelle);
    bind(groupeOptions, 11, export_);
    onValidate(1, [this](FieldCall& call) { return takeBound(call, true); });
    onValidate(2, [this](FieldCall& call) { return takeBound(call, false); });
    FIN_STD_DeclareTestCommande(Commande::Valider, [this](CommandCall& call) {
        if (!prepare())
            return call.stay();
        if (export_)
            IMPRESS_FixeDestination("AA");
        return Check::GoOn;
    });
}

void EditionIntervalle::narrowTo(const QString& code)
{
    de_ = a_ = find(code).value_or(Borne());
}

bool EditionIntervalle::inRange(const QString& code) const
{
    return !codeBefore(code, de_.code) && !codeBefore(a_.code, code);
}

std::optional<EditionIntervalle::Borne> EditionIntervalle::find(const QString& code) const
{
    const auto same = std::ranges::find(codes_, foldText(code.trimmed()), [](const Borne& borne) {
        return foldText(borne.code.trimmed());
    });
    return same == codes_.end() ? std::nullopt : std::optional(*same);
}

Answer EditionIntervalle::takeBound(FieldCall& call, bool first)
{
    QString code = call.value.text();
    if (call.zoom() ? !choisit_(code, first ? QString() : de_.code) : !call.changed())
        return yesIf(!call.zoom());
    const std::optional<Borne> borne = find(code);
    if (!borne || (!first && codeBefore(borne->code, de_.code)))
        return Answer::No;
    call.value.setText(borne->code);
    (first ? de_ : a_) = *borne;
    if (codeBefore(a_.code, de_.code))
        a_ = de_;
    return Answer::YesRedisplay;
}

} // namespace ravo
