#include "toolkit/preview/render/grid_painter.h"

#include "core/platform/code_pages.h"
#include "core/platform/switches.h"
#include "core/printing/mask/frame_codes.h"
#include "core/printing/output/spool_file.h"
#include "core/runtime/text_forms.h"

#include <QPainter>

namespace ravo {

namespace {

constexpr double FrameThickness = 8;

// Without what takes no column: field marks, printer codes and the name of a file to send raw.
QByteArray visibleCharacters(QByteArray line)
{
    if (const qsizetype tab = line.indexOf('\t'); tab >= 0)
        line.remove(tab, std::max<qsizetype>(line.indexOf('\t', tab + 1) - tab, 0) + 1);
    line.removeIf([](char each) {
        return each == FieldStartMark || each == FieldEndMark || (each >= 0 && each <= 8);
    });
    return line;
}

const FrameCode* frameOf(char character, bool oem)
{
    if (!oem || std::uint8_t(character) < ' ')
        return findFrameCode(character);
    // Code page 850 gives the places of the mixed single and double frames to letters.
    const QChar meaning = fromCp850(QByteArray(1, character)).front();
    const auto found = std::ranges::find_if(FrameCodes, [&](const FrameCode& frame) {
        return frame.oem.find(character) != frame.oem.npos;
    });
    return found == FrameCodes.end() || meaning.isLetter() ? nullptr : &*found;
}

void addStrokes(QList<QLineF>& horizontals, QList<QLineF>& verticals, int arms, const QRectF& cell)
{
    const QPointF middle = cell.center();
    if (arms & (FrameCode::Up | FrameCode::Down))
        verticals << QLineF(middle.x(), arms & FrameCode::Up ? cell.top() : middle.y(), middle.x(),
                            arms & FrameCode::Down ? cell.bottom() : middle.y());
    if (!(arms & (FrameCode::Left | FrameCode::Right)))
        return;
    const QPointF from(arms & FrameCode::Left ? cell.left() : middle.x(), middle.y());
    const QPointF to(arms & FrameCode::Right ? cell.right() : middle.x(), middle.y());
    if (!horizontals.isEmpty() && std::abs(horizontals.back().x2() - from.x()) < 1)
        horizontals.back().setP2(to);
    else
        horizontals << QLineF(from, to);
}

constexpr double LetterUnit = TwipsPerInch / 300.0;

QFont fontOf(const GridMetrics& grid)
{
    constexpr double LetterShare = 0.7; // of the height of its cell
    const bool otherFace =
        ParametrePresent(u"/EDITION", Qt::CaseInsensitive) && arguments().size() > 1;
    QFont font(otherFace ? arguments()[1].mid(1) : "Liberation Mono");
    font.setStyleHint(QFont::TypeWriter);
    font.setPixelSize(std::max(int(grid.letterHeight * LetterUnit * LetterShare), 1));
    font.setBold(!ParametrePresent(u"/SANSGRAS", Qt::CaseInsensitive));
    return font;
}

} // namespace

GridPainter::GridPainter(const GridMetrics& grid)
    : grid_(grid), face_(fontOf(grid)),
      narrowing_(int(grid.letterWidth * LetterUnit) / std::max(face_.layOut("0").width, 1.0))
{
}

double GridPainter::draw(QPainter& painter, const QByteArray& line, double top, int sheetWidth,
                         bool oem) const
{
    const double columnWidth = double(TwipsPerInch) / grid_.columnsPerInch;
    const double lineHeight = double(TwipsPerInch) / grid_.linesPerInch;
    QByteArray characters = visibleCharacters(line);
    characters.truncate(qsizetype((sheetWidth - grid_.left - grid_.right) / columnWidth));
    QList<QLineF> horizontals, verticals;
    for (qsizetype column = 0; column < characters.size(); ++column) {
        const FrameCode* frame = frameOf(characters[column], oem);
        if (frame)
            addStrokes(horizontals, verticals, frame->arms,
                       {grid_.left + column * columnWidth, top, columnWidth, lineHeight});
        if (frame || std::uint8_t(characters[column]) < ' ')
            characters[column] = ' ';
    }

    painter.setPen(QPen(Qt::black, FrameThickness));
    if (!horizontals.isEmpty() || !verticals.isEmpty())
        painter.drawLines(horizontals + verticals);
    const QString text = trimmedRight(oem ? fromCp850(characters) : fromCp1252(characters));
    face_.draw(painter,
               {double(grid_.left), top + (lineHeight - face_.height()) / 2 + face_.ascent()},
               face_.layOut(text, columnWidth / narrowing_), narrowing_);
    return top + lineHeight;
}

} // namespace ravo
