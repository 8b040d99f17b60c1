#include "features/payslips/history/history_screen.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/instalments/schedule.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/payslips/history/duplicate_printing.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"

namespace ravo {

namespace {

enum List { Payslips = 1, Lines = 2, Cumuls = 3 };
enum Group { PayslipRow = 210, LineRow = 211, CumulRow = 212, Correction = 213, Employee = 214 };
enum Field { BlankWhenZero = 11, ItemsOnly = 12, ContributionsOnly = 13, WhyLocked = 14 };
enum OwnCommand {
    ShowDuplicate = 200,
    PrintDuplicate = 201,
    DeleteDuplicate = 202,
    CorrectLine = 203,
    CorrectCumul = 204,
    DeleteTakenOver = 205,
    BreakDownLine = 219,
    BreakDownCumul = 220,
};

constexpr int messageHistoriqueReserve = 206;

bool mayOpen(const F_SAL& salarie, bool duplicatas)
{
    const int function = duplicatas ? DroitHistorique::Duplicatas : DroitHistorique::Bulletins;
    return UFILED_FonctionAutorisee(function + DroitHistorique::Consulter,
                                    salarie.SA_Confidentialite) ||
           UFILED_FonctionAutorisee(function + DroitHistorique::Modifier,
                                    salarie.SA_Confidentialite);
}

// The rows of a memory list, and the one that the user has selected.
template <typename Row>
struct Rows {
    std::vector<Row> all;
    int selected = 0;

    const Row* current() const { return selected < std::ssize(all) ? &all[selected] : nullptr; }

    void declare(ContexteEcran& contexte, int list, std::function<void(const Row&)> load,
                 std::function<void()> chosen = {})
    {
        MemoryRows& rows = MemoryRows::declare(contexte, list, all, load);
        rows.beforeFill = [this, &rows] { rows.select(selected); };
        rows.onSelection = [this, &rows, chosen] {
            if (rows.hasCurrent() && std::exchange(selected, rows.current()) != rows.current() &&
                chosen)
                chosen();
        };
    }
};

class HistoriqueBulletins : public ContexteStandard {
public:
    HistoriqueBulletins(const F_SAL& salarie, OuvertureHistorique ouverture)
        : ContexteStandard(ouverture.readOnly), ouverture_(std::move(ouverture))
    {
        if (!ouverture_.duplicatas && !ouverture_.consultation) {
            reservation_.emplace(ReserveTraitement2009());
            ouverture_.consultation = !*reservation_;
            if (ouverture_.consultation)
                MAIN_AfficheMessage(Boite::Information, messageHistoriqueReserve);
        }
        declareValues();
        declareCommands();
        readRecord(employee_.salarie, salarie.NoEnreg);
        takeEmployee();
    }

    void init() override
    {
        ContexteStandard::init();
        declareLists();
        showCommands();
    }

private:
    struct Payslip {
        F_HAFF record;
        double gross = 0, taxable = 0, net = 0;
        QString period;
        QString duplicate; // empty without one
    };

    void bindAll(int group, std::initializer_list<ValueRef> values)
    {
        int number = 0;
        for (const ValueRef value : values)
            bind(group, ++number, value);
    }

    void declareValues()
    {
        bind(Employee, 1, name_);
        bindAll(PayslipRow, {payslip_.record.HA_Date, payslip_.period, payslip_.gross,
                             payslip_.taxable, payslip_.net, payslip_.duplicate});
        auto& v = line_.valeurs;
        bindAll(LineRow,
                {line_.code, line_.libelle, v[0], v[1], v[2], gain_, deduction_, v[4], v[5]});
        bindAll(CumulRow,
                {cumul_.code, cumul_.libelle, cumul_.valeurs[int(Element::MontantSalarial)]});
        auto& e = edited_.valeurs;
        bindAll(Correction, {edited_.libelle, e[0], e[1], e[2], e[3], e[4], e[5]});
        onField(BlankWhenZero,
                {.display = [](FieldCall& call) { return yesIf(call.value.number() != 0); }});
        bind("corrections", corrections_);
        visibleIf(WhyLocked, [this] { return !corrections_.isEmpty(); });
        visibleIf(ItemsOnly, [this] { return edited_.genre != LigneCloturee::Cumul; });
        visibleIf(ContributionsOnly, [this] { return edited_.genre == LigneCloturee::Cotisation; });
    }

    void declareLists()
    {
        payslips_.declare(
            *this, Payslips, [this](const Payslip& row) { payslip_ = row; },
            [this] {
                readDetails();
                showCommands();
                FIN_STD_EnvoieCommande(ecran(), {Command::Screen, refreshCommand});
            });
        lines_.declare(*this, Lines, [this](const LigneCloturee& row) {
            line_ = row;
            if (const F_RUB* item = donnees_.rubrique(row.code); item && estHorsDesTotaux(*item))
                line_.libelle += " *";
            gain_ = deduction_ = 0;
            (row.retenue ? deduction_ : gain_) = row.valeurs[int(Element::MontantSalarial)];
        });
        cumuls_.declare(*this, Cumuls, [this](const LigneCloturee& row) { cumul_ = row; });
    }

    void declareCommands()
    {
        const auto declare = [this](int command, std::function<void()> action) {
            FIN_STD_DeclareCommande(command, [=, this] {
                action();
                showCommands();
                return ScreenAnswer::Redisplay;
            });
        };
        declare(refreshCommand, [] {});
        declare(Commande::Precedente, [this] { step(false); });
        declare(Commande::Suivante, [this] { step(true); });
        declare(ShowDuplicate, [this] { output(true); });
        declare(PrintDuplicate, [this] { output(false); });
        declare(DeleteDuplicate, [this] { deleteDuplicate(); });
        declare(DeleteTakenOver, [this] { deleteTakenOver(); });
        declare(CorrectLine, [this] { correct(lines_.current()); });
        declare(CorrectCumul, [this] { correct(cumuls_.current()); });
        declare(BreakDownLine,
                [this] { breakDown(GenreVentilation::RubriqueDuSalarie, lines_.current()); });
        declare(BreakDownCumul,
                [this] { breakDown(GenreVentilation::CumulDuSalarie, cumuls_.current()); });
    }

    const F_SAL& salarie() const { return *employee_.salarie; }

    bool holds(int function, int right) const
    {
        return UFILED_FonctionAutorisee(function + right, salarie().SA_Confidentialite);
    }

    bool hasDuplicate() const
    {
        return payslips_.current() && !payslips_.current()->duplicate.isEmpty();
    }

    bool mayChange() const
    {
        return !ouverture_.consultation && !locked_ &&
               holds(ouverture_.duplicatas ? DroitHistorique::Duplicatas
                                           : DroitHistorique::Bulletins,
                     DroitHistorique::Modifier);
    }

    // Such a payslip is no result of this program: it needs no calculated one to be put right.
    bool mayDeleteTakenOver() const
    {
        return payslips_.current() && isRepris(payslips_.current()->record) &&
               !ouverture_.duplicatas && !ouverture_.consultation &&
               holds(DroitHistorique::Bulletins, DroitHistorique::Modifier);
    }

    bool mayPrint() const { return holds(DroitHistorique::Duplicatas, DroitHistorique::Imprimer); }

    void showCommands()
    {
        MENU_ActiveCommande(hasDuplicate() && mayOpen(salarie(), true), ShowDuplicate);
        MENU_ActiveCommande(hasDuplicate() && mayPrint(), PrintDuplicate);
        MENU_ActiveCommande(hasDuplicate() && mayChange(), DeleteDuplicate);
        MENU_ActiveCommande(mayDeleteTakenOver(), DeleteTakenOver);
        MENU_ActiveCommande(lines_.current() && mayChange(), CorrectLine);
        MENU_ActiveCommande(cumuls_.current() && mayChange(), CorrectCumul);
        MENU_ActiveCommande(lines_.current() && mayChange(), BreakDownLine);
        MENU_ActiveCommande(cumuls_.current() && mayChange(), BreakDownCumul);
    }

    // --- Reading

    void takeEmployee()
    {
        const bool open = parametresPaie().PP_Mois_Ouvert;
        locked_ = !open || !isCalculated(salarie());
        corrections_ = locked_ && !ouverture_.consultation
                           ? programText(open ? u"HBUCAL" : u"HBUOUV")
                           : QString();
        name_ = identiteSalarie(salarie());
        payslips_.selected = 0;
        readPayslips();
    }

    // The latest first.
    void readPayslips()
    {
        payslips_.all.clear();
        const std::vector<F_HAFF> closed = bulletinsClotures(donnees_, salarie().SA_No_Salarie);
        for (const F_HAFF& record : closed | std::views::reverse) {
            const auto total = [&](int cumul) { return cumulDuBulletin(donnees_, record, cumul); };
            const bool kept = duplicataExiste(record.SA_No_Salarie, record.HA_No_Cloture);
            payslips_.all.push_back(
                {record, total(Cumul::Brut), total(Cumul::NetImposable), total(Cumul::NetAPayer),
                 programText(u"HBUPER").arg(FormateDate(record.HA_DebutPaiement),
                                            FormateDate(record.HA_FinPaiement)),
                 kept ? programText(u"HBUOUI") : QString()});
        }
        readDetails();
    }

    void readDetails()
    {
        lines_ = {};
        cumuls_ = {};
        if (const Payslip* payslip = payslips_.current()) {
            lines_.all = lignesDuBulletin(donnees_, payslip->record);
            cumuls_.all = cumulsDuBulletin(donnees_, payslip->record);
        }
    }

    // In the order of the list that opened the screen, when there is one.
    bool moveOnce(bool forward)
    {
        const File<F_SAL>& file = employee_.salarie;
        auto* list = dynamic_cast<ContexteStandard*>(parent());
        if (const auto row =
                list ? list->neighbour(file, file.recordNumber(), forward) : std::nullopt)
            return *row != 0 && found(readRecord(file, *row));
        return hasRecord(forward ? SAVANCER(file, 1) : SRECULER(file, 1));
    }

    void step(bool forward)
    {
        const RecordNumber start = employee_.salarie.recordNumber();
        while (moveOnce(forward)) {
            if (!mayOpen(salarie(), ouverture_.duplicatas) ||
                (ouverture_.accepte && !ouverture_.accepte(salarie())))
                continue;
            takeEmployee();
            if (auto* list = dynamic_cast<ContexteStandard*>(parent()))
                list->followRecord(employee_.salarie);
            return;
        }
        readRecord(employee_.salarie, start);
        bip_erreur();
    }

    // --- Acting on the selection

    void output(bool preview)
    {
        if (hasDuplicate() && (preview ? mayOpen(salarie(), true) : mayPrint()))
            printDuplicatas({payslips_.current()->record}, preview);
    }

    void deleteDuplicate()
    {
        if (!hasDuplicate() || !mayChange())
            return;
        const F_HAFF record = payslips_.current()->record;
        if (MAIN_AfficheBoite(Boite::Question,
                              programText(u"HBUSUP").arg(FormateDate(record.HA_Date)),
                              programText(u"HBUSU2")) != Reponse::Oui)
            return;
        if (!SupprimeDuplicataCloture(record.SA_No_Salarie, record.HA_No_Cloture))
            MAIN_AfficheBoite(Boite::Information,
                              programText(u"HBUECH").arg(programText(u"BULDUP")));
        readPayslips();
    }

    void deleteTakenOver()
    {
        if (!mayDeleteTakenOver())
            return bip_erreur();
        const F_HAFF record = payslips_.current()->record;
        if (MAIN_AfficheBoite(Boite::Question,
                              programText(u"HBUREP").arg(FormateDate(record.HA_Date)),
                              programText(u"HBURE2")) != Reponse::Oui)
            return;
        if (const auto refusal = supprimeBulletinRepris(employee_, record))
            MAIN_AfficheBoite(Boite::Information, programText(u"HBUECH").arg(*refusal));
        takeEmployee();
    }

    void breakDown(int genre, const LigneCloturee* line)
    {
        const Payslip* payslip = payslips_.current();
        if (!line || !payslip || !mayChange())
            return bip_erreur();
        ANA_VentilationEntite(genre, salarie().SA_Matricule, line->code,
                              payslip->record.HA_TypeDuBulletin, payslip->record.HA_Date);
    }

    bool alsoCorrects(const std::vector<LigneCloturee>& cumuls) const
    {
        constexpr auto montant = std::size_t(Element::MontantSalarial);
        QStringList texts;
        for (const LigneCloturee& cumul : cumuls) {
            const auto stored = std::ranges::find(cumuls_.all, cumul.code, &LigneCloturee::code);
            texts << programText(u"HBUCU2").arg(
                cumul.libelle, formatAmount(cumul.valeurs[montant]),
                formatAmount(stored == cumuls_.all.end() ? 0 : stored->valeurs[montant]));
        }
        return MAIN_AfficheBoite(Boite::Question, programText(u"HBUCUM"), texts.join('\n')) ==
               Reponse::Oui;
    }

    void correct(const LigneCloturee* line)
    {
        if (!line || !mayChange())
            return bip_erreur();
        edited_ = *line;
        if (WINSTD_OuvreEcranStandard(*this, ecranCorrectionHistorique) != Commande::Valider ||
            edited_.valeurs == line->valeurs)
            return;
        std::vector<LigneCloturee> lignes =
            cumulsCorriges(donnees_, payslips_.current()->record, *line, edited_);
        if (!lignes.empty() && !alsoCorrects(lignes))
            lignes.clear();
        lignes.insert(lignes.begin(), edited_);
        if (const auto refusal = corrigeHistorique(employee_, lignes))
            MAIN_AfficheBoite(Boite::Information, programText(u"HBUECH").arg(*refusal));
        else if (const QStringList prets = pretsRetenusEnPartie(
                     salarie().SA_Matricule, edited_.code, payslips_.current()->record.HA_Date,
                     edited_.valeurs[int(Element::MontantSalarial)]);
                 edited_.genre == LigneCloturee::BrutOuNet && !prets.isEmpty())
            MAIN_AfficheBoite(Boite::Information, programText(u"HBUPRE").arg(prets.join(", ")));
        const std::pair selection{lines_.selected, cumuls_.selected};
        readPayslips();
        std::tie(lines_.selected, cumuls_.selected) = selection;
    }

    // Fills the other lists again, once the first has finished changing its selection.
    static constexpr int refreshCommand = 211;

    OuvertureHistorique ouverture_;
    std::optional<Reservation> reservation_;
    DonneesDePaie donnees_;
    SalarieEnPaie employee_{*this, donnees_};
    // The history may be changed only in an open month, for an employee who was calculated.
    bool locked_ = true;

    Rows<Payslip> payslips_;
    Rows<LigneCloturee> lines_;
    Rows<LigneCloturee> cumuls_;

    QString name_;
    QString corrections_; // why there are none
    Payslip payslip_;
    LigneCloturee line_, cumul_, edited_;
    double gain_ = 0, deduction_ = 0;
};

} // namespace

std::shared_ptr<ContexteEcran> createHistoriqueBulletins(const F_SAL& salarie,
                                                         const OuvertureHistorique& ouverture)
{
    return std::make_shared<HistoriqueBulletins>(salarie, ouverture);
}

void BULLETIN_GereBulletinsSalarie(const F_SAL& salarie, const OuvertureHistorique& ouverture)
{
    if (!mayOpen(salarie, ouverture.duplicatas))
        return reportMissingRight();
    OuvreEcran(ouverture.duplicatas ? ecranDuplicatas : ecranHistoriqueBulletins,
               createHistoriqueBulletins(salarie, ouverture));
}

} // namespace ravo
