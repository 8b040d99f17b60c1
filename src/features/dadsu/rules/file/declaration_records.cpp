#include "features/dadsu/rules/file/declaration_records.h"

#include "core/runtime/dates.h"
#include "features/dadsu/rules/records/F_TDU_SALARIE.h"

namespace ravo {
namespace {

// A Real holds what is left of many additions.
constexpr double nothing = 0.005;

QString dateText(DayNumber day)
{
    return day == 0 ? QString() : toQDate(day).toString("ddMMyyyy");
}

QString valueOf(const TCustomTableRubrique& rubric, const FicheDADSU& fiche, const ValueRef& value)
{
    switch (rubric.Type) {
    case TypeZone::Date:
    case TypeZone::Date4:
        return dateText(DayNumber(value.integer()));
    case TypeZone::Booleen:
        return rubric.ConditionsTransfert.section('|', value.integer() != 0 ? 0 : 1,
                                                  value.integer() != 0 ? 0 : 1);
    case TypeZone::Signe:
        return std::lround(value.number()) < 0 ? "N" : "";
    case TypeZone::Texte:
    case TypeZone::Siret:
        break;
    default: {
        const double amount = value.number() * (rubric.IndicateurCent ? 100 : 1);
        if (!rubric.ZeroAutorise && std::abs(amount) < nothing)
            return {};
        const bool signedApart = rubric.Type == TypeZone::Montant;
        return QString::number(std::llround(signedApart ? std::abs(amount) : amount));
    }
    }
    QString text = value.text().trimmed();
    if (const auto* employee = rubric.Calcul ? fiche.en<F_TDU_SALARIE>() : nullptr)
        text = employee->JourNaissance + employee->MoisNaissance.text() +
               employee->AnneeNaissance.text();
    text = rubric.Majuscule ? text.toUpper() : text;
    const QChar filler = rubric.CaractereCadrage.isEmpty() ? ' ' : rubric.CaractereCadrage.front();
    return text.isEmpty() || rubric.Cadrage == 0 ? text
           : rubric.Cadrage == 1 ? text.leftJustified(rubric.LongueurCadrage, filler)
                                 : text.rightJustified(rubric.LongueurCadrage, filler);
}

bool saysNothing(const ValueRef& value)
{
    return value.isText() ? value.text().trimmed().isEmpty() : std::abs(value.number()) < nothing;
}

} // namespace

std::span<const TCustomTableRubrique* const> RubriquesDADSU::of(const FicheDADSU& fiche) const
{
    const int file = TableDescription::firstStructureNumber + fiche.table->table.structure;
    const auto [entry, added] = parFiche_.try_emplace({file, fiche.structure});
    if (added && *fiche.structure) {
        for (const TCustomTableRubrique& rubric : regles_.rubriques()) {
            if (rubric.CodeFichier == file && rubric.isFor(genre_) &&
                rubric.Identifiant.startsWith(fiche.structure))
                entry->second.push_back(&rubric);
        }
    }
    return entry->second;
}

std::vector<LigneDADSU> RubriquesDADSU::lignes(const FicheDADSU& fiche) const
{
    std::vector<LigneDADSU> lines;
    for (const TCustomTableRubrique* rubric : of(fiche)) {
        // The record's number comes before its fields.
        const auto field = std::ranges::find(fiche.table->table.fields,
                                             rubric->CodeChamp + int(sizeof(RecordPosition)),
                                             &FieldDescription::offset);
        if (field != fiche.table->table.fields.end())
            lines.push_back({rubric, valueOf(*rubric, fiche, fieldValue(fiche.donnees, *field))});
    }
    return lines;
}

QStringList RubriquesDADSU::nonDeclares(const FicheDADSU& fiche) const
{
    const int file = TableDescription::firstStructureNumber + fiche.table->table.structure;
    QStringList titles;
    for (const FieldDescription& field : fiche.table->table.fields) {
        const QString title = fiche.table->titleOf(field);
        const auto declares = [&](const TCustomTableRubrique& rubric) {
            return rubric.CodeFichier == file &&
                   rubric.CodeChamp + int(sizeof(RecordPosition)) == field.offset;
        };
        if (!title.isEmpty() && !saysNothing(fieldValue(fiche.donnees, field)) &&
            std::ranges::none_of(regles_.rubriques(), declares))
            titles << title;
    }
    return titles;
}

} // namespace ravo
