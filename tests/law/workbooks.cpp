#include "law/workbooks.h"

#include "core/printing/import/format_source.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "features/import/rules/import_run.h"
#include "support/payroll/told_lives.h"

#include <QDir>
#include <gtest/gtest.h>

namespace ravo::law {
namespace {

QString cell(double number)
{
    return QString::number(number, 'g', 11).replace('.', ',');
}

// Two overlapping parts of the rows.
template <typename Row>
std::pair<std::vector<Row>, std::vector<Row>> partsOf(const std::vector<Row>& rows)
{
    const auto third = std::ptrdiff_t(rows.size() / 3);
    return {{rows.begin(), rows.end() - third}, {rows.begin() + third, rows.end()}};
}

// One day more or less, and another number.
std::vector<AbsenceRow> misread(std::vector<AbsenceRow> rows)
{
    for (std::size_t rank = 0; rank < rows.size(); ++rank) {
        AbsenceRow& row = rows[rank];
        if (row.half || (row.number && *row.number < 0))
            continue;
        const bool longer = rank % 2 == 0 || row.days.debut == row.days.fin;
        row.days.fin = addDays(row.days.fin, longer ? 1 : -1);
        if (row.number)
            *row.number += longer ? 7 : -1;
    }
    return rows;
}

// A day is missing.
std::vector<AbsenceRow> shortened(std::vector<AbsenceRow> rows)
{
    for (AbsenceRow& row : rows) {
        if (!row.number && row.days.debut < row.days.fin)
            row.days.fin = addDays(row.days.fin, -1);
    }
    return rows;
}

std::vector<ValueRow> misread(std::vector<ValueRow> rows)
{
    for (ValueRow& row : rows)
        row.value = row.value * 2 + 1;
    return rows;
}

} // namespace

Workbooks::Workbooks(Told told) : told_(told)
{
    EXPECT_TRUE(installImportFormats());
}

void Workbooks::import(const char* list, const QString& rows)
{
    const QString name = QDir::current().filePath("classeur.csv");
    QFile file(name);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(rows.toUtf8());
    file.close();
    TParamImportation parametres;
    parametres.fichierImport = name;
    parametres.fichierDefinition = "STANDARD";
    parametres.sourceExcel = 1;
    parametres.codeListe = list;
    parametres.valeurConfirmation = this;
    parametres.procRapport = [](void* to, const LigneImportation& line) {
        if (line.numero != 0)
            static_cast<Workbooks*>(to)->reported_.emplace(line.cle.text().trimmed(), line.message);
    };
    EXPECT_EQ(importeDonnees(parametres), 0);
}

void Workbooks::import(std::vector<AbsenceRow> absences, std::vector<ValueRow> values)
{
    static const std::map<Element, const char*> elements{
        {Element::Nombre, "Nombre"},
        {Element::Base, "Base"},
        {Element::TauxSalarial, "Taux"},
        {Element::MontantSalarial, "Montant"},
        {Element::MontantPatronal, "Montant patronal"}};
    QString rows = "Matricule;Nature;Du;Au;Nombre;Matin seulement le dernier jour\n";
    for (const AbsenceRow& row : absences)
        rows += QString("%1;%2;%3;%4;%5;%6\n")
                    .arg(row.matricule, row.nature, FormateDate(row.days.debut),
                         FormateDate(row.days.fin), row.number ? cell(*row.number) : QString(),
                         row.half ? "Oui" : "");
    if (!absences.empty())
        import("ABSENCES", rows);
    rows = "Matricule;Élément;Rubrique ou constante;Valeur\n";
    for (const ValueRow& row : values)
        rows += QString("%1;%2;%3;%4\n")
                    .arg(row.matricule, row.element ? elements.at(*row.element) : "Cumul")
                    .arg(row.number)
                    .arg(cell(row.value));
    if (!values.empty())
        import("VALEURS", rows);
}

void Workbooks::arrive(Month month)
{
    const std::vector<AbsenceRow> absences = std::exchange(absences_, {});
    const std::vector<ValueRow> values = std::exchange(values_, {});
    switch (told_) {
    case Told::ByHand:
        return;
    case Told::Twice:
        import(absences, values);
        break;
    case Told::InPartsThatOverlap: {
        const auto [firstAbsences, otherAbsences] = partsOf(absences);
        const auto [firstValues, otherValues] = partsOf(values);
        import(firstAbsences, firstValues);
        return import(otherAbsences, otherValues);
    }
    case Told::WrongAtFirst:
        import(misread(absences), misread(values));
        break;
    case Told::AgainAfterTheClosing:
        import(std::exchange(former_, absences), {});
        break;
    case Told::CorrectedAfterTheClosing:
        import(std::exchange(former_, absences), {});
        return import(month < test::ToldLives::lastMonth ? shortened(absences) : absences, values);
    case Told::MonthByMonth: {
        former_.insert(former_.end(), absences.begin(), absences.end());
        const DayNumber fin =
            DonneFinDeMois(JourDepuisDate(1, (month - 1) % 12 + 1, 2026 + (month - 1) / 12));
        std::vector<AbsenceRow> known;
        std::vector<AbsenceRow> goOn;
        for (AbsenceRow row : former_) {
            if (row.days.fin > fin && !row.number)
                goOn.push_back(row);
            if (!row.number)
                row.days.fin = std::min(row.days.fin, std::max(fin, row.days.debut));
            known.push_back(row);
        }
        former_ = goOn;
        return import(known, values);
    }
    default:
        break;
    }
    import(absences, values);
}

void Workbooks::arriveAfterTheClosing()
{
    if (told_ == Told::AgainAfterTheClosing)
        import(former_, {});
}

QStringList Workbooks::reportedOf(const QString& matricule) const
{
    QStringList lines;
    const auto [first, last] = reported_.equal_range(matricule);
    for (auto line = first; line != last; ++line)
        lines << line->second;
    return lines;
}

} // namespace ravo::law
