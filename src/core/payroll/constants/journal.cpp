#include "core/payroll/constants/journal.h"

#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int LineWidth = 132;
constexpr int LongestText = 70;
constexpr int Indentation = 4;
constexpr int ValueDecimals = 5;

} // namespace

void Journal::CALCCST_FixeTypeJournal(TypeJournal type)
{
    if (lot_)
        lot_->typeEnCours = type;
}

void Journal::setPrefix(QStringView prefix)
{
    if (active())
        prefix_ = prefix.toString();
}

void Journal::CALCCST_PrefixeLibelle(int label, QStringView sign)
{
    if (active())
        prefix_ = sign.toString() + LibelleCodeC(label);
}

QString Journal::CALCCST_FormeLigne(int level, const QString& text)
{
    QString line(std::min(level * Indentation, LineWidth), ' ');
    if (!prefix_.isEmpty() && line.size() + prefix_.size() + 1 < LineWidth)
        line += prefix_ + ' ';
    prefix_.clear();

    const QString cut = text.left(LongestText);
    return line.size() + cut.size() <= LineWidth ? line + cut : line;
}

void Journal::CALCCST_EcritLigne(int level, const QString& text)
{
    if (active())
        print(CALCCST_FormeLigne(level, text));
}

void Journal::CALCCST_EcritValeur(int level, double value, const QString& suffix)
{
    if (active())
        CALCCST_EcritLigne(level, "= " + CALCCST_FormateReel(0, ValueDecimals, value) + suffix);
}

void Journal::writeHeading(int label)
{
    if (!active())
        return;
    for (const QString& line : {QString(), LibelleCodeC(label), QString()})
        CALCCST_EcritLigne(0, line);
}

bool Journal::print(const QString& line)
{
    if (!lot_ || !lot_->imprime)
        return false;
    if (lot_->imprime(line))
        return true;
    lot_->imprime = nullptr;
    return false;
}

Journal::Saved::Saved(Journal& journal) : lot_(journal.lot_)
{
    if (!lot_)
        return;
    journal_ = lot_->journal;
    type_ = lot_->typeEnCours;
}

Journal::Saved::~Saved()
{
    if (!lot_)
        return;
    lot_->journal = journal_;
    lot_->typeEnCours = type_;
}

QString CALCCST_FormateReel(int width, int decimals, double value)
{
    return QString::number(value, 'f', decimals).replace('.', ',').rightJustified(width);
}

} // namespace ravo
