#include "core/payroll/plan/fund_codes_page.h"

#include "core/payroll/constants/plan_text.h"
#include "core/payroll/plan/standard_plan.h"

#include <map>

namespace ravo {
namespace {

std::vector<PlanEntry> entriesOf(const char* file)
{
    return readPlanFile(dossierDuPlanStandard() + file);
}

// The first word of that clause; empty without it.
QString wordOf(const PlanEntry& entry, const char* keyword)
{
    const auto clause = std::ranges::find(entry.clauses, keyword, &PlanClause::keyword);
    return clause == entry.clauses.end() ? QString() : clause->words.value(0);
}

QString row(const char* cell, const QStringList& cells)
{
    QString row;
    for (const QString& text : cells)
        row += QString("<%1>%2</%1>").arg(cell, text.toHtmlEscaped());
    return "<tr>" + row + "</tr>\n";
}

constexpr auto top = R"(<!DOCTYPE html>
<html lang="fr">
<head><meta charset="utf-8"><title>Codes des déclarations aux caisses</title>
<style>body{font:16px/1.5 sans-serif;max-width:60em;margin:2em auto;padding:0 1em}td,th{padding:.3em .8em;text-align:left;border-bottom:1px solid #ccc}</style></head>
<body>
<h1>Codes des déclarations aux caisses</h1>
<p>Ceux du plan de paie standard. Chaque caisse a les siens, que vous pouvez compléter depuis sa fiche.</p>
<table>
)";

} // namespace

QString pageDesCodesDeCaisse()
{
    std::map<QString, QString> caisses;
    for (const PlanEntry& caisse : entriesOf("caisses.txt"))
        caisses[caisse.code] = caisse.title;
    std::map<QString, QStringList> rubriques; // by code
    for (const PlanEntry& rubrique : entriesOf("rubriques.txt")) {
        if (const QString code = wordOf(rubrique, "ducs"); !code.isEmpty())
            rubriques[code] << rubrique.title;
    }
    QString page = top + row("th", {"Caisse", "Code", "Intitulé", "Rubriques"});
    for (const PlanEntry& code : entriesOf("codes-ducs.txt")) {
        if (rubriques.contains(code.code)) // and not the title of a group
            page += row("td", {caisses[wordOf(code, "caisse")], code.code, code.title,
                               rubriques[code.code].join(", ")});
    }
    return page + "</table>\n</body></html>\n";
}

} // namespace ravo
