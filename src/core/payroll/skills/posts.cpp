#include "core/payroll/skills/posts.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/forms/input_masks.h"
#include "core/payroll/employees/history_rows.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <set>

namespace ravo {

namespace {

constexpr Byte codeReserve = 0x01;

TMasqueCode masqueDe(GenrePoste genre)
{
    return genre == GenrePoste::Poste ? SocieteCourante->DonneParforGCC().DonneMasquePoste()
                                      : plainCodeMask(F_POSTE().PCC_Poste.capacity);
}

// Those who have left keep their post.
std::vector<F_RENSSAL> fichesDuPoste(const QString& code, bool partis)
{
    std::vector<F_RENSSAL> fiches;
    if (code.trimmed().isEmpty())
        return fiches;
    const auto personnel = openFile<F_RENSSAL>();
    PrepareCleFichePersonnelPoste(*personnel, code);
    for (const F_RENSSAL& fiche : recordsOf(personnel, 4, &F_RENSSAL::PCC_Poste)) {
        const DayNumber depart = fiche.FP_Societe_.DateDepart;
        if ((depart != 0 && isBefore(depart, DonneDateDuJour())) == partis)
            fiches.push_back(fiche);
    }
    return fiches;
}

} // namespace

std::optional<F_POSTE> readPoste(GenrePoste genre, const QString& code)
{
    const auto postes = openFile<F_POSTE>();
    PrepareClePoste(*postes, int(genre), code);
    const bool known = !code.trimmed().isEmpty() && found(SCHERCHER(postes, 1)) &&
                       !(postes->ZR_PCC_InfosGenerales & codeReserve);
    return known ? std::optional(*postes) : std::nullopt;
}

std::vector<F_POSTE> tousLesPostes(GenrePoste genre)
{
    std::vector<F_POSTE> tous;
    const auto postes = openFile<F_POSTE>();
    PrepareClePoste(*postes, int(genre), {});
    for (const F_POSTE& poste : recordsFromKey(postes, 1)) {
        if (genreDe(poste) != genre)
            break;
        if (!(poste.ZR_PCC_InfosGenerales & codeReserve))
            tous.push_back(poste);
    }
    return tous;
}

void definitMasqueDesPostes(GenrePoste genre)
{
    DefinitMasqueCode(masqueDe(genre));
}

QString codeDePosteComplet(GenrePoste genre, const QString& code)
{
    definitMasqueDesPostes(genre);
    return MASQUE_Applique(masqueDesCodes, false, code, F_POSTE().PCC_Poste.capacity);
}

std::vector<F_RENSSAL> titulairesDuPoste(const QString& code)
{
    return fichesDuPoste(code, false);
}

QString superieurSelonLePoste(const F_POSTE& poste)
{
    std::set<QString> passes;
    std::optional<F_POSTE> dessus = poste;
    while (dessus && passes.insert(dessus->PCC_Poste).second) {
        const QString code = dessus->PCC_CodePere;
        if (const auto titulaires = titulairesDuPoste(code); !titulaires.empty())
            return titulaires.front().SA_Matricule;
        dessus = readPoste(GenrePoste::Poste, code);
    }
    return {};
}

std::vector<AncienTitulaire> anciensTitulaires(const QString& code)
{
    std::vector<F_HST_POSTE> periodes;
    const auto passes = openFile<F_HST_POSTE>();
    const auto salaries = openFile<F_SAL>();
    PrepareCleHistoriquePostePoste(*passes, code, Jour31Decembre1979);
    for (const F_HST_POSTE& periode : recordsOf(passes, 2, &F_HST_POSTE::PCC_Poste))
        periodes.push_back(periode);
    for (const F_RENSSAL& parti : fichesDuPoste(code, true)) {
        FileOwner owner;
        F_HST_POSTE& derniere = periodes.emplace_back();
        derniere.SA_Matricule = parti.SA_Matricule;
        derniere.PCC_Poste = parti.PCC_Poste;
        derniere.APO_EmploiType = parti.FP_EmploiType;
        derniere.APO_MatriculeSuperieurHie = parti.FP_MatriculeSuperieurHie;
        derniere.APO_DateDebut =
            HST_ChercheALaDate(owner, TypeHistorique::Poste, parti, DateSansFin);
        derniere.APO_Date = parti.FP_Societe_.DateDepart;
    }

    std::vector<AncienTitulaire> anciens;
    for (F_HST_POSTE& periode : periodes) {
        periode.APO_DateDebut = premierJourHistorique(TypeHistorique::Poste, periode.SA_Matricule,
                                                      periode.APO_DateDebut);
        const auto nom = [&](const ShortString<10>& matricule) {
            return !matricule.isBlank() && found(ChercheSalarie(salaries, matricule))
                       ? salaries->SA_Prenom.text() + ' ' + salaries->SA_Nom.text()
                       : QString();
        };
        AncienTitulaire ancien{.periode = periode,
                               .superieur = nom(periode.APO_MatriculeSuperieurHie)};
        if (const auto type = readPoste(GenrePoste::EmploiType, periode.APO_EmploiType))
            ancien.emploiType = type->PCC_Intitule;
        if (ancien.nom = nom(periode.SA_Matricule); !ancien.nom.isEmpty()) {
            ancien.present = salaries->SA_Etat_Paie != EtatPaie::HorsPaie &&
                             salaries->SA_Etat_Paie != EtatPaie::Parti;
        }
        anciens.push_back(ancien);
    }
    return anciens;
}

std::array<ProprietaireCompetences, 2> exigencesDe(GenrePoste genre, const QString& code)
{
    using P = ProprietaireCompetences;
    const P::Entite entite = genre == GenrePoste::Poste ? P::Poste : P::TypeEmploi;
    return {{{P::Requises, entite, code}, {P::ProfilsRequis, entite, code}}};
}

std::vector<QString> codesDeLaSerie(const QString& premier, int nombre)
{
    definitMasqueDesPostes(GenrePoste::Poste);
    const MasqueSaisie masque = MASQUE_Lit(masqueDesCodes);
    const QString typed = premier.trimmed();
    const auto digits =
        std::find_if(typed.rbegin(), typed.rend(), [](QChar c) { return !c.isDigit(); }) -
        typed.rbegin();
    const QString stem = typed.chopped(digits);
    qlonglong number = digits == 0 ? 1 : typed.right(digits).toLongLong();

    std::vector<QString> codes;
    while (int(codes.size()) < nombre) {
        const QString next = stem + QString::number(++number).rightJustified(digits, u'0');
        if (!masque.accepts(next))
            break;
        const QString code = masque.complete(next);
        const auto postes = openFile<F_POSTE>();
        PrepareClePoste(*postes, int(GenrePoste::Poste), code);
        if (!found(SCHERCHER(postes, 1)))
            codes.push_back(code);
    }
    return codes;
}

bool createSerieDePostes(const F_POSTE& modele, const std::vector<QString>& codes)
{
    const auto postes = openFile<F_POSTE>();
    Transaction transaction;
    for (const QString& code : codes) {
        *postes = modele;
        postes->NoEnreg = 0;
        postes->PCC_Poste = code;
        if (!written(SCREER(postes)))
            return false;
        const auto siennes = exigencesDe(GenrePoste::Poste, code);
        const auto copiees = exigencesDe(GenrePoste::Poste, modele.PCC_Poste);
        for (std::size_t fiche = 0; fiche < siennes.size(); ++fiche) {
            if (!deleteCompetences(siennes[fiche]) ||
                !copyCompetences(copiees[fiche], siennes[fiche]) ||
                !validateCompetences(siennes[fiche], true))
                return false;
        }
    }
    return transaction.commit();
}

} // namespace ravo
