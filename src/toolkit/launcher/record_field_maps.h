// The maps through which the masks of report and batch objects reach the fields of a record by
// number.
#pragma once

#include "core/database/record_file.h"
#include "core/forms/field_descriptor.h"

namespace ravo {

// The value has the type that the descriptor says. A field number that a map does not know goes to
// `autres`.
ValueRef OBJETTRT_ChampsA(const DescripteurChamp& champ, const FieldBinder& autres,
                          RecordBytes fiche);
ValueRef OBJETTRT_ChampsB(const DescripteurChamp& champ, const FieldBinder& autres,
                          RecordBytes fiche);
ValueRef OBJETTRT_ChampsC(const DescripteurChamp& champ, const FieldBinder& autres,
                          RecordBytes fiche);
ValueRef OBJETTRT_ChampsD(int numero, const DescripteurChamp& champ, RecordBytes fiche);

// Whether the current print destination is a data file.
bool OBJETTRT_SortieFichier();

// The reports that could not be built for the current destination.
int OBJETTRT_Compteur();
void OBJETTRT_IncrementeCompteur();
void OBJETTRT_RAZCompteur();

} // namespace ravo
