#include "support/database/staff.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/text_forms.h"
#include "support/staff/dictionary.h"

#include <QDir>

namespace ravo::test {

namespace {

void require(bool done, const QString& what)
{
    if (!done)
        throw Error("staff fixture: cannot " + what);
}

void search(const File<F_AGENT>& file, const QString& code)
{
    file->Code = code;
    require(found(SCHERCHER(file, 1)), "find " + code);
}

} // namespace

Staff::Staff(const QStringList& names)
{
    const QString path = QDir::current().filePath("Staff.RVB");
    GSOC_Initialise(staffDictionary());
    require(createBases(nullptr, path) && openBases(nullptr, path), "create the company");
    file = openFile<F_AGENT>();
    other_ = openFile<F_AGENT>();
    for (char code = 'A'; const QString& name : names)
        hire({.Code = QString(code++), .Nom = name});
}

Staff::~Staff()
{
    SFERMER(file);
    SFERMER(other_);
    GSOC_FermeBases();
}

RecordNumber Staff::hire(const F_AGENT& agent)
{
    *other_ = agent;
    require(written(SCREER(other_)), "hire " + agent.Code.text());
    return other_.recordNumber();
}

void Staff::hireMany(int count)
{
    Transaction transaction;
    for (int rank = 1; rank <= count; ++rank) {
        hire({.Code = zeroPadded(rank, 6),
              .Nom = QString("Agent %1").arg(rank),
              .Service = rank % 5 == 0 ? "SIEGE" : "USINE",
              .Entree = DayNumber(1 + rank * 7919 % 16000),
              .Salaire = 900.25 + rank * 4211 % 20000});
    }
    require(transaction.commit(), "commit");
}

void Staff::dismiss(const QString& code)
{
    search(other_, code);
    require(written(SDETRUIRE(other_)), "dismiss " + code);
}

RecordNumber Staff::numberOf(const QString& code) const
{
    search(other_, code);
    return other_.recordNumber();
}

QString Staff::codes() const
{
    QString all;
    for (const F_AGENT& agent : records(other_, 1))
        all += agent.Code.text();
    return all;
}

void Staff::goTo(const QString& code) const
{
    search(file, code);
}

} // namespace ravo::test
