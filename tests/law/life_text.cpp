#include "law/life_text.h"

#include "law/law.h"

#include <QStringList>

#include <stdexcept>

namespace ravo::law {
namespace {

const QDate epoch(1970, 1, 1);

template <typename E>
struct Name {
    E value;
    const char* word;
};

constexpr Name<Nature> natures[] = {
    {Nature::Permanent, "permanent"}, {Nature::FixedTerm, "fixed"}, {Nature::Seasonal, "seasonal"}};
constexpr Name<Leaving> reasons[] = {{Leaving::Resignation, "resignation"},
                                     {Leaving::Dismissal, "dismissal"},
                                     {Leaving::EndOfTerm, "end"}};
constexpr Name<Away> absences[] = {{Away::UnpaidAbsence, "unpaid"},
                                   {Away::Illness, "ill"},
                                   {Away::WorkAccident, "accident"},
                                   {Away::PaidLeave, "leave"}};
constexpr Name<Extra> extras[] = {{Extra::Bonus, "bonus"},
                                  {Extra::Commission, "commission"},
                                  {Extra::YearlyBonus, "yearly"},
                                  {Extra::Premium, "premium"},
                                  {Extra::Seniority, "seniority"}};

template <typename E, std::size_t N>
QString wordOf(const Name<E> (&names)[N], E value)
{
    return std::ranges::find(names, value, &Name<E>::value)->word;
}

template <typename E, std::size_t N>
const E* valueOf(const Name<E> (&names)[N], const QString& word)
{
    const auto found = std::ranges::find_if(names, [&](auto& name) { return word == name.word; });
    return found == std::end(names) ? nullptr : &found->value;
}

QString textOf(Day day)
{
    return dateOf(day).toString(Qt::ISODate);
}

QString textOf(double number)
{
    return QString::number(number, 'g', QLocale::FloatingPointShortest);
}

// The words of one fact, taken one after the other.
class Words {
public:
    explicit Words(const QString& fact) : fact_(fact), words_(fact.split(' ', Qt::SkipEmptyParts))
    {
    }

    bool done() const { return words_.isEmpty(); }
    bool next(const char* word)
    {
        return !done() && words_.front() == word && (words_.removeFirst(), true);
    }
    QString word() { return done() ? (refuse(), QString()) : words_.takeFirst(); }
    template <typename E, std::size_t N>
    const E* oneOf(const Name<E> (&names)[N])
    {
        const E* value = done() ? nullptr : valueOf(names, words_.front());
        if (value)
            words_.removeFirst();
        return value;
    }
    double number()
    {
        bool valid = false;
        const double number = word().toDouble(&valid);
        return valid ? number : (refuse(), 0);
    }
    Day day()
    {
        const QDate date = QDate::fromString(word(), Qt::ISODate);
        return date.isValid() ? Day(std::chrono::days(epoch.daysTo(date))) : (refuse(), Day());
    }
    std::optional<Day> dayIfAny()
    {
        return done() || words_.front() == "told" ? std::nullopt : std::optional(day());
    }
    Days days()
    {
        const Day first = day();
        return {first, day()};
    }
    Week week()
    {
        Week week{};
        for (double& hours : week)
            hours = number();
        return week;
    }
    Month told() { return next("told") ? Month(number()) : 0; }
    [[noreturn]] void refuse() const
    {
        throw std::invalid_argument("no fact of a life: " + fact_.toStdString());
    }

private:
    QString fact_;
    QStringList words_;
};

QString told(Month month)
{
    return month == 0 ? QString() : QString(" told %1").arg(month);
}

QString textOf(const Week& week)
{
    QString text;
    for (const double hours : week)
        text += ' ' + textOf(hours);
    return text;
}

QString textOf(const Terms& terms, bool first)
{
    QString text = QString("pays %1 for %2").arg(textOf(terms.pay), textOf(terms.hours));
    if (terms.week)
        text += " week" + textOf(*terms.week);
    if (terms.drives)
        text += " driving";
    return first ? text : QString("from %1 ").arg(terms.from) + text;
}

Terms readTerms(Words& words, Month from)
{
    Terms terms{.from = from};
    if (!words.next("pays"))
        words.refuse();
    terms.pay = words.number();
    if (!words.next("for"))
        words.refuse();
    terms.hours = words.number();
    if (words.next("week"))
        terms.week = words.week();
    terms.drives = words.next("driving");
    return terms;
}

void readContractFact(Contract& contract, Words& words)
{
    if (words.next("prolonged")) {
        contract.prolonged = words.day();
    } else if (words.next("free")) {
        contract.free.push_back(words.days());
    } else if (words.next("lightly")) {
        contract.freeWeek = words.week();
    } else if (words.next("left")) {
        contract.left = words.day();
        const Leaving* reason = words.oneOf(reasons);
        contract.reason = reason ? *reason : (words.refuse(), Leaving());
        contract.leavingTold = words.told();
        contract.settledAlone = words.next("alone");
    } else if (words.next("from")) {
        const Month from = Month(words.number());
        contract.terms.push_back(readTerms(words, from));
    } else {
        contract.terms.push_back(readTerms(words, monthOf(contract.hired)));
    }
}

} // namespace

QDate dateOf(Day day)
{
    return epoch.addDays(day.time_since_epoch().count());
}

QString textOf(const Life& life)
{
    QStringList facts;
    for (const Contract& contract : life.contracts) {
        facts << wordOf(natures, contract.nature) + (contract.byTheHour ? " hourly " : " ") +
                     textOf(contract.hired) + (contract.term ? ' ' + textOf(*contract.term) : "") +
                     told(contract.hiredTold);
        for (const Terms& terms : contract.terms)
            facts << textOf(terms, &terms == &contract.terms.front());
        for (const Days& free : contract.free)
            facts << QString("free %1 %2").arg(textOf(free.first), textOf(free.last));
        if (contract.freeWeek != Week{})
            facts << "lightly" + textOf(contract.freeWeek);
        if (contract.prolonged)
            facts << "prolonged " + textOf(*contract.prolonged);
        if (contract.left)
            facts << "left " + textOf(*contract.left) + ' ' + wordOf(reasons, contract.reason) +
                         told(contract.leavingTold) + (contract.settledAlone ? " alone" : "");
    }
    const auto textOfDays = [](const Days& days) {
        return ' ' + textOf(days.first) + ' ' + textOf(days.last);
    };
    if (life.formerLeave)
        facts << QString("keeps %1 of %2")
                     .arg(textOf(life.formerLeave->left), textOf(life.formerLeave->pay));
    for (const Absence& absence : life.absences)
        facts << wordOf(absences, absence.kind) + textOfDays(absence.days) +
                     (absence.halfDay ? " half" : "") + told(absence.told);
    for (const Payment& payment : life.payments)
        facts << QString("%1 %2 %3")
                     .arg(wordOf(extras, payment.kind))
                     .arg(payment.month)
                     .arg(textOf(payment.amount));
    for (const MoreHours& more : life.moreHours)
        facts << QString("hours %1 %2").arg(more.month).arg(textOf(more.hours)) +
                     (more.stillMore != 0 ? ' ' + textOf(more.stillMore) : "");
    for (const Car& car : life.cars)
        facts << "car" + textOfDays(car.days) + ' ' + textOf(car.value);
    for (const Month month : life.secondPayslips)
        facts << QString("twice %1").arg(month);
    if (life.planned)
        facts << "planned";
    if (life.hasFund)
        facts << "fund";
    return facts.join(", ");
}

Life lifeOf(const QString& text)
{
    Life life;
    for (const QString& fact : text.split(',')) {
        Words words(fact);
        if (const Nature* nature = words.oneOf(natures)) {
            Contract contract{.nature = *nature, .byTheHour = words.next("hourly")};
            contract.hired = words.day();
            contract.term = words.dayIfAny();
            contract.hiredTold = words.told();
            life.contracts.push_back(contract);
        } else if (const Away* kind = words.oneOf(absences)) {
            Absence absence{.kind = *kind, .days = words.days(), .halfDay = words.next("half")};
            absence.told = words.told();
            life.absences.push_back(absence);
        } else if (const Extra* extra = words.oneOf(extras)) {
            const Month month = Month(words.number());
            life.payments.push_back({.kind = *extra, .month = month, .amount = words.number()});
        } else if (words.next("hours")) {
            const Month month = Month(words.number());
            const double hours = words.number();
            life.moreHours.push_back({month, hours, words.done() ? 0 : words.number()});
        } else if (words.next("car")) {
            const Days days = words.days();
            life.cars.push_back({days, words.number()});
        } else if (words.next("twice")) {
            life.secondPayslips.push_back(Month(words.number()));
        } else if (words.next("keeps")) {
            const double left = words.number();
            life.formerLeave = {left, words.next("of") ? words.number() : (words.refuse(), 0)};
        } else if (words.next("planned")) {
            life.planned = true;
        } else if (words.next("fund")) {
            life.hasFund = true;
        } else if (!life.contracts.empty()) {
            readContractFact(life.contracts.back(), words);
        }
        if (!words.done())
            words.refuse();
    }
    return life;
}

} // namespace ravo::law
