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
#include "core/payroll/employees/stays.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <map>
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
std::vector<F_RENSSAL> fichesDuPoste(const QString& code)
{
    std::vector<F_RENSSAL> fiches;
    if (code.trimmed().isEmpty())
        return fiches;
    const auto personnel = openFile<F_RENSSAL>();
    PrepareCleFichePersonnelPoste(*personnel, code);
    for (const F_RENSSAL& fiche : recordsOf(personnel, 4, &F_RENSSAL::PCC_Poste))
        fiches.push_back(fiche);
    return fiches;
}

// The day on which he left the post; 0 while he is in it.
DayNumber departDuPoste(const F_RENSSAL& fiche)
{
    const DayNumber sortie = fiche.FP_Affectation_.DateSortie;
    return sortie != 0 ? sortie : fiche.FP_Societe_.DateDepart.get();
}

// Whoever holds the post or has held it, by matricule.
std::map<QString, F_RENSSAL> tousLesTitulaires(const QString& code)
{
    std::map<QString, F_RENSSAL> tous;
    for (const F_RENSSAL& fiche : fichesDuPoste(code))
        tous[fiche.SA_Matricule] = fiche;
    const auto passes = openFile<F_HST_POSTE>();
    const auto salaries = openFile<F_SAL>();
    const auto personnel = openFile<F_RENSSAL>();
    PrepareCleHistoriquePostePoste(*passes, code, Jour31Decembre1979);
    for (const F_HST_POSTE& periode : recordsOf(passes, 2, &F_HST_POSTE::PCC_Poste)) {
        if (tous.contains(periode.SA_Matricule) ||
            !found(ChercheSalarie(salaries, periode.SA_Matricule)))
            continue;
        PrepareCleFichePersonnel(*personnel, salaries->SA_No_Salarie);
        if (found(SCHERCHER(personnel, 1)))
            tous[periode.SA_Matricule] = *personnel;
    }
    return tous;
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
    std::vector<F_RENSSAL> fiches = fichesDuPoste(code);
    std::erase_if(fiches, [](const F_RENSSAL& fiche) {
        const DayNumber depart = fiche.FP_Societe_.DateDepart;
        return depart != 0 && isBefore(depart, DonneDateDuJour());
    });
    return fiches;
}

std::optional<Day> vacanceDuPoste(const F_POSTE& poste)
{
    const DayNumber fin = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    DayNumber dernierDepart = 0;
    for (const F_RENSSAL& fiche : fichesDuPoste(poste.PCC_Poste)) {
        const DayNumber depart = departDuPoste(fiche);
        if (depart == 0 || isBefore(fin, depart))
            return {};
        if (dernierDepart == 0 || isBefore(dernierDepart, depart))
            dernierDepart = depart;
    }
    if (dernierDepart != 0)
        return dernierDepart;
    if (poste.PCC_Statut != StatutPoste::APourvoir)
        return {};
    // Whoever left it for another post has it in his history alone.
    if (const auto anciens = anciensTitulaires(poste.PCC_Poste); !anciens.empty())
        return anciens.back().periode.APO_Date;
    return poste.PCC_DateCreation != 0 ? poste.PCC_DateCreation : Day(fin);
}

Byte etatDuPoste(const F_POSTE& poste)
{
    if (poste.PCC_Statut == StatutPoste::Gele)
        return StatutPoste::Gele;
    return vacanceDuPoste(poste) ? StatutPoste::APourvoir : StatutPoste::Pourvu;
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

// A row of the history ends with the change that it dates, or with his departure.
std::vector<PosteOccupe> postesOccupes(const F_RENSSAL& personne)
{
    std::vector<F_HST_POSTE> rows;
    const auto history = openFile<F_HST_POSTE>();
    PrepareCleHistoriquePoste(*history, personne.SA_Matricule, 0);
    for (const F_HST_POSTE& past : recordsOf(history, 1, &F_HST_POSTE::SA_Matricule))
        rows.push_back(past);
    F_HST_POSTE now;
    now.SA_Matricule = personne.SA_Matricule;
    now.PCC_Poste = personne.PCC_Poste;
    now.APO_EmploiType = personne.FP_EmploiType;
    now.APO_MatriculeSuperieurHie = personne.FP_MatriculeSuperieurHie;
    now.APO_DateDebut = rows.empty() ? Day() : rows.back().APO_Date;
    now.APO_Date = DateSansFin;
    rows.push_back(now);
    for (F_HST_POSTE& row : rows)
        row.APO_DateDebut =
            premierJourHistorique(TypeHistorique::Poste, personne.SA_Matricule, row.APO_DateDebut);

    std::vector<PosteOccupe> held;
    for (const TPresenceSociete& presence : presencesDe(personne)) {
        const DayNumber entree = sejourDu(personne, presence.DateDEmbauche).FP_Etab_.DateDEntree;
        const DayNumber left = presence.DateDepart != 0 ? presence.DateDepart.get() : DateSansFin;
        for (F_HST_POSTE row : rows) {
            const bool isLast = !isBefore(row.APO_Date, left);
            if (row.APO_DateDebut == 0)
                row.APO_DateDebut = entree;
            row.APO_DateDebut = std::max(row.APO_DateDebut, presence.DateDEmbauche);
            row.APO_Date = std::min(row.APO_Date.get(), left);
            const bool hasPost = !row.PCC_Poste.isBlank() || !row.APO_EmploiType.isBlank();
            if (hasPost && !isBefore(row.APO_Date, row.APO_DateDebut))
                held.push_back({row, isLast});
        }
    }
    return held;
}

std::vector<AncienTitulaire> anciensTitulaires(const QString& code)
{
    const auto salaries = openFile<F_SAL>();
    const auto nom = [&](const ShortString<10>& matricule) {
        return !matricule.isBlank() && found(ChercheSalarie(salaries, matricule))
                   ? salaries->SA_Nom.text() + ' ' + salaries->SA_Prenom.text()
                   : QString();
    };
    std::vector<AncienTitulaire> anciens;
    for (const auto& [matricule, fiche] : tousLesTitulaires(code)) {
        for (const auto& [periode, isLast] : postesOccupes(fiche)) {
            if (periode.PCC_Poste.text().trimmed() != code.trimmed() ||
                !isBefore(periode.APO_Date, DonneDateDuJour()))
                continue;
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
    }
    std::ranges::stable_sort(
        anciens, {}, [](const AncienTitulaire& each) { return each.periode.APO_Date.get(); });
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
