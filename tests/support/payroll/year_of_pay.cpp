#include "support/payroll/year_of_pay.h"

#include "core/database/transaction.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"

#include <QDir>
#include <QElapsedTimer>

namespace ravo::test {
namespace {

template <DictionaryRecord R>
bool copyHistory(std::int64_t employees)
{
    const File<R> file = openFile<R>();
    std::vector<R> first;
    for (const R& record : records(file, 0))
        first.push_back(record);
    for (std::int64_t employee = 2; employee <= employees; ++employee) {
        for (const R& record : first) {
            *file = record;
            file->SA_No_Salarie = int(employee);
            file->SA_Matricule = matriculeOfNumber(employee);
            if (!written(SCREER(file)))
                return false;
        }
    }
    return true;
}

} // namespace

WorkFolder::WorkFolder()
{
    QDir::setCurrent(path());
}

double secondsOf(const std::function<void()>& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

QString matriculeOfNumber(std::int64_t employee)
{
    return QString::number(employee).rightJustified(6, '0');
}

bool hireMany(PayrollCompany& company, std::int64_t employees)
{
    Transaction hiring;
    for (std::int64_t employee = 1; employee <= employees; ++employee)
        company.hirePaid(matriculeOfNumber(employee), double(1900 + employee % 3000));
    return hiring.commit();
}

bool writeYearOfPay(MonthCompany& company, std::int64_t employees)
{
    company.hirePaid(matriculeOfNumber(1), 2500);
    company.runMonths(12);
    Transaction transaction;
    for (std::int64_t employee = 2; employee <= employees; ++employee)
        company.hirePaid(matriculeOfNumber(employee), 2500);
    return copyHistory<F_HAFF>(employees) && copyHistory<F_HBNS>(employees) &&
           copyHistory<F_HCOT>(employees) && copyHistory<F_HCUM>(employees) && transaction.commit();
}

} // namespace ravo::test
