// The dialogs about the page and the bands. None changes anything when it is cancelled.
#pragma once

#include "core/printing/form/form.h"

namespace ravo {

void MiseEnPageFormulaire(Form& form);
bool editBand(FormBand& band);

struct SpaceRequest {
    bool after; // the selection
    int amount;
};
std::optional<SpaceRequest> askSpace(const FormBand& band, Qt::Orientation axis, bool removing);

struct RepetitionRequest {
    Qt::Orientation axis;
    int spacing;
    int count;
};
std::optional<RepetitionRequest> askRepetition();

} // namespace ravo
