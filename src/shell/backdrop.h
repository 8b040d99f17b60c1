// What the empty workspace shows: whose payroll this is, and which month.
#pragma once

#include <QObject>

class QMdiArea;

namespace ravo {

class Backdrop : public QObject {
public:
    explicit Backdrop(QMdiArea& workspace);

    void show(const QString& title, const QString& subtitle);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QMdiArea& workspace_;
    QString title_;
    QString subtitle_;
};

} // namespace ravo
