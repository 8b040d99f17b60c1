// How an amount of a payslip is shared out over the analytic accounts of an axis.
#pragma once

#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/report-objects/period_pay.h"

#include <map>
#include <set>

namespace ravo {

struct PartAnalytique {
    QString compte;
    double taux = 0; // a percentage
    int ordre = 0;
};

// Splits an amount by percentages. The last share of a whole distribution takes the rounding
// difference, and no share goes beyond the amount.
class QuotePart {
public:
    QuotePart(double montant, int decimalesDesTaux)
        : montant_(montant), decimales_(decimalesDesTaux)
    {
    }
    double part(double taux);

private:
    const double montant_;
    const int decimales_;
    double taux_ = 0;
    double reparti_ = 0;
};

class VentilationDeLaPaie {
public:
    VentilationDeLaPaie();

    // Whose shares come next. Those of the employees before him are forgotten.
    void salarie(const F_SAL& salarie);
    // What no share covers goes to the waiting account, unless some of it has a share.
    std::vector<std::pair<PartAnalytique, double>>
    distribute(const LigneEcriture& ligne, const PaieDuBulletin& paie, int axe, double montant);

    // Whose amounts went to the waiting account, where others of their kind have shares.
    QStringList sansParts();

private:
    struct Part {
        PartAnalytique part;
        int plan = 0; // or the axis
        int element = 0;
        int type = 0; // when not 0, `valeur` holds, and not the percentage
        double valeur = 0;
        DayNumber date = 0;
        int typeBulletin = 0;
    };
    using Groupe = std::pair<int, QString>;     // kind and code
    using Montants = std::map<QString, double>; // by account

    std::vector<PartAnalytique> partsOf(const LigneEcriture& ligne, const PaieDuBulletin& paie,
                                        int axe);
    const std::vector<Part>& read(Groupe groupe, bool closed);
    std::vector<Part> parts(int genre, const QString& code, int element, int plan,
                            const PaieDuBulletin& paie);
    QString codeOf(int genre, const PaieDuBulletin& paie) const;

    std::vector<PartAnalytique> byKey(const LigneEcriture& ligne, const PaieDuBulletin& paie,
                                      int axe);
    double valueOf(const F_MOD& cle, const PaieDuBulletin& paie, int axe);
    void shareElement(const F_MOD& cle, double valeur, const LigneEcriture& ligne,
                      const PaieDuBulletin& paie, int axe, Montants& montants);
    // Gives a segment to each plan of the axis that the account leaves open, from `plan` on.
    void compose(const F_AXE& axe, int plan, int position, const QString& compte, double montant,
                 const PaieDuBulletin& paie, bool selonLeSalarie, Montants& montants);
    const F_AXE* axis(int axe);
    const F_PLAN* plan(int code);

    void noteParts(const LigneEcriture& ligne, const PaieDuBulletin& paie, int axe, double montant,
                   bool avecParts);

    std::set<int> genresVentiles_;
    std::map<Groupe, std::map<int, double>> enAttente_; // by axis
    FileOwner owner_;
    F_SAL salarie_;
    std::map<std::pair<Groupe, bool>, std::vector<Part>> shared_;
    std::map<std::pair<Groupe, bool>, std::vector<Part>> own_;
    std::map<int, F_AXE> axes_;
    std::map<int, F_PLAN> plans_;
    std::map<int, F_RUB> items_;
};

} // namespace ravo
