// A column of a list, and what it shows for one row.
#pragma once

#include "core/forms/handlers.h"
#include "core/forms/screen_description.h"

#include <QColor>
#include <QStringList>

#include <limits>
#include <memory>

namespace ravo {

// What a column's handler may ask for the row being displayed: see TList2::FixeAspect.
struct CellLook {
    QColor text = {};
    QColor background = {};
    bool bold = false;
    QString icon = {};
};

struct ListCell {
    // Comes first in a sort, and counts for nothing in a total.
    static constexpr double noNumber = std::numeric_limits<double>::lowest();

    QString text;
    double number = 0; // sorted and totalled in place of the text, where the column is numeric
    std::shared_ptr<const CellLook> look;
};

struct ListColumn {
    enum class Aspect {
        Text,
        Mark,  // a tick in place of "*"
        Gauge, // a bar, from 0 to 100
    };

    ListColumn(DescripteurChamp champ, QString title);
    explicit ListColumn(const ScreenItem& item);

    // The bound value, once the handler has answered `state`.
    ListCell cell(Answer state) const;
    // Gives a column that no binder knows a value of its own, for its handler to fill.
    void useOwnValue();

    bool isNumeric() const;
    bool isTotalled() const { return champ.TypeChamp == FieldKind::Double && total; }
    // The least width that the screen asks for, in pixels.
    int givenWidth() const { return champ.colonne > 0 ? 2 * champ.colonne + 1 : 0; }

    DescripteurChamp champ;
    QString title;
    QString property; // its name, when the user chose it among the optional columns
    QColor colour;    // chosen by the user
    Aspect aspect = Aspect::Text;
    QStringList icons; // of an enumeration, by value
    bool total = true;
    bool stretches = false;
    bool staysWhole = false; // where other texts are cut
    bool blankZero = false;

private:
    struct OwnValue {
        QString text;
        double real = 0;
        std::int32_t integer = 0;
        Day day;
        Operand operand;
    };
    std::shared_ptr<OwnValue> own_;
};

// The handler of a column that shows whether the row is marked.
constexpr int procMarqueLigne = 204;

} // namespace ravo
