#include "toolkit/windows/look/style.h"

#include "core/platform/switches.h"
#include "toolkit/windows/look/colours.h"

#include <QApplication>
#include <QPainter>
#include <QPainterPath>
#include <QProxyStyle>
#include <QStyleOption>

namespace ravo {

namespace {

constexpr int controlHeight = 26;
constexpr int cornerRadius = 4;

class SmoothPainter {
public:
    explicit SmoothPainter(QPainter* painter) : painter_(*painter)
    {
        painter_.save();
        painter_.setRenderHint(QPainter::Antialiasing);
    }
    ~SmoothPainter() { painter_.restore(); }

    void box(const QRect& rect, const QColor& outline, const QBrush& fill,
             qreal radius = cornerRadius)
    {
        painter_.setPen(outline);
        painter_.setBrush(fill);
        painter_.drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    }

    // Points are offsets from the centre of `rect`.
    void stroke(const QRect& rect, const QColor& colour, const QList<QPointF>& points,
                qreal width = 1.4)
    {
        painter_.setPen(QPen(colour, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter_.drawPolyline(QPolygonF(points).translated(QRectF(rect).center()));
    }

private:
    QPainter& painter_;
};

bool is(const QStyleOption* option, QStyle::StateFlag state)
{
    return option->state.testFlag(state);
}

QColor fieldOutline(const QStyleOption* option)
{
    if (!is(option, QStyle::State_Enabled))
        return Colour::rule;
    return is(option, QStyle::State_HasFocus) ? Colour::accent : Colour::outline;
}

bool isDefaultButton(const QStyleOption* option)
{
    const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
    return button && (button->features & QStyleOptionButton::DefaultButton) &&
           is(option, QStyle::State_Enabled);
}

void drawButton(const QStyleOption* option, QPainter* painter)
{
    QColor fill = is(option, QStyle::State_Enabled) ? Colour::card : Colour::disabledField;
    QColor outline = fieldOutline(option);
    if (isDefaultButton(option))
        outline = fill =
            is(option, QStyle::State_MouseOver) ? Colour::accent.lighter(112) : Colour::accent;
    else if (is(option, QStyle::State_MouseOver) || is(option, QStyle::State_On))
        fill = Colour::accentWash;
    if (is(option, QStyle::State_Sunken))
        fill = fill.darker(110);
    SmoothPainter(painter).box(option->rect, outline, fill);
}

void drawIndicator(const QStyleOption* option, QPainter* painter, bool round)
{
    const bool on = !is(option, QStyle::State_Off);
    const QColor ink = is(option, QStyle::State_Enabled) ? Colour::accent : Colour::outline;
    const QColor paper = is(option, QStyle::State_Enabled) ? Colour::card : Colour::disabledField;
    const QRect rect = option->rect;
    SmoothPainter smooth(painter);
    smooth.box(rect, on || is(option, QStyle::State_HasFocus) ? ink : Colour::outline.darker(115),
               on ? ink : paper, round ? rect.width() / 2.0 : 3);
    if (on && round)
        smooth.box(rect.adjusted(5, 5, -5, -5), paper, paper, rect.width() / 2.0);
    else if (is(option, QStyle::State_NoChange))
        smooth.stroke(rect, paper, {{-3, 0}, {3, 0}}, 2);
    else if (on)
        smooth.stroke(rect, paper, {{-3.5, 0}, {-1, 2.8}, {3.8, -2.8}}, 1.8);
}

void drawTab(const QStyleOption* option, QPainter* painter)
{
    const QRect rect = option->rect;
    painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, Colour::outline);
    if (is(option, QStyle::State_Selected))
        painter->fillRect(rect.left() + 2, rect.bottom() - 2, rect.width() - 4, 3, Colour::accent);
    else if (is(option, QStyle::State_MouseOver))
        painter->fillRect(rect.adjusted(2, 2, -2, -1), Colour::accentWash);
}

void drawHeader(const QStyleOption* option, QPainter* painter)
{
    const QRect rect = option->rect;
    painter->fillRect(rect, is(option, QStyle::State_MouseOver) ? Colour::accentWash
                                                                : Colour::disabledField);
    painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, Colour::outline);
    painter->fillRect(rect.right(), rect.top() + 4, 1, rect.height() - 8, Colour::rule);
}

class FlatStyle : public QProxyStyle {
public:
    FlatStyle() : QProxyStyle("Fusion") {}

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        const QRect rect = option->rect;
        switch (element) {
        case PE_PanelButtonCommand:
            return drawButton(option, painter);
        case PE_PanelButtonTool:
            if (!is(option, State_AutoRaise))
                return drawButton(option, painter);
            if (option->state & (State_MouseOver | State_On | State_Sunken))
                SmoothPainter(painter).box(rect, Colour::accentWash, Colour::accentWash);
            return;
        case PE_PanelLineEdit:
            if (!frame || frame->lineWidth == 0)
                break;
            return SmoothPainter(painter).box(
                rect, is(option, State_ReadOnly) ? Colour::rule : fieldOutline(option),
                is(option, State_ReadOnly) ? QBrush(Colour::disabledField)
                                           : option->palette.base());
        case PE_Frame:
            return SmoothPainter(painter).box(rect, Colour::outline, Qt::NoBrush, 0);
        case PE_FrameWindow:
            painter->fillRect(rect, is(option, State_Active) ? Colour::heading : Colour::outline);
            return painter->fillRect(rect.adjusted(1, 1, -1, -1), Colour::window);
        case PE_IndicatorCheckBox:
        case PE_IndicatorRadioButton:
            return drawIndicator(option, painter, element == PE_IndicatorRadioButton);
        case PE_FrameTabBarBase:
            return painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, Colour::outline);
        case PE_FrameFocusRect:
            if (widget && widget->inherits("QAbstractItemView"))
                return;
            break;
        default:
            break;
        }
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override
    {
        const QRect rect = option->rect;
        switch (element) {
        case CE_TabBarTabShape:
            return drawTab(option, painter);
        case CE_TabBarTabLabel:
            if (const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option)) {
                QStyleOptionTab coloured = *tab;
                if (is(option, State_Selected))
                    coloured.palette.setColor(QPalette::WindowText, Colour::accent);
                return QProxyStyle::drawControl(element, &coloured, painter, widget);
            }
            break;
        case CE_PushButtonLabel:
            if (isDefaultButton(option)) {
                QStyleOptionButton inverted = *qstyleoption_cast<const QStyleOptionButton*>(option);
                inverted.palette.setColor(QPalette::ButtonText, Colour::card);
                inverted.icon = {}; // the theme's dark strokes are lost on the accent
                return QProxyStyle::drawControl(element, &inverted, painter, widget);
            }
            break;
        case CE_MenuItem:
            if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option)) {
                QStyleOptionMenuItem pale = *item; // so that its icon still shows
                pale.palette.setColor(QPalette::Highlight, Colour::accentWash);
                pale.palette.setColor(QPalette::HighlightedText, Colour::heading);
                return QProxyStyle::drawControl(element, &pale, painter, widget);
            }
            break;
        case CE_HeaderSection:
        case CE_HeaderEmptyArea:
            return drawHeader(option, painter);
        case CE_ToolBar:
            painter->fillRect(rect, Colour::card);
            return painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, Colour::rule);
        case CE_Splitter:
            if (is(option, State_MouseOver))
                painter->fillRect(rect.adjusted(2, 2, -2, -2), Colour::accentWash);
            return;
        default:
            break;
        }
        QProxyStyle::drawControl(element, option, painter, widget);
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                            QPainter* painter, const QWidget* widget) const override
    {
        if (control == CC_ComboBox) {
            SmoothPainter smooth(painter);
            smooth.box(option->rect, fieldOutline(option), option->palette.base());
            smooth.stroke(subControlRect(control, option, SC_ComboBoxArrow, widget),
                          is(option, State_Enabled) ? Colour::quietText : Colour::outline,
                          {{-4.5, -1.5}, {-1, 2}, {2.5, -1.5}});
        } else if (control == CC_ScrollBar) {
            painter->fillRect(option->rect, Colour::window);
            const QColor ink = is(option, State_MouseOver) ? Colour::disabledText : Colour::outline;
            const QRect slider = subControlRect(control, option, SC_ScrollBarSlider, widget);
            SmoothPainter(painter).box(slider.adjusted(3, 3, -3, -3), ink, ink, 3);
        } else if (const auto* button = menuButton(option)) {
            drawMenuButton(*button, painter, widget);
        } else if (control == CC_TitleBar) {
            drawTitleBar(*qstyleoption_cast<const QStyleOptionTitleBar*>(option), painter, widget);
        } else {
            QProxyStyle::drawComplexControl(control, option, painter, widget);
        }
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& content,
                           const QWidget* widget) const override
    {
        const QSize size = QProxyStyle::sizeFromContents(type, option, content, widget);
        switch (type) {
        case CT_LineEdit:
        case CT_ComboBox:
        case CT_SpinBox:
        case CT_HeaderSection:
            return size.expandedTo({0, controlHeight});
        case CT_PushButton:
            return (size + QSize(14, 0)).expandedTo({0, controlHeight + 4});
        case CT_MenuItem:
            return size + QSize(0, 3);
        case CT_ToolButton:
            return size + QSize(menuButton(option) ? menuArrowWidth : 0, 0);
        case CT_TabBarTab:
            return {size.width() + 4, controlHeight + 6};
        default:
            return size;
        }
    }

    QRect subElementRect(SubElement element, const QStyleOption* option,
                         const QWidget* widget) const override
    {
        const QRect rect = QProxyStyle::subElementRect(element, option, widget);
        return element == SE_LineEditContents ? rect.adjusted(1, 0, -1, 0) : rect;
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option,
                    const QWidget* widget) const override
    {
        switch (metric) {
        case PM_IndicatorWidth:
        case PM_IndicatorHeight:
        case PM_ExclusiveIndicatorWidth:
        case PM_ExclusiveIndicatorHeight:
            return 16;
        case PM_TitleBarHeight:
            return 30;
        case PM_ScrollBarExtent:
            return 13;
        case PM_TabBarTabShiftVertical:
            return 0;
        case PM_ToolBarIconSize:
            return 22;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override
    {
        switch (hint) {
        case SH_ComboBox_Popup:
        case SH_EtchDisabledText:
        case SH_WindowFrame_Mask:
        case SH_DialogButtonBox_ButtonsHaveIcons:
            return false;
        default:
            return QProxyStyle::styleHint(hint, option, widget, data);
        }
    }

private:
    static constexpr int menuArrowWidth = 14;

    // One that has a text and only opens its menu: Qt's arrow beside it looks like a comma.
    static const QStyleOptionToolButton* menuButton(const QStyleOption* option)
    {
        const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
        return button && button->features.testFlag(QStyleOptionToolButton::HasMenu) &&
                       !button->features.testFlag(QStyleOptionToolButton::MenuButtonPopup) &&
                       button->toolButtonStyle != Qt::ToolButtonIconOnly
                   ? button
                   : nullptr;
    }

    void drawMenuButton(const QStyleOptionToolButton& button, QPainter* painter,
                        const QWidget* widget) const
    {
        constexpr State raised = State_Sunken | State_On | State_Raised;
        if (button.state & raised)
            proxy()->drawPrimitive(PE_PanelButtonTool, &button, painter, widget);
        QStyleOptionToolButton text(button);
        text.features.setFlag(QStyleOptionToolButton::HasMenu, false);
        text.state &= ~raised;
        text.rect.setRight(button.rect.right() - menuArrowWidth);
        QProxyStyle::drawComplexControl(CC_ToolButton, &text, painter, widget);
        QRect arrow = button.rect;
        arrow.setLeft(text.rect.right());
        SmoothPainter(painter).stroke(
            arrow, is(&button, State_Enabled) ? Colour::quietText : Colour::outline,
            {{-4.5, -1.5}, {-1, 2}, {2.5, -1.5}});
    }

    void drawTitleBar(const QStyleOptionTitleBar& bar, QPainter* painter,
                      const QWidget* widget) const
    {
        const bool active = bar.titleBarState & State_Active;
        const QColor ink = active ? Colour::card : Colour::quietText;
        painter->fillRect(bar.rect, active ? Colour::heading : Colour::outline.lighter(108));

        const auto place = [&](SubControl part) {
            return subControlRect(CC_TitleBar, &bar, part, widget);
        };
        QRect title = place(SC_TitleBarLabel);
        title.setLeft(bar.rect.left() + 12);
        painter->setPen(ink);
        painter->drawText(
            title, Qt::AlignVCenter,
            painter->fontMetrics().elidedText(bar.text, Qt::ElideRight, title.width()));

        SmoothPainter smooth(painter);
        const auto glyph = [&](SubControl part, const QList<QPointF>& points) {
            if (place(part).isValid())
                smooth.stroke(place(part), ink, points, 1.2);
        };
        glyph(SC_TitleBarCloseButton, {{-4, -4}, {4, 4}, {0, 0}, {4, -4}, {-4, 4}});
        glyph(SC_TitleBarMaxButton, {{-4, -4}, {4, -4}, {4, 4}, {-4, 4}, {-4, -4}});
        glyph(SC_TitleBarNormalButton, {{0, -5}, {5, 0}, {0, 5}, {-5, 0}, {0, -5}});
        glyph(SC_TitleBarMinButton, {{-4, 0}, {4, 0}});
    }
};

QPalette programPalette()
{
    QPalette palette(Colour::window);
    palette.setColor(QPalette::Base, Colour::card);
    palette.setColor(QPalette::AlternateBase, Colour::alternateRow);
    palette.setColor(QPalette::Highlight, Colour::accent);
    palette.setColor(QPalette::HighlightedText, Colour::card);
    palette.setColor(QPalette::Link, Colour::accent);
    palette.setColor(QPalette::PlaceholderText, Colour::disabledText);
    palette.setColor(QPalette::Disabled, QPalette::Base, Colour::disabledField);
    for (const QPalette::ColorRole role :
         {QPalette::Text, QPalette::WindowText, QPalette::ButtonText}) {
        palette.setColor(role, Colour::text);
        palette.setColor(QPalette::Disabled, role, Colour::disabledText);
    }
    // A value that cannot be changed must still be easy to read.
    palette.setColor(QPalette::Disabled, QPalette::Text, Colour::quietText);
    if (ancienAspect()) {
        const QPalette desktop = QApplication::palette();
        for (const QPalette::ColorRole role : {QPalette::Highlight, QPalette::HighlightedText})
            palette.setColor(role, desktop.color(role));
    }
    return palette;
}

} // namespace

bool ancienAspect()
{
    return ParametrePresent(u"/OLDLOOK");
}

void installLook()
{
    QApplication::setStyle(new FlatStyle);
    QApplication::setPalette(programPalette());
    QApplication::setFont(QFont("Liberation Sans", 10));
    QIcon::setThemeSearchPaths(QIcon::themeSearchPaths() << "/usr/share/icons");
    QIcon::setThemeName("breeze");
}

} // namespace ravo
