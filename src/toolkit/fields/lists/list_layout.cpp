#include "toolkit/fields/lists/list_layout.h"

#include "core/forms/lists/list_properties.h"
#include "core/forms/user_settings.h"
#include "core/platform/switches.h"

#include <QStringList>

#include <set>

namespace ravo {

namespace {

constexpr int defaultColour = -1;
constexpr int narrowestColumn = 2;
constexpr int widestColumn = 10'000;

// Colours are stored as 0x00BBGGRR.
QColor colourOf(int stored)
{
    return stored < 0 ? QColor() : QColor(qBlue(stored), qGreen(stored), qRed(stored));
}

int storedColour(const QColor& colour)
{
    return colour.isValid() ? colour.blue() << 16 | colour.green() << 8 | colour.red()
                            : defaultColour;
}

bool layoutsAreKept()
{
    return !ParametrePresent(u"/PROFILE", Qt::CaseInsensitive);
}

QString columnKey(const QString& section, int rank)
{
    return QString("%1/Col%2").arg(section).arg(rank + 1);
}

// "place;width;colour;" and, for an optional column, "name;".
std::optional<ColumnLayout> parseColumn(const QString& text, int count)
{
    const QStringList parts = text.split(';');
    bool hasColour = false;
    const ColumnLayout column{parts.value(0).toInt() - 1, parts.value(1).toInt(),
                              colourOf(parts.value(2).toInt(&hasColour)), parts.value(3)};
    const bool sound = hasColour && column.place >= 0 && column.place < count &&
                       column.width >= narrowestColumn && column.width <= widestColumn;
    return sound ? std::optional(column) : std::nullopt;
}

} // namespace

std::optional<ListLayout> LitDisposition(const QString& section)
{
    const QSettings& settings = configurationFile();
    const int count = settings.value(section + "/Count").toInt();
    if (!layoutsAreKept() || count < 1 || count > maxListColumns)
        return std::nullopt;

    ListLayout layout{settings.value(section + "/ListeParametree").toInt() != 0, {}};
    std::set<int> places;
    for (int rank = 0; rank < count; ++rank) {
        const auto column = parseColumn(settings.value(columnKey(section, rank)).toString(), count);
        if (!column || !places.insert(column->place).second)
            return std::nullopt;
        layout.columns.push_back(*column);
    }
    return layout;
}

void EcritDisposition(const QString& section, const ListLayout& layout)
{
    if (!layoutsAreKept())
        return;
    QSettings& settings = configurationFile();
    settings.remove(section);
    settings.setValue(section + "/ListeParametree", int(layout.parametree));
    settings.setValue(section + "/Count", int(layout.columns.size()));
    for (int rank = 0; const ColumnLayout& column : layout.columns) {
        QString text = QString("%1;%2;%3;")
                           .arg(column.place + 1)
                           .arg(column.width)
                           .arg(storedColour(column.colour));
        if (layout.parametree)
            text += column.property + ';';
        settings.setValue(columnKey(section, rank++), text);
    }
}

} // namespace ravo
