// The panel that tells, in centimetres, where the selection or the pointer is.
#pragma once

#include <QWidget>

#include <array>

class QLabel;

namespace ravo {

class TToolWindowPosition : public QWidget {
public:
    TToolWindowPosition();

    void AffichePositions(const QRect& twips, const QString& name);
    void clear();

private:
    std::array<QLabel*, 5> values_; // x, y, width, height, name
};

} // namespace ravo
