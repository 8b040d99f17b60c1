// The output side of one job: lays texts out in lines and pages, and gives them the separators and
// the characters of their destination. Texts are in code page 1252.
#pragma once

#include "core/printing/output/output_files.h"

namespace ravo {

class LineWriter {
public:
    // What a piece of text is decides how a sheet quotes it and how far a spool trusts it.
    enum class Piece { MaskText, Cell, Text, Amount, Date };

    LineWriter(Destination destination, OutputFile output, bool characterMode,
               Orientation orientation, int modelNumber);
    // Takes back what a job that was not closed has written.
    ~LineWriter();

    // Before anything is written. Only drawn pages have a grid.
    void useGrid(const GridMetrics& grid);
    // For the screen: a line that is too long ends with a mark, and a page has that many lines.
    void useScreenPage(int lines);

    void write(QByteArrayView text, Piece piece);
    // Whether the destination parts the cells by itself, as spreadsheets do.
    bool isSheet() const;
    void separateCells();
    // Without separators.
    void writeSegment(QByteArrayView text);
    // Without separators or conversion: graphic commands, printer sequences, field marks.
    void writeRaw(QByteArrayView bytes);
    void writeSequence(int number);
    void endLine();
    void endPage(bool formFeed = true);
    // False, after a message, when the output is not complete.
    bool close();

    // Collects the pieces, bare, until endCapture(). `graphic` is for the text of a graphic object.
    void beginCapture(bool graphic);
    QByteArray endCapture();

    // What is written in between is lost, and takes no line.
    void beginHiddenBlock();
    bool dropHiddenBlock();

    // In this mode line ends are not counted: a block takes its lines at once.
    void setAbsoluteHeight(bool on) { absoluteHeight_ = on; }
    void takeLines(int lines, int pages);

    bool goesOn() const { return goesOn_; }
    const Destination& destination() const { return destination_; }
    bool isSpool() const { return destination_.type == DestinationType::GraphicPrinter; }
    bool characterMode() const { return characterMode_; }
    Orientation orientation() const { return orientation_; }
    int modelNumber() const { return modelNumber_; }
    int linesPerPage() const { return linesPerPage_; }
    int line() const { return line_; }
    int page() const { return finishedPages_ + 1; }
    int finishedPages() const { return finishedPages_; }
    SpoolFile takeSpool() { return std::move(output_.spool); }

private:
    void writeSheetCell(QByteArray text, Piece piece);
    void put(QByteArrayView bytes);
    QByteArray fitted(QByteArrayView text);
    bool discarding() const;
    void fail();

    Destination destination_;
    OutputFile output_;
    bool characterMode_;
    Orientation orientation_;
    int modelNumber_;
    int linesPerPage_;
    QByteArray lineEnd_;

    std::optional<QByteArray> capture_;
    bool graphicCapture_ = false;
    std::optional<int> hiddenFromLine_;
    bool absoluteHeight_ = false;
    bool atLineStart_ = true;
    bool goesOn_ = true;
    bool closed_ = false;
    std::optional<qsizetype> screenColumn_;
    int line_ = 0;
    int extraPages_ = 0;
    int finishedPages_ = 0;
};

} // namespace ravo
