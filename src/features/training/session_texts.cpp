#include "features/training/session_texts.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/participants.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"

namespace ravo {

namespace {

QString libelle(int table, int choix)
{
    return LibelleCodeTable(table, choix + 1).trimmed();
}

QString joints(const QStringList& textes, const QString& lien)
{
    QStringList remplis;
    for (const QString& texte : textes) {
        if (!texte.trimmed().isEmpty())
            remplis << texte.simplified();
    }
    return remplis.join(lien);
}

} // namespace

QString lieuDeFormation(const QString& nom, const TAdresse& adresse, const QString& batiment,
                        const QString& salle, const QString& precisions)
{
    const QString ville = joints({adresse.CodePostal, adresse.Commune, adresse.Pays}, " ");
    const QString rue = joints({adresse.Rue1, adresse.Rue2}, " ");
    return joints({nom, joints({rue, ville}, " "), batiment, salle, precisions, adresse.Telephone1},
                  ", ");
}

QString avisDeFormation(int impression, const QString& commentaire, const QString& suite)
{
    constexpr int tableImpressions = 7215;
    return joints({impression == 0 ? QString() : libelle(tableImpressions, impression),
                   joints({commentaire, suite}, " ")},
                  " : ");
}

QString periodeDeCalcul(const F_FORMATION& session)
{
    F_PARFOR_PER periode;
    const int numero = session.FO_[0].PeriodeDeCalcul;
    return numero != 0 && Get_PARFOR(numero, periode)
               ? joints({periode.FT_.FORM_.IntitulePeriode, libellePeriode(numero)}, " : ")
               : QString();
}

QString documentsPresents(const F_FORMATION& session)
{
    const auto& elements = SocieteCourante->DonneParforPG().fiche().PF_.FORM_.Dossiers;
    QStringList presents;
    for (std::size_t i = 0; i < elements.size(); ++i) {
        if (session.FO_ElementPresent[i])
            presents << elements[i].IntituleDossier.text();
    }
    return joints(presents, ", ");
}

QString inscritsParCategorie(const F_FORMATION& session)
{
    constexpr int tableCategories = 7207;
    std::map<int, int> nombres;
    for (const F_PARTICIPANT& inscrit : participantsDe(session.FO_Code))
        ++nombres[std::max<int>(inscrit.PA_CategorieDeclaration, 1)];
    QStringList categories;
    for (const auto& [categorie, nombre] : nombres)
        categories << libelle(tableCategories, categorie) + " : " + QString::number(nombre);
    return categories.join(", ");
}

QString horairesDeFormation(int debut, int fin)
{
    const auto heure = [](int minutes) {
        return QTime(0, 0).addSecs(60 * minutes).toString("HH:mm");
    };
    return debut == 0 && fin == 0 ? QString()
                                  : programText(u"FOR011").arg(heure(debut), heure(fin));
}

QString financementDeFormation(const QString& type, const QString& organisme)
{
    return joints({intituleGRH(TypeTableGRH::TypeFinancement, type),
                   intituleGRH(TypeTableGRH::OrganismeFinancement, organisme)},
                  ", ");
}

QString askFor(const F_PARTICIPANT& inscrit)
{
    constexpr int tableInitiatives = 7007;
    if (inscrit.PA_DateDemande == 0 && inscrit.PA_Priorite == 0)
        return {};
    return joints({libelle(tableInitiatives, inscrit.PA_AInitiativeDe),
                   inscrit.PA_DateDemande == 0 ? QString() : FormateDate(inscrit.PA_DateDemande),
                   inscrit.PA_Priorite == 0 ? QString()
                                            : programText(u"FOR009").arg(int(inscrit.PA_Priorite))},
                  ", ");
}

QString serviceDe(const F_PARTICIPANT& inscrit)
{
    constexpr int uniteDepartement = 0;
    const auto salaries = openFile<F_SAL>();
    return found(ChercheSalarie(salaries, inscrit.SA_Matricule))
               ? libelleDeFormation(NatureCode::UniteOrganisation, salaries->OR_Departement,
                                    uniteDepartement)
               : QString();
}

QString diplomeDe(const F_PARTICIPANT& inscrit)
{
    constexpr int tableResultats = 63;
    if (inscrit.PA_ObtentionDiplome == 0)
        return {};
    return joints(
        {inscrit.PA_IntituleDiplome, inscrit.PA_Mention,
         libelle(tableResultats, inscrit.PA_ObtentionDiplome),
         inscrit.PA_DateObtention == 0 ? QString() : FormateDate(inscrit.PA_DateObtention)},
        ", ");
}

QString casesDuCritere(int critere)
{
    const int type = TypeTableGRH::PremierCritereEvaluation + critere;
    QStringList cases;
    const auto codes = openFile<F_TABGRH>();
    TABGRH_PrepareCle(*codes, type, "");
    for (const F_TABGRH& code : recordsOf(codes, 1, &F_TABGRH::TG_TypeTable))
        cases << "[ ] " + code.TG_Intitule.text().trimmed();
    return cases.join("     ");
}

} // namespace ravo
