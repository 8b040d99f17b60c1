#include "features/generator/column_layout.h"

#include "core/runtime/choice_tables.h"
#include "features/generator/field_options.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QTableWidget>
#include <QTimer>

#include <set>

namespace ravo {

namespace {

constexpr int pixelsPerCharacter = 9;
constexpr int tableLignes = 7608; // the titles of the rows
constexpr int tableOuiNon = 7604;

} // namespace

TColonnesGA::TColonnesGA(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), table_(new QTableWidget)
{
    setEditor(table_);
    table_->setSelectionBehavior(QAbstractItemView::SelectColumns);
    table_->setEditTriggers(QAbstractItemView::NoEditTriggers);
    table_->setWordWrap(true);
    table_->setTabKeyNavigation(false);
    table_->setAlternatingRowColors(true);
    QHeaderView& header = *table_->horizontalHeader();
    header.setSectionsMovable(true);
    header.setHighlightSections(true);
    header.setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    header.setTextElideMode(Qt::ElideRight);
    header.setMinimumSectionSize(pixelsPerCharacter);
    table_->verticalHeader()->setMaximumSectionSize(4 * fontMetrics().height());
    table_->verticalHeader()->setHighlightSections(false); // bold titles would be cut
    // The table is filled anew after either, which must not happen inside the header's own signal.
    connect(&header, &QHeaderView::sectionMoved, this, [this](int, int from, int to) {
        if (!filling_)
            QTimer::singleShot(0, this, [this, from, to] {
                if (deplacee)
                    deplacee(from, to);
            });
    });
    connect(&header, &QHeaderView::sectionResized, this, [this](int column, int, int size) {
        if (!filling_ && elargie)
            elargie(column, std::clamp((size + pixelsPerCharacter / 2) / pixelsPerCharacter, 1,
                                       ColonneGA::largeurMaximale));
    });
    connect(table_, &QTableWidget::cellActivated, this, [this] {
        if (ouverte)
            ouverte();
    });
    connect(table_, &QTableWidget::itemSelectionChanged, this, [this] {
        if (!filling_ && choisie)
            choisie();
    });
}

void TColonnesGA::AfficheDonnee()
{
    if (remplit)
        remplit();
}

void TColonnesGA::display(const std::vector<ColonneGA>& colonnes, int courante)
{
    filling_ = true;
    QHeaderView& header = *table_->horizontalHeader();
    for (int place = 0; place < header.count(); ++place)
        header.moveSection(header.visualIndex(place), place);
    table_->clear();
    table_->setColumnCount(int(colonnes.size()));
    enum Ligne { Contenu, Largeur, Total, Filet, NbLignes };
    table_->setRowCount(NbLignes);
    QStringList titles;
    for (int ligne = 0; ligne < NbLignes; ++ligne)
        titles << LibelleCodeTable(tableLignes, ligne + 1);
    table_->setVerticalHeaderLabels(titles);
    for (int rang = 0; rang < std::ssize(colonnes); ++rang) {
        const ColonneGA& colonne = colonnes[rang];
        table_->setHorizontalHeaderItem(rang, new QTableWidgetItem(colonne.titre.text()));
        const auto yesNo = [](bool yes) { return LibelleCodeTable(tableOuiNon, yes + 1); };
        const QString texts[] = {decritColonne(colonne), QString::number(colonne.largeur),
                                 yesNo(colonne.total), yesNo(colonne.filet)};
        for (int ligne = 0; ligne < NbLignes; ++ligne) {
            auto* cell = new QTableWidgetItem(texts[ligne]);
            cell->setToolTip(texts[ligne]);
            table_->setItem(ligne, rang, cell);
        }
        header.resizeSection(rang, colonne.largeur * pixelsPerCharacter);
    }
    table_->resizeRowsToContents();
    if (courante < table_->columnCount())
        table_->setCurrentCell(0, courante);
    filling_ = false;
}

std::vector<int> TColonnesGA::choisies() const
{
    std::set<int> chosen;
    for (const QTableWidgetItem* cell : table_->selectedItems())
        chosen.insert(cell->column());
    return {chosen.begin(), chosen.end()};
}

bool TColonnesGA::usesKey(const QKeyEvent& event) const
{
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

} // namespace ravo
