#include "core/payroll/staff/skill_lines.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/forms/input_masks.h"
#include "core/payroll/staff/sub_files.h"

namespace ravo {

namespace {

void putCle(const File<F_DESCOMP>& lignes, const ProprietaireCompetences& p,
            const QString& code = {})
{
    PrepareCleDescriptionCompetence(*lignes, p.fiche, p.entite, p.code, code);
}

template <typename Change>
bool changeLignes(const ProprietaireCompetences& p, Change change)
{
    const auto lignes = openFile<F_DESCOMP>();
    putCle(lignes, p);
    const F_DESCOMP cle = *lignes;
    Transaction transaction;
    return changeGroup(
               lignes, 1,
               [&](const F_DESCOMP& l) {
                   return l.CCC_TypeFiche == cle.CCC_TypeFiche &&
                          l.CCC_TypeEntite == cle.CCC_TypeEntite &&
                          l.CCC_CodeEntite == cle.CCC_CodeEntite;
               },
               [&](F_DESCOMP& l) { return change(lignes, l); }) &&
           transaction.commit();
}

std::vector<F_DESCOMP> lignesSans(const ProprietaireCompetences& p, Byte marques)
{
    std::vector<F_DESCOMP> gardees;
    const auto lignes = openFile<F_DESCOMP>();
    putCle(lignes, p);
    for (const F_DESCOMP& l : recordsOf(lignes, 1, &F_DESCOMP::CCC_TypeFiche,
                                        &F_DESCOMP::CCC_TypeEntite, &F_DESCOMP::CCC_CodeEntite)) {
        if (!(l.ZR_CCC_InfosGenerales & marques))
            gardees.push_back(l);
    }
    return gardees;
}

// Puts the stored line in the buffer; false when it is gone.
bool readLigne(const File<F_DESCOMP>& lignes, const F_DESCOMP& ligne)
{
    *lignes = ligne;
    return found(SCHERCHER(lignes, 1));
}

} // namespace

std::vector<F_DESCOMP> competencesDe(const ProprietaireCompetences& proprietaire)
{
    return lignesSans(proprietaire, MarqueAnnexe::Supprimee);
}

std::vector<F_DESCOMP> competencesEnregistrees(const ProprietaireCompetences& proprietaire)
{
    return lignesSans(proprietaire, MarqueAnnexe::Ajoutee);
}

bool addCompetences(const ProprietaireCompetences& proprietaire, const std::vector<F_TABGCC>& codes,
                    const F_DESCOMP& modele)
{
    const auto lignes = openFile<F_DESCOMP>();
    Transaction transaction;
    for (const F_TABGCC& code : codes) {
        putCle(lignes, proprietaire, code.TCC_Code);
        const F_DESCOMP cle = *lignes;
        if (found(SCHERCHER(lignes, 1))) {
            if (!(lignes->ZR_CCC_InfosGenerales & MarqueAnnexe::Supprimee))
                continue;
            lignes->ZR_CCC_InfosGenerales &= Byte(~MarqueAnnexe::Supprimee);
            if (!written(SMODIFIER(lignes)))
                return false;
            continue;
        }
        *lignes = cle;
        lignes->CCC_Niveau = modele.CCC_Niveau;
        lignes->CCC_Ponderation = modele.CCC_Ponderation;
        lignes->CCC_Date = modele.CCC_Date;
        lignes->CCC_Commentaire = code.TCC_Commentaire;
        lignes->ZR_CCC_InfosGenerales = MarqueAnnexe::Ajoutee;
        if (!written(SCREER(lignes)))
            return false;
    }
    return transaction.commit();
}

bool editCompetence(const F_DESCOMP& ligne)
{
    const auto lignes = openFile<F_DESCOMP>();
    Transaction transaction;
    if (!readLigne(lignes, ligne))
        return transaction.commit();
    const RecordNumber position = lignes.recordNumber();
    *lignes = ligne;
    lignes->NoEnreg = position;
    return written(SMODIFIER(lignes)) && transaction.commit();
}

bool removeCompetence(const F_DESCOMP& ligne)
{
    const auto lignes = openFile<F_DESCOMP>();
    Transaction transaction;
    if (!readLigne(lignes, ligne))
        return transaction.commit();
    const bool neuve = lignes->ZR_CCC_InfosGenerales & MarqueAnnexe::Ajoutee;
    lignes->ZR_CCC_InfosGenerales |= MarqueAnnexe::Supprimee;
    return written(neuve ? SDETRUIRE(lignes) : SMODIFIER(lignes)) && transaction.commit();
}

bool proveCompetence(const QString& matricule, const QString& code, int genre, DayNumber obtention,
                     Byte marque)
{
    const auto lignes = openFile<F_DESCOMP>();
    putCle(lignes, {.code = matricule}, code);
    const F_DESCOMP cle = *lignes;
    const bool exists = found(SCHERCHER(lignes, 1));
    if (!exists) {
        *lignes = cle;
        lignes->CCC_Ponderation = genre == GenreDeCompetence::Diplome;
        lignes->ZR_CCC_InfosGenerales = marque;
    }
    if (obtention != 0)
        lignes->CCC_Date = obtention;
    return written(exists ? SMODIFIER(lignes) : SCREER(lignes));
}

bool validateCompetences(const ProprietaireCompetences& proprietaire, bool confirme)
{
    const Byte perdues = confirme ? MarqueAnnexe::Supprimee : MarqueAnnexe::Ajoutee;
    return changeLignes(proprietaire, [=](const File<F_DESCOMP>& lignes, F_DESCOMP& ligne) {
        if (ligne.ZR_CCC_InfosGenerales & perdues)
            return written(SDETRUIRE(lignes));
        if (!(ligne.ZR_CCC_InfosGenerales & (MarqueAnnexe::Ajoutee | MarqueAnnexe::Supprimee)))
            return true;
        ligne.ZR_CCC_InfosGenerales &= Byte(~(MarqueAnnexe::Ajoutee | MarqueAnnexe::Supprimee));
        return written(SMODIFIER(lignes));
    });
}

bool deleteCompetences(const ProprietaireCompetences& proprietaire)
{
    return changeLignes(proprietaire, [](const File<F_DESCOMP>& lignes, F_DESCOMP&) {
        return written(SDETRUIRE(lignes));
    });
}

bool copyCompetences(const ProprietaireCompetences& source, const ProprietaireCompetences& cible)
{
    const std::vector<F_DESCOMP> copiees = competencesEnregistrees(source);
    const auto lignes = openFile<F_DESCOMP>();
    Transaction transaction;
    for (F_DESCOMP copie : copiees) {
        copie.NoEnreg = 0;
        copie.CCC_TypeFiche = Byte(cible.fiche);
        copie.CCC_TypeEntite = Byte(cible.entite);
        copie.CCC_CodeEntite = cible.code;
        copie.ZR_CCC_InfosGenerales = MarqueAnnexe::Ajoutee;
        if (readLigne(lignes, copie))
            continue;
        *lignes = copie;
        if (!written(SCREER(lignes)))
            return false;
    }
    return transaction.commit();
}

void definitMasqueCompetences(int table)
{
    const Class_Parfor_GCC_PG& parametres = SocieteCourante->DonneParforGCC();
    DefinitMasqueCode(table == TableCompetences::Profils ? parametres.DonneMasqueProfil()
                                                         : parametres.DonneMasqueCompetence());
}

QString codeDeCompetenceComplet(int table, const QString& code)
{
    definitMasqueCompetences(table);
    return MASQUE_Applique(masqueDesCodes, false, code, F_TABGCC().TCC_Code.capacity);
}

} // namespace ravo
