#include "toolkit/fields/lists/list_column.h"

#include "core/forms/field_text.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

bool showsValue(Answer state)
{
    return SAISVARS_ReponseAcceptee(state) && state != Answer::Unchanged;
}

double numberOf(const DescripteurChamp& champ)
{
    const Operand* operand = champ.donnee.operand();
    const double number = champ.donnee.number();
    if ((operand && operand->isCode()) || (champ.TypeChamp == FieldKind::Date && number == 0))
        return ListCell::noNumber;
    if (champ.TypeChamp == FieldKind::Date)
        return dayRank(DayNumber(number));
    return isRealType(champ.TypeChamp) ? ArrondiDecimales(decimalsOf(champ), number) : number;
}

} // namespace

ListColumn::ListColumn(DescripteurChamp champ, QString title)
    : champ(std::move(champ)), title(std::move(title))
{
    if (this->champ.NoFonction == procMarqueLigne)
        aspect = Aspect::Mark;
}

ListColumn::ListColumn(const ScreenItem& item) : ListColumn(item.champ, item.text)
{
    const QString named = item.attribute("Aspect");
    if (named == "marque")
        aspect = Aspect::Mark;
    else if (named == "jauge")
        aspect = Aspect::Gauge;
    if (item.has("Icones"))
        icons = item.attribute("Icones").split(';');
    total = item.flag("Total", true);
    stretches = item.flag("Etire");
    staysWhole = item.flag("Entiere");
    blankZero = item.has("Vide");
}

ListCell ListColumn::cell(Answer state) const
{
    if (const std::optional<QString> text = stateText(champ, state))
        return {*text, ListCell::noNumber, {}};
    if (!showsValue(state))
        return {{}, ListCell::noNumber, {}};

    ListCell cell{displayText(champ, champ.donnee), isNumeric() ? numberOf(champ) : 0, {}};
    if (blankZero && cell.number == 0)
        cell.text.clear();
    if (const QString icon = icons.value(champ.donnee.integer()); !icon.isEmpty())
        cell.look = std::make_shared<CellLook>(CellLook{.icon = icon});
    return cell;
}

void ListColumn::useOwnValue()
{
    if (!own_)
        own_ = std::make_shared<OwnValue>();
    const FieldKind kind = champ.TypeChamp;
    if (isRealType(kind))
        champ.donnee = own_->real;
    else if (kind == FieldKind::Date)
        champ.donnee = own_->day;
    else if (kind == FieldKind::Constant)
        champ.donnee = own_->operand;
    else if (isNumeric() || kind == FieldKind::Boolean || kind == FieldKind::Enumeration)
        champ.donnee = own_->integer;
    else
        champ.donnee = own_->text;
}

bool ListColumn::isNumeric() const
{
    const FieldKind kind = champ.TypeChamp;
    return isIntegerType(kind) || isRealType(kind) || kind == FieldKind::Date ||
           kind == FieldKind::Time || kind == FieldKind::Constant;
}

} // namespace ravo
