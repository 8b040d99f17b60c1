#include "features/reports/hr/skills/career_report.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"

namespace ravo {

bool TObjetEditionCarrieres::recueille()
{
    personnes.clear();
    rangs_.clear();
    const auto personnel = openFile<F_RENSSAL>();
    return parcourt([&](const LigneSelection& ligne) {
        const F_SAL& salarie = ligne.salarie;
        PrepareCleFichePersonnel(*personnel, salarie.SA_No_Salarie);
        if (!found(SCHERCHER(personnel, 1)))
            return;
        rangs_[salarie.SA_Matricule.text().trimmed()] = personnes.size();
        personnes.push_back({salarie.SA_Matricule.text().trimmed(), nomComplet(salarie),
                             personnel->PCC_Poste, personnel->FP_EmploiType,
                             personnel->FP_Societe_.DateDEmbauche,
                             personnel->FP_Conges_.AnciennetePoste});
    });
}

const TObjetEditionCarrieres::Personne*
TObjetEditionCarrieres::selectionnee(const QString& matricule) const
{
    const auto rang = rangs_.constFind(matricule.trimmed());
    return rang == rangs_.constEnd() ? nullptr : &personnes[*rang];
}

std::vector<TObjetEditionCarrieres::Acquise> TObjetEditionCarrieres::competencesAcquises()
{
    using P = ProprietaireCompetences;
    std::vector<Acquise> acquises;
    const auto lignes = openFile<F_DESCOMP>();
    PrepareCleDescriptionCompetence(*lignes, P::Acquises, P::Salarie, {}, {});
    for (const F_DESCOMP& ligne :
         recordsOf(lignes, 1, &F_DESCOMP::CCC_TypeFiche, &F_DESCOMP::CCC_TypeEntite)) {
        if (!(ligne.ZR_CCC_InfosGenerales & MarqueAnnexe::Ajoutee))
            acquises.push_back({ligne.CCC_CodeEntite.text().trimmed(), ligne.CCC_Code,
                                ligne.CCC_Niveau, ligne.CCC_Ponderation, ligne.CCC_Date,
                                ligne.CCC_ConnaissanceDeclaree != 0});
    }
    return acquises;
}

std::vector<F_TABGCC> TObjetEditionCarrieres::competences()
{
    std::vector<F_TABGCC> toutes;
    const auto codes = openFile<F_TABGCC>();
    PrepareCleTableCompetences(*codes, TableCompetences::Competences, {});
    for (const F_TABGCC& code : recordsOf(codes, 1, &F_TABGCC::TCC_Type)) {
        if (!(code.ZR_TCC_InfosGenerales & 1))
            toutes.push_back(code);
    }
    return toutes;
}

bool TObjetEditionCarrieres::isShowable(const F_SAL& salarie) const
{
    const int fonction = traitement.tri.fonction;
    return fonction == 0 || UFILED_FonctionAutorisee(fonction, salarie.SA_Confidentialite);
}

QString TObjetEditionCarrieres::nomVisible(const QString& matricule)
{
    const QString cle = matricule.trimmed();
    if (cle.isEmpty())
        return {};
    if (!noms_.contains(cle)) {
        const auto salaries = openFile<F_SAL>();
        const bool visible = found(ChercheSalarie(salaries, matricule)) && isShowable(salaries);
        noms_[cle] = visible ? nomComplet(*salaries) : QString();
    }
    return noms_[cle];
}

QString TObjetEditionCarrieres::duree(double mois)
{
    return anneesEtMois(int(mois));
}

QString TObjetEditionCarrieres::titreDe(GenrePoste genre, const QString& code)
{
    const auto [titre, nouveau] = titres_.try_emplace({genre, code});
    if (nouveau) {
        const auto poste = readPoste(genre, code);
        titre->second = poste ? poste->PCC_Intitule.text() : QString();
    }
    return titre->second;
}

QString TObjetEditionCarrieres::emploiDe(const Personne& personne)
{
    return personne.emploiType.trimmed().isEmpty()
               ? titreDe(GenrePoste::Poste, personne.poste)
               : titreDe(GenrePoste::EmploiType, personne.emploiType);
}

} // namespace ravo
