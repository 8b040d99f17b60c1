// The workbooks that tell a company what happened in a month.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/constants/formulas.h"
#include "law/paid_lives.h"

#include <map>

namespace ravo::law {

struct AbsenceRow {
    QString matricule;
    const char* nature = "";
    Periode days;
    std::optional<double> number = {};
    bool half = false;
};

struct ValueRow {
    QString matricule;
    std::optional<Element> element; // none for a cumul
    int number = 0;                 // of the item or the cumul
    double value = 0;
};

class Workbooks {
public:
    explicit Workbooks(Told told);

    void add(const AbsenceRow& row) { absences_.push_back(row); }
    void add(const ValueRow& row) { values_.push_back(row); }

    // The month is told: its workbooks arrive.
    void arrive(Month month);
    void arriveAfterTheClosing();

    void import(const char* list, const QString& rows);

    QStringList reportedOf(const QString& matricule) const;

private:
    void import(std::vector<AbsenceRow> absences, std::vector<ValueRow> values);

    const Told told_;
    std::vector<AbsenceRow> absences_, former_;
    std::vector<ValueRow> values_;
    std::multimap<QString, QString> reported_;
};

} // namespace ravo::law
