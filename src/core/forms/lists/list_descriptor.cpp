#include "core/forms/lists/list_descriptor.h"

#include "core/forms/handler_tables.h"

#include <algorithm>

namespace ravo {

DescripteurListe& SAISVARS_DeclareListe(DescripteurListe liste)
{
    const auto declared = std::make_shared<DescripteurListe>(std::move(liste));
    HandlerTable::current().addList(declared->numero, declared);
    return *declared;
}

DescripteurListe* SAISVARS_Liste(int numero)
{
    return HandlerTable::current().list(numero).get();
}

int SAISVARS_NbLignesListe(int numero)
{
    const DescripteurListe* liste = SAISVARS_Liste(numero);
    return liste ? liste->nbLignes : 0;
}

void SAISVARS_FixeNbLignesListe(int numero, int nbLignes)
{
    if (DescripteurListe* liste = SAISVARS_Liste(numero))
        liste->nbLignes = std::max(nbLignes, 0);
}

void SAISVARS_IncrementeNbLignes(int numero)
{
    SAISVARS_FixeNbLignesListe(numero, SAISVARS_NbLignesListe(numero) + 1);
}

void SAISVARS_DecrementeNbLignes(int numero)
{
    SAISVARS_FixeNbLignesListe(numero, SAISVARS_NbLignesListe(numero) - 1);
}

int SAISVARS_LigneCouranteListe(int numero)
{
    const DescripteurListe* liste = SAISVARS_Liste(numero);
    return liste ? liste->ligneCourante : 0;
}

void SAISVARS_FixeLigneCouranteListe(int numero, int ligne)
{
    if (DescripteurListe* liste = SAISVARS_Liste(numero))
        liste->ligneCourante = ligne;
}

RecordFile SAISVARS_SourceListe(int numero)
{
    const DescripteurListe* liste = SAISVARS_Liste(numero);
    return liste ? liste->fichier : RecordFile();
}

void SAISVARS_FixeSourceListe(int numero, RecordFile fichier)
{
    if (DescripteurListe* liste = SAISVARS_Liste(numero))
        liste->fichier = std::move(fichier);
}

int SAISVARS_ColonneListe(int numero)
{
    const DescripteurListe* liste = SAISVARS_Liste(numero);
    return liste ? liste->colonne : 0;
}

} // namespace ravo
