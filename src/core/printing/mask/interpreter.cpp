#include "core/printing/mask/interpreter.h"

#include "core/printing/mask/form_object.h"
#include "core/printing/output/line_writer.h"
#include "core/printing/output/print_output.h"
#include "core/printing/print_hooks.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "core/runtime/trace.h"

namespace ravo {

namespace {

using D = MaskDescriptor;
using enum MaskStep;

constexpr int EndOfRunStep = 3;

// No sound mask goes through its lines, or into other levels, that often for one record. A damaged
// one would go on until the disk is full.
constexpr std::size_t MostIdleRounds = 500;
constexpr int MostEntries = 100;

int levelOf(const MaskDescriptor& line)
{
    return line[D::Level] % MaskLevels;
}

template <typename Failure, typename Call>
auto guarded(const char* name, Call call)
{
    try {
        return call();
    } catch (const std::exception& exception) {
        DEBUGW_EcritTrace(QString::fromUtf8(exception.what()));
        throw Failure(name);
    }
}

} // namespace

Interpreter::Interpreter(std::shared_ptr<const Mask> mask, const PrintLevels& callbacks,
                         LineWriter& writer, Surroundings surroundings)
    : mask_(std::move(mask)), callbacks_(callbacks), writer_(writer), surroundings_(surroundings)
{
}

Interpreter::Outcome Interpreter::run(const FieldBinder& binder)
{
    binder_ = &binder;
    suspended_ = false;
    while (!suspended_ && !failed_ && writer_.goesOn()) {
        if (++idleSteps_ > MostIdleRounds * mask_->lines.size()) {
            refuseMask();
        } else if (next_ < mask_->lines.size()) {
            step();
        } else if (levels_[0].ended) {
            break;
        } else if (std::exchange(askedCaller_, false)) {
            next_ = 0;
        } else {
            refuseMask();
        }
    }
    if (failed_ || !writer_.goesOn())
        return Outcome::Stopped;
    if (surroundings_.listener)
        surroundings_.listener->step(EndOfRunStep, suspended_);
    return suspended_ ? Outcome::Suspended : Outcome::Done;
}

void Interpreter::refuseMask()
{
    if (!std::exchange(failed_, true))
        MERREUR(print_error::UnreadableMask);
}

void Interpreter::step()
{
    // A replacement may free the mask while one of its lines is being processed.
    const std::shared_ptr<const Mask> mask = mask_;
    const MaskLine& line = mask->lines[next_];
    switch (line.type) {
    case MaskLine::Text:
        return printText(line);
    case MaskLine::End:
        return printLineEnd();
    case MaskLine::Object:
        ++next_;
        return printObject(line, line.objectText);
    case MaskLine::Descriptor:
        afterText_ = false;
        return control(line);
    }
}

void Interpreter::control(const MaskLine& line)
{
    const MaskDescriptor& descriptor = line.descriptor;
    const MaskStep step = descriptor.step();
    switch (descriptor.kind()) {
    case MaskKind::Level:
        updatePosition(descriptor);
        return step == Begin ? levelBegin(descriptor) : levelEnd();
    case MaskKind::Blocks:
        if (step != Begin)
            dropHiddenBlock();
        updatePosition(descriptor);
        return step == Begin  ? blocksBegin(descriptor)
               : step == Item ? blockItem(descriptor)
                              : blocksEnd();
    case MaskKind::Repeat:
        updatePosition(descriptor);
        return step == Begin ? readOn() : step == Item ? repeatItem(descriptor) : repeatEnd();
    case MaskKind::Enter:
        return enterLevel(descriptor);
    case MaskKind::Call:
        callHandler(descriptor);
        return readOn();
    case MaskKind::Page:
        return pageControl(descriptor);
    case MaskKind::Once:
        return onceControl(descriptor);
    case MaskKind::System:
        return printSystemLine(line);
    }
    printField(line);
}

void Interpreter::levelBegin(const MaskDescriptor& line)
{
    if (std::exchange(maskJustReplaced_, false)) {
        if (line[D::HasHeight]) {
            writer_.writeRaw(modelLine(mask_->modelNumber));
            writer_.writeRaw(LineEnd);
        }
        return readOn();
    }
    if (levelOf(line) != current_)
        return passOtherLevel(line);

    level().repeatKey = 0;
    level().currentBlock = line[D::Number];
    level().overflowed = false;
    const bool newPage = std::exchange(level().inProgress, false);
    if (std::exchange(level().started, true) != newPage)
        return refuseMask();
    if (newPage && current_ == 0)
        position_ = line.hasFlag(mask_flag::AbsolutePosition) ? line.int32(D::Position) : 0;

    int answer = readRecord(newPage ? DemandeFiche::NouvellePage : DemandeFiche::Premiere);
    const bool replaced = openReplacement();
    if (newPage && newPageCalls_++ > 0) {
        // Not even a fresh page had room for the record.
        MERREUR(print_error::PageTooShort);
        answer = ReponseFiche::Fin;
    }
    if (answer == ReponseFiche::Fin) {
        level().ended = true;
        lastHeight_ = 0;
        return seekFromStart(MaskKind::Level, End);
    }
    if (answer != ReponseFiche::Prete)
        bip_erreur();
    else if (surroundings_.xml)
        surroundings_.xml->record();

    if (replaced) {
        maskJustReplaced_ = true;
        lastHeight_ = 0;
        next_ = 0;
    } else {
        next_ += answer == ReponseFiche::Prete ? 2 : 1;
    }
}

void Interpreter::passOtherLevel(const MaskDescriptor& line)
{
    const std::optional<int> child = levels_[levelOf(line)].child;
    if (child && line[D::RepeatsHeading] == 1)
        return readOn();
    lastHeight_ = 0;
    if (child)
        return seek(next_ + 1, std::nullopt, {Begin}, *child);
    seek(next_ + 1, MaskKind::Level, {End}, levelOf(line));
    readOn();
}

void Interpreter::levelEnd()
{
    if (!level().ended) {
        if (!std::exchange(askedCaller_, false))
            next_ = mask_->lines.size();
        else
            seek(0, MaskKind::Level, {Begin}, 0);
        return;
    }
    if (current_ > 0) {
        next_ = level().entryLine;
        current_ = std::exchange(level(), {}).parent;
        level().child.reset();
    }
    readOn();
}

void Interpreter::blocksBegin(const MaskDescriptor& line)
{
    if (levelOf(line) != current_)
        return seek(next_ + 1, std::nullopt, {Begin},
                    levels_[levelOf(line)].child.value_or(current_));

    level().printing = false;
    const ChoixBlocs& choose = callbacks_[current_].choixBlocs;
    if (choose)
        level().blocks = guarded<EQNImpressionSet>("CallImpressSet", std::cref(choose));
    else
        level().blocks.set();
    if (level().blocks.none())
        seek(next_ + 1, MaskKind::Blocks, {End}, current_);
    else
        readOn();
}

void Interpreter::blockItem(const MaskDescriptor& line)
{
    if (!selected(line))
        return seek(next_ + 1, MaskKind::Blocks, {Item, End}, current_);
    if (interrupted_ && !fits(line, false, 0)) {
        interrupted_ = false;
        lastHeight_ = 0;
        return seek(next_ + 1, MaskKind::Blocks, {End}, current_);
    }
    const bool first = !std::exchange(level().printing, true);
    if (!fits(line, true, first && newPageCalls_ == 0 ? roomOfNextBlocks() : 0)) {
        lastHeight_ = 0;
        level().inProgress = level().overflowed = true;
        if (!mask_->graphic && line[D::Lines] >= writer_.linesPerPage()) {
            MERREUR(print_error::PageTooShort);
            level().ended = true;
        }
        return seekFromStart(MaskKind::Repeat, Begin);
    }
    level().repeatKey = line[D::RepeatKey];
    level().currentBlock = line[D::Number];
    if (line.hasFlag(mask_flag::Buffered))
        writer_.beginHiddenBlock();
    if (surroundings_.xml)
        surroundings_.xml->block(line[D::Number]);
    readOn();
}

void Interpreter::blocksEnd()
{
    if (level().inProgress)
        return readOn();
    if (!level().started || level().ended)
        return refuseMask();
    newPageCalls_ = 0;
    // Blocks that take no room would otherwise be repeated for ever.
    const int reached = position_ + writer_.line();
    const bool advanced = std::exchange(lastReached_, reached) != reached;
    const bool again = interrupted_ && advanced && (mask_->graphic || writer_.linesPerPage() > 0);
    const int answer = again ? ReponseFiche::TantQuIlYALaPlace : readRecord(DemandeFiche::Suivante);
    level().ended = answer == ReponseFiche::Fin;
    level().inProgress = answer == ReponseFiche::SurNouvellePage;
    interrupted_ = answer == ReponseFiche::TantQuIlYALaPlace;
    seekFromStart(level().ended || level().inProgress ? MaskKind::Repeat : MaskKind::Blocks, Begin);
}

void Interpreter::repeatItem(const MaskDescriptor& line)
{
    if (selected(line))
        readOn();
    else
        seek(next_ + 1, MaskKind::Repeat, {Item, End}, current_);
}

void Interpreter::repeatEnd()
{
    readOn();
    const Repetition& repeat = callbacks_[current_].repetition;
    if (!repeat || (!level().inProgress && !level().ended))
        return;
    if (!repeat(repeatCount_ + 1, mask_->blocksWithHeight)) {
        repeatCount_ = 0;
        return;
    }
    ++repeatCount_;
    idleSteps_ = level().entries = 0;
    level().ended = level().inProgress = level().overflowed = false;
    position_ = 0;
    seekFromStart(MaskKind::Blocks, Begin);
}

void Interpreter::enterLevel(const MaskDescriptor& line)
{
    const int child = line[D::Number] % MaskLevels;
    if (level().ended || child == 0)
        return readOn();
    if (levels_[child].started || ++level().entries > MostEntries)
        return refuseMask();
    level().child = child;
    levels_[child].parent = current_;
    levels_[child].entryLine = next_;
    current_ = child;
    seek(next_ + 1, std::nullopt, {Begin}, child);
}

void Interpreter::pageControl(const MaskDescriptor& line)
{
    if (levelOf(line) == current_ && line[D::Number] == 1 && (current_ == 0 || level().inProgress))
        endPage(current_ > 0);
    readOn();
}

void Interpreter::onceControl(const MaskDescriptor& line)
{
    if (line.step() == Item) {
        if (levelOf(line) == current_)
            ++next_;
        else
            seek(next_ + 1, MaskKind::Once, {Item, End}, current_);
        return;
    }
    if (line.step() == Begin) {
        silentBeforeOnce_ = PRINT2_EstMasque();
        if (surroundings_.spreadsheet && std::exchange(oncePending_, false)) {
            PRINT2_MasqueLigneEtat(false);
            return readOn();
        }
    }
    PRINT2_MasqueLigneEtat(silentBeforeOnce_);
    seekFromStart(MaskKind::Blocks, Begin);
}

// Answers without the request to suspend, which it notes.
int Interpreter::readRecord(DemandeFiche mode)
{
    askedCaller_ = true;
    if (mode != DemandeFiche::NouvellePage)
        idleSteps_ = level().entries = 0;
    const LectureFiche& read = callbacks_[current_].lectureFiche;
    const int answer =
        read ? guarded<EQNImpressionFiche>("CallImpressFiche", [&] { return read(mode); })
             : ReponseFiche::preteSi(mode != DemandeFiche::Suivante);
    if (surroundings_.listener)
        surroundings_.listener->step(int(mode), answer);
    suspended_ = answer & ReponseFiche::Suspend;
    return answer & ~ReponseFiche::Suspend;
}

bool Interpreter::openReplacement()
{
    if (replacement_.isEmpty())
        return false;
    std::shared_ptr<const Mask> mask = openMask(
        std::exchange(replacement_, {}), writer_.destination().type, writer_.characterMode());
    failed_ = !mask;
    openCell_ = nullptr;
    if (mask)
        mask_ = std::move(mask);
    return !failed_;
}

void Interpreter::endPage(bool formFeed)
{
    writer_.endPage(formFeed);
    position_ = lastHeight_ = 0;
}

bool Interpreter::selected(const MaskDescriptor& item) const
{
    if (item.step() != Item || levelOf(item) != current_)
        return false;
    if (item.kind() == MaskKind::Blocks)
        return item[D::Number] < MaskBlocks && level().blocks[item[D::Number]];
    if (item.kind() != MaskKind::Repeat || item[D::Number] != level().repeatKey)
        return false;
    switch (RepeatWhen(item[D::When])) {
    case RepeatWhen::PageBreaks:
        return level().inProgress;
    case RepeatWhen::LevelEnded:
        return level().ended;
    case RepeatWhen::BlockOverflows:
        return level().overflowed;
    default:
        return true;
    }
}

void Interpreter::updatePosition(const MaskDescriptor& line)
{
    if (!mask_->graphic)
        return;
    moveDown(lastHeight_);
    const bool heading = line.kind() == MaskKind::Level && line.step() == Begin;
    inBand_ = line[D::HasHeight] && (heading || selected(line));
    lastHeight_ = inBand_ ? line.int32(D::Height) : 0;
    if (inBand_ && line.hasFlag(mask_flag::AbsolutePosition))
        position_ = line.int32(D::Position);
    if (line.kind() == MaskKind::Blocks && line[D::AbsoluteHeight] && selected(line))
        moveDown(line.int32(D::Position));
}

// Heights come from a file, and silent runs never end their page.
void Interpreter::moveDown(int twips)
{
    constexpr qint64 Farthest = 1 << 28;
    position_ = int(std::clamp(qint64(position_) + twips, -Farthest, Farthest));
}

int Interpreter::roomBelow(const MaskDescriptor& block) const
{
    return block.word(D::KeptRoom) + mask_->repeatHeights[block[D::RepeatKey]];
}

int Interpreter::roomOfNextBlocks() const
{
    int height = 0, room = 0;
    for (std::size_t i = next_ + 1; i < mask_->lines.size(); ++i) {
        if (mask_->lines[i].type != MaskLine::Descriptor)
            continue;
        const MaskDescriptor& line = mask_->lines[i].descriptor;
        const bool block = line.kind() == MaskKind::Blocks;
        if (line.kind() == MaskKind::Enter || line.kind() == MaskKind::Level ||
            (block && (line.step() != Item || line.hasFlag(mask_flag::AbsolutePosition))))
            break;
        if (!block || !selected(line))
            continue;
        const bool drawn = mask_->graphic && line[D::HasHeight];
        height += drawn ? line.int32(D::Height) : line[D::Lines];
        room = std::max(room, height + (drawn ? roomBelow(line) : 0));
    }
    return room;
}

bool Interpreter::fits(const MaskDescriptor& block, bool reserve, int below)
{
    if (writer_.destination().type == DestinationType::XmlOnly)
        return true;
    const int pageLength = writer_.linesPerPage();
    if (mask_->graphic && block[D::HasHeight]) {
        writer_.setAbsoluteHeight(true);
        return qint64(position_) + block.int32(D::Height) + std::max(roomBelow(block), below) <
               sheetHeight(writer_.orientation());
    }
    writer_.setAbsoluteHeight(block[D::AbsoluteHeight]);
    if (pageLength == 0)
        return true;
    if (!block[D::AbsoluteHeight])
        return writer_.line() + block[D::Lines] + below < pageLength;

    const int height = block.word(D::Lines);
    const bool room = writer_.line() + height % pageLength < pageLength;
    if (room && reserve)
        writer_.takeLines(height % pageLength, height / pageLength);
    return room;
}

void Interpreter::dropHiddenBlock()
{
    if (writer_.dropHiddenBlock())
        lastHeight_ = 0;
}

void Interpreter::seek(std::size_t from, std::optional<MaskKind> kind,
                       std::initializer_list<MaskStep> steps, int level)
{
    const auto isControl = [](MaskKind each) {
        return each == MaskKind::Level || each == MaskKind::Blocks || each == MaskKind::Repeat;
    };
    for (next_ = from; next_ < mask_->lines.size(); ++next_) {
        const MaskLine& line = mask_->lines[next_];
        const MaskDescriptor& descriptor = line.descriptor;
        if (line.type == MaskLine::Descriptor &&
            (kind ? descriptor.kind() == *kind : isControl(descriptor.kind())) &&
            levelOf(descriptor) == level && std::ranges::count(steps, descriptor.step()) > 0)
            return;
    }
}

} // namespace ravo
