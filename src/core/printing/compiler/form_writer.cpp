#include "core/printing/compiler/form_writer.h"

namespace ravo::mask_source {

using D = MaskDescriptor;

QByteArray FormWriter::write()
{
    writeLevel(mask_.root, measure(mask_.root.overflow));
    for (const QString& name : mask_.fieldNames) {
        const bool readsAsText = 1 + D::Size + name.size() == MaskTextOnlyLength;
        writeDescriptor(D::system(mask_code::FieldName),
                        name.toLatin1() + (readsAsText ? " " : ""));
    }
    return finish(std::move(lines_));
}

void FormWriter::writeLine(QByteArrayView line)
{
    if (line.size() > MaskLineLimit)
        place_.refuse(QString("a text is longer than %1 characters").arg(MaskLineLimit));
    lines_.append(line).append("\r\n");
}

void FormWriter::writeDescriptor(const MaskDescriptor& descriptor, QByteArrayView trailing)
{
    const QByteArray line = QByteArray("@").append(descriptor.raw()).append(trailing);
    if (line.size() == MaskTextOnlyLength)
        place_.refuse("a descriptor line of 65 bytes would be printed as text");
    writeLine(line);
}

void FormWriter::writeLineEnd()
{
    writeLine("@X");
}

void FormWriter::writeControl(const MaskDescriptor& control, QByteArrayView trailing)
{
    writeDescriptor(control, trailing);
    writeLineEnd();
}

void FormWriter::writeGuardedLiteral(QByteArrayView literal)
{
    // Short enough never to make a line of the length that reads as text.
    constexpr qsizetype Slice = MaskTextOnlyLength - D::Size - 2;
    for (qsizetype start = 0; start < literal.size(); start += Slice)
        writeDescriptor(D::system(mask_code::Literal),
                        literal.sliced(start, std::min(Slice, literal.size() - start)));
}

void FormWriter::writePiecesAndEndCell(const Cell& cell)
{
    for (const Piece& piece : cell.pieces) {
        if (piece.field)
            writeDescriptor(*piece.field);
        else
            writeGuardedLiteral(piece.literal);
    }
    writeDescriptor(D::system(mask_code::CellEnd));
}

void FormWriter::writeBand(MaskDescriptor control, const Band& band, int room)
{
    place_ = band.place;
    describe(control, band, room);
    writeControl(control);
    writeContents(band);
}

void FormWriter::writeLevel(const Level& level, int roomAfter)
{
    const bool root = level.number == 0;
    writeBand(D::control(MaskKind::Level, MaskStep::Begin, level.number).set(D::RepeatsHeading, 1),
              level.heading);
    const int summary = level.summary.at ? 0 : measure(level.summary);
    writeBlocks(level, roomAfter + summary + (root ? 0 : measure(level.overflow)));
    writeRepeatSection(level);

    MaskDescriptor end = D::control(MaskKind::Level, MaskStep::End, level.number);
    if (root) {
        writeDescriptor(D::system(mask_code::FormEnd));
        writeControl(end.setCode("FD").set(D::HasHeight, true),
                     FormPage{mask_.orientation}.encode());
    } else {
        writeControl(D::control(MaskKind::Page, MaskStep::Item, level.number).set(D::Number, 1));
        writeControl(end);
    }
}

// What a block needs to be printed with one record of the level that it enters.
int FormWriter::leastRoom(const Band& block) const
{
    int room = block.at ? 0 : measure(block);
    if (const Level* child = block.child.get()) {
        int tallest = 0;
        for (const Band& inner : child->blocks)
            tallest = std::max(tallest, leastRoom(inner));
        room +=
            measure(child->heading) + tallest + measure(child->summary) + measure(child->overflow);
    }
    return room;
}

void FormWriter::writeBlocks(const Level& level, int roomAfter)
{
    writeControl(D::control(MaskKind::Blocks, MaskStep::Begin, level.number));
    for (auto block = level.blocks.begin(); block != level.blocks.end(); ++block) {
        MaskDescriptor item = D::control(MaskKind::Blocks, MaskStep::Item, level.number);
        item.set(D::Number, block->number).addFlag(block->hidden ? mask_flag::Buffered : 0);
        if (!block->child) {
            writeBand(item, *block, std::max(roomAfter, keptRoom(*block)));
            continue;
        }
        // A block that overflows starts its record again, children included. So the children
        // leave room for the blocks that follow them, which then always fit.
        int following = roomAfter;
        for (auto later = block + 1; !block->alone && later != level.blocks.end(); ++later)
            following += leastRoom(*later);
        const int children = leastRoom(*block) - (block->at ? 0 : measure(*block));
        writeBand(item, *block, std::max(following + children, keptRoom(*block)));
        writeControl(D::control(MaskKind::Enter, MaskStep::Begin, level.number)
                         .set(D::Number, block->child->number));
        writeLevel(*block->child, following);
    }
    writeControl(D::control(MaskKind::Blocks, MaskStep::End, level.number));
}

void FormWriter::writeRepeatSection(const Level& level)
{
    const bool root = level.number == 0;
    writeControl(D::control(MaskKind::Repeat, MaskStep::Begin, level.number));
    writeRepeatItem(level, level.summary, RepeatWhen::LevelEnded);
    writeRepeatItem(level, level.overflow, RepeatWhen::BlockOverflows);
    if (!root)
        writeRepeatItem(level, mask_.root.overflow, RepeatWhen::BlockOverflows);
    writeRepeatItem(level, mask_.footer, root ? RepeatWhen::Always : RepeatWhen::PageBreaks);
    writeControl(D::control(MaskKind::Repeat, MaskStep::End, level.number));
}

void FormWriter::writeRepeatItem(const Level& level, const Band& band, RepeatWhen when)
{
    if (band.elements.empty() && when != RepeatWhen::Always)
        return;
    writeBand(D::control(MaskKind::Repeat, MaskStep::Item, level.number).set(D::When, when), band);
}

} // namespace ravo::mask_source
