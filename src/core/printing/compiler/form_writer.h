// Writes one form of a mask. The base class writes the controls of its levels, which all forms
// share; a subclass measures and writes the contents of the bands.
#pragma once

#include "core/printing/compiler/mask_source.h"

namespace ravo::mask_source {

class FormWriter {
public:
    explicit FormWriter(const Mask& mask) : mask_(mask) {}
    virtual ~FormWriter() = default;

    QByteArray write();

protected:
    // Heights are in the form's own unit: twips or lines.
    virtual int measure(const Band& band) const = 0;
    // The room that a block asks to find free below itself.
    virtual int keptRoom(const Band& block) const = 0;
    // Completes the control that opens a band. `room` must stay free below a block.
    virtual void describe(MaskDescriptor& control, const Band& band, int room) const = 0;
    virtual void writeContents(const Band& band) = 0;
    virtual QByteArray finish(QByteArray lines) { return lines; }

    void writeBytes(QByteArrayView bytes) { lines_.append(bytes); }
    void writeLine(QByteArrayView line);
    void writeDescriptor(const MaskDescriptor& descriptor, QByteArrayView trailing = {});
    void writeLineEnd();
    void writeControl(const MaskDescriptor& control, QByteArrayView trailing = {});
    // A literal that the interpreter never takes for a command.
    void writeGuardedLiteral(QByteArrayView literal);
    // The pieces of a cell, after the line that begins it, and the line that ends it.
    void writePiecesAndEndCell(const Cell& cell);
    qsizetype written() const { return lines_.size(); }

    const Mask& mask_;
    Place place_;

private:
    void writeLevel(const Level& level, int roomAfter);
    void writeBlocks(const Level& level, int roomAfter);
    void writeRepeatSection(const Level& level);
    void writeRepeatItem(const Level& level, const Band& band, RepeatWhen when);
    void writeBand(MaskDescriptor control, const Band& band, int room = 0);
    int leastRoom(const Band& block) const;

    QByteArray lines_;
};

QByteArray writePageForm(const Mask& mask);
QByteArray writeTextForm(const Mask& mask);
QByteArray writeSheetForm(const Mask& mask);

} // namespace ravo::mask_source
