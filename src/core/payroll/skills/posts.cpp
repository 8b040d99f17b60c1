#include "core/payroll/skills/posts.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/forms/input_masks.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

constexpr Byte codeReserve = 0x01;

TMasqueCode masqueDe(GenrePoste genre)
{
    return genre == GenrePoste::Poste ? SocieteCourante->DonneParforGCC().DonneMasquePoste()
                                      : plainCodeMask(F_POSTE().PCC_Poste.capacity);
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
    std::vector<F_RENSSAL> titulaires;
    if (code.trimmed().isEmpty())
        return titulaires;
    const auto personnel = openFile<F_RENSSAL>();
    PrepareCleFichePersonnelPoste(*personnel, code);
    for (const F_RENSSAL& fiche : recordsOf(personnel, 4, &F_RENSSAL::PCC_Poste))
        titulaires.push_back(fiche);
    return titulaires;
}

std::vector<AncienTitulaire> anciensTitulaires(const QString& code)
{
    std::vector<AncienTitulaire> anciens;
    const auto passes = openFile<F_HST_POSTE>();
    const auto salaries = openFile<F_SAL>();
    PrepareCleHistoriquePostePoste(*passes, code, Jour31Decembre1979);
    for (const F_HST_POSTE& periode : recordsOf(passes, 2, &F_HST_POSTE::PCC_Poste)) {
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
