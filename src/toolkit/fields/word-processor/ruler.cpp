#include "toolkit/fields/word-processor/ruler.h"

#include "core/runtime/texts.h"

#include <QMouseEvent>
#include <QPainter>

namespace ravo {

namespace {

constexpr int Height = 26;
constexpr int Reach = 5;
constexpr double PixelsPerMillimetre = 96 / 25.4;

double snapped(double x)
{
    return std::round(x / PixelsPerMillimetre) * PixelsPerMillimetre;
}

QTextOption::TabType following(QTextOption::TabType type)
{
    constexpr std::array kinds{QTextOption::LeftTab, QTextOption::CenterTab, QTextOption::RightTab,
                               QTextOption::DelimiterTab};
    const auto rank = std::ranges::find(kinds, type) - kinds.begin();
    return kinds[(rank + 1) % kinds.size()];
}

void drawTab(QPainter& painter, double x, QTextOption::TabType type)
{
    const double top = 13, bottom = 21;
    painter.drawLine(QPointF(x, top), QPointF(x, bottom));
    const double left = type == QTextOption::LeftTab ? x : x - Reach;
    const double right = type == QTextOption::RightTab ? x : x + Reach;
    painter.drawLine(QPointF(left, bottom), QPointF(right, bottom));
    if (type == QTextOption::DelimiterTab)
        painter.drawPoint(QPointF(x + 3, bottom - 4));
}

} // namespace

RegleDeLettre::RegleDeLettre(double largeur) : width_(largeur)
{
    setFixedHeight(Height);
    setToolTip(programText(u"TTXREG"));
}

void RegleDeLettre::display(const QTextBlockFormat& paragraphe, int origine)
{
    if (held_ != None)
        return;
    format_ = paragraphe;
    origin_ = origine;
    update();
}

double RegleDeLettre::positionOf(int grip) const
{
    switch (grip) {
    case FirstLine:
        return format_.leftMargin() + format_.textIndent();
    case Left:
        return format_.leftMargin();
    case Right:
        return width_ - format_.rightMargin();
    default:
        return format_.leftMargin() + format_.tabPositions().value(grip).position;
    }
}

int RegleDeLettre::gripAt(double x, double y) const
{
    const auto near = [&](int grip) { return std::abs(positionOf(grip) - x) <= Reach; };
    if (y < double(Height) / 2)
        return near(FirstLine) ? FirstLine : near(Right) ? Right : None;
    for (int rank = 0; rank < format_.tabPositions().size(); ++rank) {
        if (near(rank))
            return rank;
    }
    return near(Left) ? Left : near(Right) ? Right : None;
}

void RegleDeLettre::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(origin_, 0);
    painter.fillRect(QRectF(0, 1, width_, Height - 2), palette().base());
    const double from = positionOf(Left), to = positionOf(Right);
    painter.fillRect(QRectF(0, 1, from, Height - 2), palette().midlight());
    painter.fillRect(QRectF(to, 1, width_ - to, Height - 2), palette().midlight());

    QFont small = font();
    small.setPointSizeF(7);
    painter.setFont(small);
    painter.setPen(palette().color(QPalette::Dark));
    for (int half = 1; half * 5 * PixelsPerMillimetre < width_; ++half) {
        const double x = half * 5 * PixelsPerMillimetre;
        if (half % 2 == 1)
            painter.drawLine(QPointF(x, 5), QPointF(x, 8));
        else
            painter.drawText(QRectF(x - 10, 0, 20, 13), Qt::AlignCenter, QString::number(half / 2));
    }

    painter.setPen(Qt::NoPen);
    painter.setBrush(palette().color(QPalette::Highlight));
    const auto marker = [&](double x, double tip, double base) {
        painter.drawPolygon(QPolygonF{{x, tip}, {x - Reach + 1, base}, {x + Reach - 1, base}});
    };
    marker(positionOf(FirstLine), 7, 1);
    marker(from, Height - 8, Height - 2);
    marker(to, Height - 8, Height - 2);
    painter.setPen(QPen(palette().color(QPalette::Text), 1.5));
    for (int rank = 0; const QTextOption::Tab& tab : format_.tabPositions())
        drawTab(painter, positionOf(rank++), tab.type);
}

void RegleDeLettre::mousePressEvent(QMouseEvent* event)
{
    const double x = event->position().x() - origin_;
    if (event->button() != Qt::LeftButton || x < 0 || x > width_)
        return;
    held_ = gripAt(x, event->position().y());
    moved_ = false;
    if (held_ != None || x < format_.leftMargin())
        return;
    QList<QTextOption::Tab> tabs = format_.tabPositions();
    tabs << QTextOption::Tab(snapped(x) - format_.leftMargin(), QTextOption::LeftTab);
    format_.setTabPositions(tabs);
    held_ = int(tabs.size()) - 1;
    moved_ = true;
    update();
}

void RegleDeLettre::mouseMoveEvent(QMouseEvent* event)
{
    if (held_ == None)
        return;
    const double x = event->position().x() - origin_;
    if (!moved_ && std::abs(positionOf(held_) - x) < 2)
        return;
    moved_ = true;
    move(std::clamp(snapped(x), 0.0, width_));
    update();
}

void RegleDeLettre::move(double x)
{
    constexpr double Narrowest = 40;
    if (held_ == FirstLine) {
        format_.setTextIndent(x - format_.leftMargin());
    } else if (held_ == Left) {
        format_.setLeftMargin(std::min(x, positionOf(Right) - Narrowest));
    } else if (held_ == Right) {
        format_.setRightMargin(width_ - std::max(x, format_.leftMargin() + Narrowest));
    } else {
        QList<QTextOption::Tab> tabs = format_.tabPositions();
        tabs[held_].position = std::max(0.0, x - format_.leftMargin());
        format_.setTabPositions(tabs);
    }
}

void RegleDeLettre::mouseReleaseEvent(QMouseEvent* event)
{
    constexpr int Away = 20;
    if (held_ == None)
        return;
    if (held_ >= 0) {
        QList<QTextOption::Tab> tabs = format_.tabPositions();
        const double y = event->position().y();
        if (y < -Away || y > Height + Away) {
            tabs.removeAt(held_);
        } else if (!moved_) {
            QTextOption::Tab& tab = tabs[held_];
            tab.type = following(tab.type);
            tab.delimiter = tab.type == QTextOption::DelimiterTab ? u',' : QChar();
        }
        std::ranges::sort(tabs, {}, &QTextOption::Tab::position);
        format_.setTabPositions(tabs);
    }
    held_ = None;
    apply();
    update();
}

void RegleDeLettre::mouseDoubleClickEvent(QMouseEvent*)
{
    held_ = None;
    if (doubleClic)
        doubleClic();
}

void RegleDeLettre::apply()
{
    QTextBlockFormat changes;
    changes.setLeftMargin(format_.leftMargin());
    changes.setRightMargin(format_.rightMargin());
    changes.setTextIndent(format_.textIndent());
    changes.setTabPositions(format_.tabPositions());
    if (formatChange)
        formatChange(changes);
}

} // namespace ravo
