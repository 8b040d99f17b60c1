// The steps on the lines of payslips and of payslip models.
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/maintenance/checks/steps.h"

namespace ravo {

// `vide` is followed by the code of a table that cannot be read.
template <DictionaryRecord Brut, DictionaryRecord Cotisation, typename Lignes>
void Coherence::lignes(Lignes& lignes, int cle, const QString& premier, int vide)
{
    if (!lignes.LireFichier(cle)) {
        echecSignale_ = true;
        return erreur(vide + 1, premier);
    }
    const auto verifie = [&](const void* ligne) {
        if (!codes_.rubriques.contient(lineCode(ligne)))
            erreur(Incoherence::RubriqueInconnue, premier, QString::number(lineCode(ligne)));
    };
    std::ranges::for_each(lignes.template lignes<Brut>(), verifie);
    std::ranges::for_each(lignes.template lignes<Cotisation>(), verifie);
    if (lignes.count() == 0)
        erreur(vide, premier);
}

void Coherence::lignesDeBulletins()
{
    constexpr int genre = 52;
    Class_BulletinSalarie bulletin;
    const File<F_SAL> salaries = openFile<F_SAL>();
    parcourt(salaries, genre, [&] {
        lignes<F_BNSSAL, F_COTSAL>(bulletin, salaries->SA_No_Salarie, salaries->SA_Matricule,
                                   Incoherence::BulletinVide);
    });
}

void Coherence::lignesDeModeles()
{
    Class_BulletinModele modele;
    parcourt<F_BMOD>([&](const File<F_BMOD>& fiche) {
        lignes<F_BNSMOD, F_COTMOD>(modele, fiche->BM_CompteurNumero,
                                   QString::number(fiche->BM_Code), Incoherence::ModeleVide);
    });
}

} // namespace ravo
