// The text of a letter, as wide as on paper.
#pragma once

#include "toolkit/fields/word-processor/letter_document.h"

#include <QTextEdit>

namespace ravo {

class TexteDeLettre : public QTextEdit {
public:
    TexteDeLettre();

    // Takes the place of the letter shown.
    void display(std::unique_ptr<QTextDocument> lettre);

    // A mark that is pasted or dropped: its place in this letter; none removes it.
    std::function<std::optional<MarqueChamp>(const MarqueChamp&)> adopteMarque;

    // A double click on a mark, or on a picture. The caret is then beside it.
    std::function<void()> marqueOuverte, imageOuverte;

    // The mark or the picture beside the caret, selected; a null cursor when there is none.
    QTextCursor markAtCursor() const;
    QTextCursor imageAuCurseur() const;
    void insertMarque(const MarqueChamp& marque);
    // At the caret, in place of the selection.
    void insertLettre(QTextDocument& lettre);

    double largeurDuTexte() const { return lineWrapColumnOrWidth(); }

protected:
    QMimeData* createMimeDataFromSelection() const override;
    bool canInsertFromMimeData(const QMimeData* source) const override;
    void insertFromMimeData(const QMimeData* source) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QTextCursor objectAtCaret(const std::function<bool(const QTextCharFormat&)>& wanted) const;
};

} // namespace ravo
