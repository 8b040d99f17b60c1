// What the empty workspace shows: whose payroll this is, which month, and what to do next when
// something stands between the user and his payslips.
#pragma once

#include <QObject>
#include <QPixmap>

class QMdiArea;

namespace ravo {

class Backdrop : public QObject {
public:
    explicit Backdrop(QMdiArea& workspace);

    // Reads the open company again.
    void refresh();

    const QString& advice() const { return advice_; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QString nextStep();

    QMdiArea& workspace_;
    QString picture_;
    QPixmap illustration_; // in the corner: the portal's, or the one that the user asked for
    QString title_;
    QString period_;
    QString advice_;
    QString staffedCompany_; // known to have employees, so its files are not looked at again
};

// "Paie : février 2026"; empty unless a company is open.
QString periodText();

} // namespace ravo
