#include "core/database/company/company_list.h"

#include "core/database/company/catalogue.h"
#include "core/database/company/disk_space.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"

namespace ravo {

void Class_FichierSociete::LitEnregistrement()
{
    if (!fichier)
        return;
    numero = fichier->NoEnreg;
    code = fichier->Code;
    nom = fichier->Nom;
    dossier = fichier->Dossier;
    drapeau = fichier->Drapeau;
}

void Class_FichierSociete::EcritEnregistrement() const
{
    if (!fichier)
        return;
    *fichier = {{}, code, nom, dossier, drapeau};
    fichier.setRecordNumber(numero);
}

bool Class_FichierSociete::Relit()
{
    LitEnregistrement();
    return fichier.isOpen();
}

bool Class_FichierSociete::Premier(int index)
{
    const bool read = fichier && hasRecord(SPREMIERE(fichier, index));
    return Relit() && read;
}

bool Class_FichierSociete::Dernier(int index)
{
    const bool read = fichier && hasRecord(SDERNIERE(fichier, index));
    return Relit() && read;
}

bool Class_FichierSociete::Suivant(int index)
{
    const bool read = fichier && hasRecord(SAVANCER(fichier, index));
    return Relit() && read;
}

bool Class_FichierSociete::Cherche(int index)
{
    EcritEnregistrement();
    const bool exact = fichier && found(SCHERCHER(fichier, index));
    return Relit() && exact;
}

bool Class_FichierSociete::Modifie()
{
    EcritEnregistrement();
    return fichier && numero != 0 && written(SMODIFIER(fichier));
}

void Class_FichierSociete::Vide()
{
    SVIDER(fichier);
    LitEnregistrement();
}

bool Class_FichierSociete::Detruit()
{
    const bool deleted = fichier && fichier.recordNumber() != 0 && written(SDETRUIRE(fichier));
    return Relit() && deleted;
}

FileCounts Class_FichierSociete::Compte() const
{
    return fichier ? SFINFO(fichier) : FileCounts();
}

std::optional<ValueRef> Class_FichierSociete::Champ(int number) const
{
    if (fichier && number == 1)
        return ValueRef(fichier->Code);
    if (fichier && number == 2)
        return ValueRef(fichier->Nom);
    return std::nullopt;
}

Class_FichierSociete& FichierSociete()
{
    static Class_FichierSociete list;
    return list;
}

bool GSOC_DetruitFichiersSociete()
{
    Class_FichierSociete& company = FichierSociete();
    bool deleted = true;
    for (int index = 1; index <= GSOC_NombreFichiers(); ++index) {
        const CatalogueEntry& entry = GSOC_Catalogue().files[index - 1];
        const QString name = entry.options & CatalogueEntry::InCurrentFolder
                                 ? RepertoireCourant() + entry.name + '.' + entry.extension
                                 : company.dossier + entry.name + company.code;
        if (!entry.name.isEmpty() && !GSOC_BaseDuFichierOuverte(nullptr, index) &&
            GSOC_TailleFichier(name) >= 0)
            deleted = DeleteF(name) && deleted;
    }
    return deleted && company.Detruit();
}

} // namespace ravo
