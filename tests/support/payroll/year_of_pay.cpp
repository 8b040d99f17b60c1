#include "support/payroll/year_of_pay.h"

#include "core/database/transaction.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"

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
            file->SA_Matricule = matriculeOfYear(employee);
            if (!written(SCREER(file)))
                return false;
        }
    }
    return true;
}

} // namespace

QString matriculeOfYear(std::int64_t employee)
{
    return QString::number(employee).rightJustified(6, '0');
}

bool writeYearOfPay(MonthCompany& company, std::int64_t employees)
{
    company.hirePaid(matriculeOfYear(1), 2500);
    company.runMonths(12);
    Transaction transaction;
    for (std::int64_t employee = 2; employee <= employees; ++employee)
        company.hirePaid(matriculeOfYear(employee), 2500);
    return copyHistory<F_HAFF>(employees) && copyHistory<F_HBNS>(employees) &&
           copyHistory<F_HCOT>(employees) && copyHistory<F_HCUM>(employees) && transaction.commit();
}

} // namespace ravo::test
