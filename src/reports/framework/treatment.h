// The root of report and batch objects, and the maps through which their masks reach the fields
// of a record by number.
#pragma once

#include "database/record_file.h"
#include "forms/field_descriptor.h"

namespace ravo {

class ContexteEcran;

class TObjetTraitement {
public:
    explicit TObjetTraitement(ContexteEcran& contexte) : contexte_(contexte) {}
    virtual ~TObjetTraitement() = default;

    ContexteEcran& contexte() const { return contexte_; }

    // A command of the treatment's screen; true when it was handled.
    virtual bool EvenementCommande(int /*commande*/, int /*option*/) { return false; }
    virtual bool ValideEvenement(int /*evenement*/, int /*valeur*/) { return true; }
    // Whether the current company, or group of the selection, is to be processed.
    virtual bool Accepte() { return true; }
    virtual void Termine() {}

private:
    ContexteEcran& contexte_;
};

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
