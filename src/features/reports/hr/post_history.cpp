#include "features/reports/hr/post_history.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/history_rows.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

enum TypePoste : Byte { EmploiType, Poste };

} // namespace

void TObjetHistoriqueDesPostes::CreeEnvironnement()
{
    TObjetEditionRien::CreeEnvironnement();
    modePeriode = ModePeriode::Annee;
    CalculePeriodeParDefaut();
    lecture = LireSal::Fiche;
}

void TObjetHistoriqueDesPostes::EnregistreGestionnaires()
{
    TObjetEditionRien::EnregistreGestionnaires();
    bind("mode", mode_);
    bind("detail", detail_);
    bind("entretiens", entretiens_);
    for (const FieldKey& champ : {FieldKey(mode_), FieldKey(detail_)})
        onValidate(champ, [](FieldCall&) { return Answer::YesRedisplay; });
    enabledIf(detail_, [this] { return mode_ == Mode::Postes; });
    enabledIf(entretiens_, [this] { return mode_ == Mode::Postes && detail_; });

    bindRecord(occupe_, "occupe");
    bindComputed("superieur", [this] { return superieur(); });
    bindComputed("salaireDebut", [this] { return salaire(true); });
    bindComputed("salaireFin", [this] { return salaire(false); });
    bindComputed("entretien", [this] {
        const Day date = entretien_->ECC_DateEntretien;
        return date == 0 ? programText(u"POSSAN") : programText(u"POSENT").arg(FormateDate(date));
    });
    bindComputed("anciennete", [this] {
        const int months = int(fiche->FP_Conges_.AncienneteSociete);
        return programText(u"BTPANC").arg(months / 12).arg(months % 12);
    });
}

Lancement TObjetHistoriqueDesPostes::LanceImpression()
{
    masque = mode_ == Mode::Remunerations ? "HisRem"
             : !detail_                   ? "HisPos"
             : entretiens_                ? "HisPosDC"
                                          : "HisPosD";
    return TObjetEditionRien::LanceImpression();
}

// A row of the history ends with the change that it dates, or with his departure.
std::vector<F_HST_POSTE> TObjetHistoriqueDesPostes::postesDe(const F_RENSSAL& personne)
{
    std::vector<F_HST_POSTE> rows;
    const auto history = apart_.add<F_HST_POSTE>();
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

    std::vector<F_HST_POSTE> held;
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
            const bool isShown =
                isLast ? !isBefore(fin, row.APO_DateDebut) : !isBefore(fin, row.APO_Date);
            if (!hasPost || !isShown || isBefore(row.APO_Date, debut) ||
                isBefore(row.APO_Date, row.APO_DateDebut))
                continue;
            if (row.APO_Date == DateSansFin)
                row.APO_Date = 0;
            held.insert(held.begin(), row);
        }
    }
    return held;
}

bool TObjetHistoriqueDesPostes::ValideEvenement(const F_SAL& candidat, bool)
{
    LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Fiche);
    return !postesDe(*apart_.add<F_RENSSAL>()).empty();
}

void TObjetHistoriqueDesPostes::AvantColonneSalarie(Colonne&)
{
    postes_ = postesDe(*fiche);
}

bool TObjetHistoriqueDesPostes::FicheSuivante(bool premiere)
{
    variante = true;
    rang_ = premiere ? 0 : rang_ + 1;
    if (rang_ >= postes_.size())
        return false;
    occupe_ = postes_[rang_];
    readPoste();
    readEntretien();
    return true;
}

void TObjetHistoriqueDesPostes::readPoste()
{
    const bool isPost = !occupe_.PCC_Poste.isBlank();
    const QString code = isPost ? occupe_.PCC_Poste.text() : occupe_.APO_EmploiType.text();
    PrepareClePoste(*poste_, isPost ? Poste : EmploiType, code);
    if (!found(SCHERCHER(poste_, 1))) {
        SVIDER(poste_);
        poste_->PCC_Poste = code;
    }
}

// The last one that he had in the post.
void TObjetHistoriqueDesPostes::readEntretien()
{
    F_ENTREVAL last;
    PrepareCleEntretien(*entretien_, occupe_.SA_Matricule, occupe_.APO_DateDebut);
    for (const F_ENTREVAL& interview : recordsOf(entretien_, 1, &F_ENTREVAL::SA_Matricule)) {
        if (occupe_.APO_Date != 0 && isBefore(occupe_.APO_Date, interview.ECC_DateEntretien))
            break;
        last = interview;
    }
    *entretien_ = last;
}

// Of the post that is held now, whoever holds the one above it.
QString TObjetHistoriqueDesPostes::superieur()
{
    QString matricule = occupe_.APO_MatriculeSuperieurHie;
    const QString above = poste_->PCC_CodePere;
    if (occupe_.APO_Date == 0 && poste_->PCC_Type == Poste && !above.isEmpty()) {
        const auto holder = apart_.add<F_RENSSAL>();
        PrepareCleFichePersonnelPoste(*holder, above);
        if (found(SCHERCHER(holder, 4)))
            matricule = holder->SA_Matricule;
    }
    const auto chief = apart_.add<F_SAL>();
    return !matricule.isEmpty() && found(ChercheSalarie(chief, matricule))
               ? chief->SA_Nom.text() + "  " + chief->SA_Prenom.text()
               : QString();
}

double TObjetHistoriqueDesPostes::salaire(bool premier)
{
    const DayNumber end = occupe_.APO_Date != 0 ? occupe_.APO_Date.get()
                                                : SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    const auto paid = apart_.add<F_HCUM>();
    PrepareCleHistoConstante(*paid, fiche->SA_No_Salarie, Cumul::SalaireMensuel,
                             occupe_.APO_DateDebut, 0);
    double amount = 0;
    for (const F_HCUM& line : recordsOf(paid, 1, &F_HCUM::SA_No_Salarie, &F_HCUM::HU_Constante)) {
        if (isBefore(end, line.HU_Date))
            break;
        amount = line.HU_ValeurCumul;
        if (premier)
            break;
    }
    return amount;
}

const AtStartUp atStartUp([] {
    registerReport(407, {GenreEdition::HistoriqueDesPostes, 5409, 0, "HisPos",
                         fabriqueDe<TObjetHistoriqueDesPostes>});
});

} // namespace ravo
