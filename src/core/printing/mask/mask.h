// A compiled mask, cut into the lines that the interpreter walks.
#pragma once

#include "core/printing/mask/mask_descriptor.h"
#include "core/printing/mask/page_geometry.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_levels.h"

#include <QStringList>

#include <memory>

namespace ravo {

struct MaskLine {
    enum Type { Text, End, Descriptor, Object };

    Type type = Text;
    MaskDescriptor descriptor{};
    // The text, what follows the descriptor, or the head of a graphic object.
    QByteArray text{};
    // A graphic object takes several lines of the file; its other parts are gathered here.
    QByteArray objectText{};
    QByteArray objectTail{};

    bool carriesObject() const { return !objectTail.isEmpty(); }
};

struct Mask {
    std::vector<MaskLine> lines;
    QStringList fieldNames;
    bool graphic = false; // a form: positions count in twips, not in lines
    Orientation orientation = Orientation::ParDefaut;
    int modelNumber = 0;
    Blocs blocksWithHeight;
    // The room that each repeat key takes at the foot of a page.
    std::array<int, 256> repeatHeights{};
    std::optional<GridMetrics> grid; // when the mask sets its own

    // False for a file that was cut or whose controls are damaged.
    bool isWhole() const;

    static Mask read(const QByteArray& bytes, bool graphic);
};

// The lines "I1" to "I3", which set the grid of the whole job.
bool isGridSetting(const MaskDescriptor& line);

// The form of a mask that suits a destination: the file of the product folder when there is one,
// else the source that ships with the program. Nothing, after an error box, when there is neither
// or the file is damaged.
std::shared_ptr<const Mask> openMask(const QString& name, DestinationType type, bool characterMode);

// Whether openMask() would find it.
bool maskExists(const QString& name, DestinationType type, bool characterMode);

// What the program's own mask calls its pages; empty when that is computed.
QString titreDuMasque(const QString& name);

} // namespace ravo
