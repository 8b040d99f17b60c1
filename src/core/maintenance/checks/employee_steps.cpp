// The steps on employees, their personnel records and what hangs on them.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/table_types.h"
#include "core/maintenance/checks/steps.h"

namespace ravo {

// The employee's two records hold copies of the same fields.
void Coherence::ecarts(const F_SAL& salarie, const F_RENSSAL& fiche, int etatDePaie,
                       const QString& matricule)
{
    const auto& affectation = fiche.FP_Affectation_;
    const auto& paie = fiche.FP_Salaire_;
    const bool clotureAnticipee =
        etatDePaie == EtatPaie::Cloture && parametresPaie().PP_Mois_Ouvert;
    const std::pair<int, bool> checks[] = {
        {16, salarie.SA_Civilite != fiche.FP_Identite_.Civilite},
        {17, salarie.SA_Nom != fiche.FP_Identite_.Nom},
        {18, salarie.SA_Prenom != fiche.FP_Identite_.Prenom},
        {19, salarie.OR_Departement != affectation.Departement},
        {20, salarie.OR_Service != affectation.Service},
        {21, salarie.OR_Unite != affectation.Unite},
        {22, salarie.OR_Categorie != affectation.Categorie},
        {23, salarie.ET_Etablissement != fiche.FP_Etab_.Code},
        {24, salarie.SA_Etat_Paie != paie.EtaPaie},
        {Incoherence::ClotureDansUnMoisOuvert, clotureAnticipee},
        {25, salarie.SA_Cloture != paie.Clot},
        {26, salarie.SA_DateDePaie != paie.DateDePaie},
        {27, salarie.SA_DateDeCloture != paie.DateDeCloture},
        {28, salarie.SA_Bulletin != paie.BulletinModele},
        {29, salarie.SA_Confidentialite != fiche.FP_Identite_.Confidentialite},
        {30, salarie.SA_MiseEnSommeil != fiche.FP_Etab_.MiseEnSommeil},
    };
    for (const auto& [code, differs] : checks) {
        if (differs)
            erreur(code, matricule, matricule);
    }
}

void Coherence::salaries()
{
    const File<F_RENSSAL> fiches = openFile<F_RENSSAL>();
    parcourt<F_SAL>([&](const File<F_SAL>& salarie) {
        const QString matricule = salarie->SA_Matricule;
        PrepareCleFichePersonnel(fiches, salarie->SA_No_Salarie);
        if (!found(SCHERCHER(fiches, 1)))
            erreur(Incoherence::SansFicheDePersonnel, matricule, matricule);
        else
            ecarts(salarie, fiches, salarie->SA_Etat_Paie, matricule);
    });
}

void Coherence::fichesDePersonnel()
{
    const File<F_SAL> salaries = openFile<F_SAL>();
    parcourt<F_RENSSAL>([&](const File<F_RENSSAL>& fiche) {
        const QString matricule = fiche->SA_Matricule;
        PrepareCleSalarie(salaries, fiche->SA_Matricule);
        if (!found(SCHERCHER(salaries, 1))) {
            erreur(Incoherence::SansSalarie, matricule, matricule);
        } else {
            ecarts(salaries, fiche, fiche->FP_Salaire_.EtaPaie, matricule);
            if (fiche->SA_No_Salarie != salaries->SA_No_Salarie)
                erreur(Incoherence::NumeroDifferent, matricule, matricule);
        }
        references(fiche);
        repare<F_RENSSAL>(fiche, matricule, [](F_RENSSAL& each) {
            auto& affectation = each.FP_Affectation_;
            return emptyCodesBlancs({&affectation.Departement, &affectation.Service,
                                     &affectation.Unite, &affectation.Categorie});
        });
    });
}

void Coherence::references(const F_RENSSAL& fiche)
{
    const auto checks = [&](int code, const QString& valeur, bool exists) {
        if (!valeur.isEmpty() && !exists)
            erreur(code, fiche.SA_Matricule, valeur);
    };
    const auto table = [&](int code, int type, const ShortString<10>& valeur) {
        checks(code, valeur, codes_.tables.contient(type, valeur));
    };
    const auto& affectation = fiche.FP_Affectation_;
    const auto& paie = fiche.FP_Salaire_;
    checks(Incoherence::EtablissementInconnu, fiche.FP_Etab_.Code,
           codes_.etablissements.contient(fiche.FP_Etab_.Code));
    checks(Incoherence::CompteAuxiliaireInconnu, paie.CompteAuxiliaire,
           codes_.comptesAuxiliaires.contient(paie.CompteAuxiliaire));
    if (fiche.FP_.Nation != 0)
        table(Incoherence::NationaliteInconnue, TypeTable::Nationalite,
              QString("%1").arg(fiche.FP_.Nation.get(), 3));
    table(Incoherence::MotifDepartInconnu, TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart);
    table(Incoherence::TypeEntreeInconnu, TypeTable::TypeEntree, fiche.FP_Etab_.TypeDEntree);
    for (const TPeriodeArret& arret : fiche.FP_Arret)
        table(Incoherence::MotifArretInconnu, TypeTable::MotifAbsence, arret.Type);
    checks(Incoherence::ConventionInconnue, fiche.FP_Affectation2_Convention.Convention,
           codes_.conventions.contient(fiche.FP_Affectation2_Convention.Convention));
    int type = 0;
    for (const ShortString<10>& code :
         {affectation.Departement, affectation.Service, affectation.Unite, affectation.Categorie}) {
        checks(Incoherence::PremiereOrganisation + type, code,
               code.isBlank() || codes_.organisations.contient(type, code));
        ++type;
    }
    table(Incoherence::NatureOuEtablissementInconnu, TypeTable::NatureContrat,
          fiche.FP_Contrat_.Nature);
    checks(Incoherence::EtablissementInconnu, fiche.FP_Fiscales_.EtabAgglomerant,
           codes_.etablissements.contient(fiche.FP_Fiscales_.EtabAgglomerant));
    if (paie.BulletinModele != 0 && !codes_.modeles.contient(paie.BulletinModele))
        erreur(Incoherence::ModeleInconnu, fiche.SA_Matricule,
               QString::number(paie.BulletinModele));
    const int counts = Incoherence::PremierCompteDeFiches;
    compteDeFiches<F_MUL>(counts, fiche.SA_Matricule, fiche.FP_NbFichesMUL);
    compteDeFiches<F_ENF>(counts + 1, fiche.SA_Matricule, fiche.FP_NbFichesENF);
    compteDeFiches<F_PER>(counts + 2, fiche.SA_Matricule, fiche.FP_NbPermis);
    compteDeFiches<F_DIP>(counts + 3, fiche.SA_Matricule, fiche.FP_NbDiplome);
}

template <DictionaryRecord R>
void Coherence::compteDeFiches(int code, const ShortString<10>& matricule, int attendues)
{
    if (attendues == 0)
        return;
    const File<R> file = openFile<R>();
    file->SA_Matricule = matricule;
    int comptees = 0;
    for ([[maybe_unused]] const R& each : recordsOf(file, 1, &R::SA_Matricule))
        ++comptees;
    if (comptees != attendues)
        erreur(code, matricule);
}

void Coherence::salarieDeLaFiche(const ShortString<10>& matricule)
{
    if (!codes_.salaries.contient(matricule))
        erreur(Incoherence::SalarieInconnu, position(), matricule);
}

template <DictionaryRecord R>
void Coherence::fichesAnnexes()
{
    parcourt<R>([&](const File<R>& fiche) { salarieDeLaFiche(fiche->SA_Matricule); });
}
template void Coherence::fichesAnnexes<F_MUL>();
template void Coherence::fichesAnnexes<F_PER>();
template void Coherence::fichesAnnexes<F_DIP>();
template void Coherence::fichesAnnexes<F_ENF>();

void Coherence::historiquesAdministratifs()
{
    constexpr int genre = 29;
    // The kinds from 0 to 16.
    constexpr std::array fichiers{66, 67, 68, 69, 70,  71,  72,  73, 74,
                                  75, 76, 77, 78, 107, 108, 105, 112};
    for (const int numero : fichiers) {
        RecordFile file;
        GSOC_OuvreFichierNumero(nullptr, file, numero);
        parcourt(file, genre, [&] { salarieDeLaFiche(file.as<TeteHistorique>()->SA_Matricule); });
        if (arrete_)
            return;
    }
}

} // namespace ravo
