// The prepared lines of a fund: its employees, or its establishments with what theirs add up to.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_KES.h"
#include "core/runtime/interaction.h"
#include "features/das/rules/crc_preparation.h"
#include "features/das/screens/crc/crc_screens.h"
#include "features/das/screens/das/declaration_panel.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/range_print.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { Salaries = 635, Etablissements = 637 };
enum Masque { ListeSalaries = 0, ListeEtablissements = 2 };

class EditionLignes : public EditionIntervalle {
public:
    explicit EditionLignes(bool etablissements) : etablissements_(etablissements)
    {
        bind("caisse", caisse_);
        bind("nomCaisse", nom_);
        bind("nombre", nombre_);
        for (int rang = 0; rang < montantsCRC; ++rang)
            bind(QString("montant%1").arg(rang + 1), totaux_[rang]);
        bindRecord(*salarie_);
        bindRecord(*lieu_);
        std::map<int, QString> funds;
        for (const F_CRC& line : records(salarie_, 1))
            funds[line.RS_NoCaisse];
        for (const F_KES& fund : records(openFile<F_KES>(), 1)) {
            if (funds.contains(fund.KE_Code) && nom_.isEmpty())
                take(fund);
        }
        declareRange(matricules(), [this](QString& code, const QString&) {
            FileOwner owner;
            ShortString<10> matricule = code;
            const bool chosen = hasCode(ChoisitCodeParNature(
                {.owner = owner, .nature = NatureCode::Salarie, .code = matricule, .liste = true}));
            code = matricule;
            return chosen;
        });
        onValidate(caisse_, [this](FieldCall& call) {
            const auto caisse = saisieCaisse(call);
            if (!caisse || caisse->KE_Code == 0)
                return Answer::No;
            take(*caisse);
            setCodes(matricules());
            return Answer::YesRedisplay;
        });
        setMasque(37, etablissements ? ListeEtablissements : ListeSalaries);
        if (etablissements)
            onLevel(0, lectureDuFichier(lieu_, 1, [this] { return takeSite(); }));
        else
            onLevel(0, lectureDuFichier(salarie_, byMatricule, [this] { return takeEmployee(); }));
    }

private:
    static constexpr int byMatricule = 2;

    void take(const F_KES& fund)
    {
        caisse_ = fund.KE_Code;
        nom_ = fund.KE_Intitule1;
    }

    std::vector<Borne> matricules()
    {
        std::vector<Borne> codes;
        for (const F_CRC& line : records(openFile<F_CRC>(), byMatricule)) {
            if (line.RS_NoCaisse == caisse_ &&
                (codes.empty() || codes.back().code != line.SA_Matricule))
                codes.push_back({line.SA_Matricule, line.SA_NomPatronymique});
        }
        return codes;
    }

    bool composeRangs() override
    {
        nombre_ = 0;
        totaux_ = {};
        bool any = false;
        for (const F_CRC& line : records(openFile<F_CRC>(), 1))
            any |= line.RS_NoCaisse == caisse_ && (etablissements_ || inRange(line.SA_Matricule));
        return any || nothingToPrint();
    }

    void add(const F_CRC& line)
    {
        ++nombre_;
        const auto amounts = montantsDe(line);
        for (int rang = 0; rang < montantsCRC; ++rang)
            totaux_[rang] += amounts[rang].valeur;
    }

    bool takeEmployee()
    {
        const bool taken = salarie_->RS_NoCaisse == caisse_ && inRange(salarie_->SA_Matricule) &&
                           !caches_.contains(salarie_->SA_Matricule);
        if (taken)
            add(salarie_);
        return taken;
    }

    // An establishment shows its own sums.
    bool takeSite()
    {
        if (lieu_->RE_NoCaisse != caisse_)
            return false;
        nombre_ = 0;
        totaux_ = {};
        for (const F_CRC& line : records(openFile<F_CRC>(), 1)) {
            if (line.RS_NoCaisse == caisse_ && line.ET_Etablissement == lieu_->ET_CodeEtab)
                add(line);
        }
        return true;
    }

    const bool etablissements_;
    const File<F_CRC> salarie_ = files().add<F_CRC>();
    const File<F_CRC2> lieu_ = files().add<F_CRC2>();
    const SalariesCaches caches_ = salariesHorsDeVue();
    Int16 caisse_;
    QString nom_;
    int nombre_ = 0;
    std::array<double, montantsCRC> totaux_{};
};

} // namespace

void CRC_E_Imprime(bool etablissements)
{
    OuvreEcran(etablissements ? Etablissements : Salaries,
               std::make_shared<EditionLignes>(etablissements));
}

void declareCrcPrintSamples()
{
    declareScreenSample(Salaries, [] { CRC_E_Imprime(false); });
    declareScreenSample(Etablissements, [] { CRC_E_Imprime(true); });
}

} // namespace ravo
