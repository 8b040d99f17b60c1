// Runs a mask: pulls records level by level from the caller and feeds the line writer.
//
// A level is laid out as: its begin line and heading; the blocks section, run for each record; the
// repeat section, run when a page or the level ends; its end line. A new page is started by going
// back to the top of the mask, which leads through the headings to the current level.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/printing/mask/form_object.h"
#include "core/printing/mask/mask.h"

namespace ravo {

class LineWriter;
class PrintListener;
class XmlOutput;

using PrintLevels = std::array<NiveauEdition, MaskLevels>;

class Interpreter {
public:
    enum class Outcome { Done, Suspended, Stopped };

    struct Surroundings {
        PrintListener* listener = nullptr;
        XmlOutput* xml = nullptr;
        DayNumber date = 0;
        bool spreadsheet = false; // its "once" section is printed
    };

    Interpreter(std::shared_ptr<const Mask> mask, const PrintLevels& callbacks, LineWriter& writer,
                Surroundings surroundings);

    // Starts, or goes on from where it was suspended.
    Outcome run(const FieldBinder& binder);
    void replaceMaskAtNextPage(const QString& name) { replacement_ = name; }
    // For the field whose handler is running.
    struct FieldColours {
        FormColour background;
        FormColour text;
        std::optional<FormColour> outline;
    };
    void colourField(const FieldColours& colours) { fieldColours_ = colours; }

private:
    struct LevelState {
        Blocs blocks;
        int repeatKey = 0;
        int currentBlock = 0;
        bool inProgress = false; // its record waits for a new page
        bool overflowed = false; // because a block did not fit
        bool printing = false;   // a block of its record has been reached
        bool started = false;
        bool ended = false;
        int entries = 0; // into other levels, for its current record
        int parent = 0;
        std::size_t entryLine = 0; // the parent's line that entered it
        std::optional<int> child;
    };

    // --- interpreter.cpp: the controls
    void step();
    void control(const MaskLine& line);
    void levelBegin(const MaskDescriptor& line);
    void passOtherLevel(const MaskDescriptor& line);
    void levelEnd();
    void blocksBegin(const MaskDescriptor& line);
    void blockItem(const MaskDescriptor& line);
    void blocksEnd();
    void repeatItem(const MaskDescriptor& line);
    void repeatEnd();
    void enterLevel(const MaskDescriptor& line);
    void pageControl(const MaskDescriptor& line);
    void onceControl(const MaskDescriptor& line);
    int readRecord(DemandeFiche mode);
    bool openReplacement();
    void endPage(bool formFeed);
    void refuseMask();

    bool selected(const MaskDescriptor& item) const;
    void updatePosition(const MaskDescriptor& line);
    void moveDown(int twips);
    // With `below` it, in twips or in lines.
    bool fits(const MaskDescriptor& block, bool reserve, int below);
    // Those of the same record, up to one that holds a level. If one of them met the end of the
    // page, the blocks before it would be printed again on the next.
    int roomOfNextBlocks() const;
    int roomBelow(const MaskDescriptor& block) const;
    void dropHiddenBlock();

    LevelState& level() { return levels_[current_]; }
    const LevelState& level() const { return levels_[current_]; }
    void readOn() { next_ += 2; }
    // Any kind when none is given. `steps` are all the steps that will do.
    void seek(std::size_t from, std::optional<MaskKind> kind, std::initializer_list<MaskStep> steps,
              int level);
    void seekFromStart(MaskKind kind, MaskStep step) { seek(0, kind, {step}, current_); }

    // --- interpreter_output.cpp: what is printed
    void printText(const MaskLine& line);
    void printLineEnd();
    void printField(const MaskLine& line);
    void printSystemLine(const MaskLine& line);
    void printSystemField(const MaskLine& line, char letter);
    void printSheetPrefix();
    void endCell();
    void printObject(const MaskLine& line, QByteArrayView text);
    void printValue(const MaskLine& line, const struct PrintedValue& value, bool marked);
    void callHandler(const MaskDescriptor& line);
    DescripteurChamp bind(const MaskDescriptor& line) const;
    QByteArray positioned(QByteArray command) const;

    std::shared_ptr<const Mask> mask_;
    PrintLevels callbacks_;
    LineWriter& writer_;
    Surroundings surroundings_;
    const FieldBinder* binder_ = nullptr;

    std::array<LevelState, MaskLevels> levels_;
    int current_ = 0;
    std::size_t next_ = 0; // the line to process
    bool suspended_ = false;
    bool failed_ = false;
    std::optional<FieldColours> fieldColours_;
    bool askedCaller_ = false;  // since the top of the mask; otherwise it would loop for ever
    std::size_t idleSteps_ = 0; // since the caller last moved on
    bool interrupted_ = false;
    int lastReached_ = 0; // how far down the page the former record ended
    int newPageCalls_ = 0;
    int repeatCount_ = 0;
    QString replacement_;
    bool maskJustReplaced_ = false;
    bool oncePending_ = true;
    bool silentBeforeOnce_ = false;

    int position_ = 0;   // twips from the top of the page
    int lastHeight_ = 0; // of the band being printed
    bool inBand_ = false;
    bool justBroken_ = false; // a page-break object ended the page, and nothing was drawn since
    bool afterFontLine_ = false;
    bool afterText_ = false;
    bool dropNextText_ = false;
    const MaskLine* openCell_ = nullptr;
};

} // namespace ravo
