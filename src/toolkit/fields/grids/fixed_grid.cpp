#include "toolkit/fields/grids/fixed_grid.h"

#include "core/runtime/interaction.h"
#include "toolkit/windows/screen_window.h"

#include <QHeaderView>
#include <QRegularExpression>
#include <QScopedValueRollback>

namespace ravo {
namespace {

constexpr int mostCells = 1000; // along one side
constexpr int daysInLongestMonth = 31;

QString dayTitles()
{
    QString titles;
    for (int day = 1; day <= daysInLongestMonth; ++day)
        titles += QString::number(day % 10) + ';';
    return titles;
}

FormeGrille::Axe readAxis(const QString& clause)
{
    QStringList items = clause.split(u';');
    bool counted = false;
    FormeGrille::Axe axis{.nombre = std::clamp(items.takeFirst().toInt(&counted), 1, mostCells)};
    if (!counted)
        bip_erreur();
    if (items.size() < 2)
        return axis;
    items.removeLast(); // what follows the last ";"
    axis.titres = items == QStringList{"N"} ? QStringList() : items;
    return axis;
}

} // namespace

FormeGrille FormeGrille::read(QString description)
{
    description.replace(";TJ;", ';' + dayTitles()).replace(";TM;", ";J;F;M;A;M;J;J;A;S;O;N;D;");
    FormeGrille shape;
    static const QRegularExpression clause("([CL])=(.*?)(?=.=|$)");
    for (const QRegularExpressionMatch& found : clause.globalMatch(description))
        (found.captured(1) == "C" ? shape.colonnes : shape.lignes) = readAxis(found.captured(2));
    return shape;
}

TTableur2::TTableur2(TMyMDIChild& ecran, const ScreenItem& item)
    : TTableur0(ecran, item, 0), cellFormat_(item.champ)
{
    cellFormat_.TypeChamp = FieldKind::Text;
    cellFormat_.controle = this;
    cellFormat_.donnee = cellText_;

    const FormeGrille shape = FormeGrille::read(item.attribute("Cellules"));
    // One that shows the days of a year has room for their numbers, and no more.
    const int margins = item.champ.LG == 1 ? 6 : 2 * GridView::cellPadding;
    std::vector<GridColumn> columns;
    for (int index = 0; index < shape.colonnes.nombre; ++index) {
        const QString title = shape.colonnes.titres.value_or(QStringList()).value(index);
        const int text =
            std::max(fontMetrics().horizontalAdvance(title),
                     fontMetrics().horizontalAdvance(u'M') * std::max(item.champ.LG, 1));
        columns.push_back({title, Qt::AlignHCenter, text + margins});
    }
    view().setColumns(std::move(columns));
    view().horizontalHeader()->setVisible(shape.colonnes.titres.has_value());
    if (shape.lignes.titres && !shape.lignes.titres->isEmpty())
        view().setRowTitles(*shape.lignes.titres);
    view().verticalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    view().setRowsWanted(shape.lignes.nombre);
    view().setColoursExplained();
    view().setRows(std::vector<GridRow>(shape.lignes.nombre));
    resumeAt(1, false);
}

void TTableur2::FixeTexte(Cellule place, const QString& text)
{
    if (!view().contains(place))
        return;
    GridCell cell = cellule(place);
    cell.text = text;
    view().setCell(place, cell);
}

void TTableur2::ColoreCellule(Cellule place, const QColor& background, const QColor& text)
{
    if (!view().contains(place))
        return;
    GridCell cell = cellule(place);
    cell.background = background;
    cell.foreground = text;
    view().setCell(place, cell);
}

void TTableur2::Vide()
{
    unlockAll();
    view().setRows({});
    resumeAt(0, false);
}

int TTableur2::AjouteLigne(int position)
{
    std::vector<GridRow> rows = view().rows();
    const int before = position < 0 ? NbLignes() : std::min(position, NbLignes());
    rows.insert(rows.begin() + before, GridRow());
    view().setRows(std::move(rows));
    resumeAt(std::max(CelluleActive().ligne, 1), false);
    return before + 1;
}

TTableur0::Access TTableur2::CelluleSaisissable(Cellule place)
{
    const QScopedValueRollback<std::optional<Cellule>> during(asked_, place);
    DescripteurChamp& champ = champDe(place);
    FieldCall call{FieldEvent::Enter, champ, champ.donnee};
    const Answer answer = plainAnswer(AppelleProcedure(call));
    if (asksRedisplay(answer))
        ecran().Reaffiche();
    return accepts(answer)              ? Access::Open
           : answer == Answer::LockCell ? Access::Locked
                                        : Access::Refused;
}

void TTableur2::ApresDeplacement()
{
    if (deplacee)
        deplacee(CelluleActive());
}

DescripteurChamp& TTableur2::champDe(Cellule place)
{
    cellText_ = cellule(place).text;
    return cellFormat_;
}

bool TTableur2::ValideCellule(ValueCopy value, bool, int command)
{
    FieldCall call{FieldEvent::Validate, champDe(CelluleActive()), value.ref(), command};
    const Answer answer = plainAnswer(AppelleProcedure(call));
    if (accepts(answer))
        FixeTexte(CelluleActive(), call.value.text());
    else
        bip_erreur();
    if (asksRedisplay(answer))
        ecran().Reaffiche();
    return accepts(answer);
}

} // namespace ravo
