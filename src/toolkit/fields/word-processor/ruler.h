// The ruler over a letter: the margins and the tabulations of the current paragraph.
//
// A click adds a tabulation; a click on one changes its kind; dragged off the ruler, it goes.
#pragma once

#include <QTextFormat>
#include <QWidget>

#include <functional>

namespace ravo {

class RegleDeLettre : public QWidget {
public:
    // `largeur` is that of the text, in its own unit.
    explicit RegleDeLettre(double largeur);

    std::function<void(const QTextBlockFormat& changes)> formatChange;
    std::function<void()> doubleClic;

    // `origine` is where the text begins, from the ruler's left.
    void display(const QTextBlockFormat& paragraphe, int origine);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    // From 0: the rank of a tabulation, which is counted from the paragraph's own margin.
    enum Grip { None = -4, FirstLine, Left, Right };

    double positionOf(int grip) const;
    int gripAt(double x, double y) const;
    void move(double x);
    void apply();

    double width_;
    int origin_ = 0;
    QTextBlockFormat format_;
    int held_ = None;
    bool moved_ = false;
};

} // namespace ravo
