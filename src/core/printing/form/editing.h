// What the designer does to the objects of a band, as rules with no widget.
#pragma once

#include "core/printing/form/form.h"

#include <functional>

namespace ravo {

// Ranks in a band's list of objects, in ascending order.
using ObjectRanks = std::vector<int>;

// Moves and sizes an object as far as its kind allows: a page break spans the sheet, a line is as
// large as it is thick, and a column passes its height to its cells and its width to the last.
void place(TObjetItem& item, QRect wanted, const FormPage& page);

// Puts the cells of a column side by side, and makes the column as wide as they are.
void RecalculePositions(TObjetItem& column);
void setCellWidth(TObjetItem& column, int cell, int width);

QRect boundsOf(const FormBand& band, const ObjectRanks& ranks);

// A step of 0 means no grid.
int snapped(int length, int step);

// Gives the selection these bounds, inside the band's top and left edges. Several objects only
// move; one alone takes the size too.
void setBounds(FormBand& band, const ObjectRanks& ranks, QRect bounds, const FormPage& page);

enum class Alignment { Left = 160, Right, Top, Bottom, Widest, Narrowest, Tallest, Shortest };
void Aligne(FormBand& band, const ObjectRanks& ranks, Alignment alignment, const FormPage& page);

// Each object: between the margins, or in the height of the band.
void Centre(FormBand& band, const ObjectRanks& ranks, Qt::Orientation axis, const FormPage& page);

// Moves the objects that start at `from` or beyond; a negative amount removes space.
void InsereEspace(FormBand& band, Qt::Orientation axis, int from, int amount, const FormPage& page);

// Copy n of an object stands n times its size and the spacing away. Page breaks are not repeated,
// and nothing is made beyond LongestFormLength.
std::vector<TObjetItem> repetitions(const std::vector<TObjetItem>& items, Qt::Orientation axis,
                                    int spacing, int count);

enum class Attributes { Colours, Frame, Justification, Font };
// A column passes them on to its cells.
void AppliqueAttributs(TObjetItem& item, Attributes group, const FormObject& model);

// Gathers these rows into one block: it starts at `target` when that lies before the last of them,
// and ends there otherwise. Answers their new ranks.
ObjectRanks moveRows(std::vector<TObjetItem>& rows, const ObjectRanks& ranks, int target);

} // namespace ravo
