// The explorer window of an employee, and the routines that open his record.
#include "features/employees/record/employee_entry.h"

#include "core/datamodel/company/company.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/employees/history_rows.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/employees/record/employee_record.h"
#include "toolkit/screens/bars/explorer_bar.h"
#include "toolkit/windows/screen_window.h"

#include <QMdiSubWindow>

namespace ravo {
namespace {

constexpr int traitementFicheSalarie = 2200;
constexpr int optionBTP = 99;

bool isRecordPage(int page)
{
    return page >= PageSalarie::EtatCivil && page <= PageSalarie::Temps;
}

// None for a page that shows no history.
std::optional<int> historyOfPage(int page)
{
    using namespace PageSalarie;
    if (page == ChangementsSituation)
        return TypeHistorique::Changement;
    if ((page >= PremierHistorique && page <= DernierHistorique) || page == Commentaires)
        return page - PremierHistorique;
    return std::nullopt;
}

bool isPersonnelHistory(int page)
{
    return historyOfPage(page) && page != PageSalarie::ChangementsSituation;
}

// 0 when anybody may see it.
int rightOfPage(int page)
{
    static const std::map<int, int> rights{{PageSalarie::EtatCivil, DroitSalarie::Liste},
                                           {PageSalarie::Calendrier, 11792},
                                           {PageSalarie::Duplicatas, 11793},
                                           {PageSalarie::Documents, 11794},
                                           {PageSalarie::ChangementsSituation, 11790}};
    if (rights.contains(page))
        return rights.at(page);
    if (isRecordPage(page))
        return droitDePage(page);
    return historyOfPage(page) ? DroitSalarie::Historiques : 0;
}

// The window's own context: it keeps the employee shown while the modules come and go, and stands
// between them and the list that opened it.
class FenetreSalarie : public ContexteStandard {
public:
    FenetreSalarie(const OuvertureSalarie& ouverture, Reservation reservation)
        : ouverture_(ouverture), reservation_(std::move(reservation))
    {
        readAt(salarie_, ouverture.record);
    }

    void init() override
    {
        ContexteStandard::init();
        marques_.clear();
        if (barre_)
            return;
        barre_ = fenetre().find<TQNExplorerBar>();
        barre_->commandeInitiale =
            ouverture_.commande != 0 ? commandeDePage(pageDeCommande(ouverture_.commande)) : 0;
        barre_->FiltreOption = [](int option) {
            return option == 0 ||
                   pagePresente(option == optionBTP ? commandeDePage(PageSalarie::BTP) : option);
        };
        barre_->LienDisponible = [this](int commande) { return disponible(commande); };
        barre_->MetAJourLien = [this](LienExplorateur& lien) { mark(lien); };
        barre_->ActiveLien = [this](const LienExplorateur& lien) {
            return display(pageDeCommande(lien.command));
        };
    }

    void suspend(bool suspended) override
    {
        ContexteStandard::suspend(suspended);
        marques_.clear();
    }

    void followRecord(const RecordFile& file) override
    {
        if (file.table().name != F_SAL::table().name)
            return;
        readAt(salarie_, file.recordNumber());
        marques_.clear();
        if (ContexteStandard* liste = dynamic_cast<ContexteStandard*>(parent()))
            liste->followRecord(file);
    }

    std::optional<RecordNumber> neighbour(const RecordFile& file, RecordNumber from,
                                          bool forward) override
    {
        auto* liste = dynamic_cast<ContexteStandard*>(parent());
        return liste ? liste->neighbour(file, from, forward) : std::nullopt;
    }

    bool shows(RecordNumber record) const
    {
        return !enCreation() && salarie_.recordNumber() == record;
    }

private:
    TMyMDIChild& fenetre() const { return static_cast<TMyMDIChild&>(ecran()); }
    bool enCreation() const { return ouverture_.mode != ModeFiche::Modification; }

    bool disponible(int commande) const
    {
        using namespace PageSalarie;
        const int page = pageDeCommande(commande);
        // Without a reserved code, nothing can hang on him yet.
        const bool needsCode = page == Prevoyance || page == Hierarchie || page == Competences;
        if (enCreation() && (!isRecordPage(page) || (needsCode && !modeReseau())))
            return false;
        return PageAutorisee(commande) &&
               (!isPersonnelHistory(page) || droitSurHistoriques(*salarie_));
    }

    void mark(LienExplorateur& lien)
    {
        const std::optional<int> type = historyOfPage(pageDeCommande(lien.command));
        if (!type || enCreation())
            return;
        if (!marques_.contains(*type))
            marques_[*type] = hasHistorique(*type, salarie_->SA_Matricule);
        if (marques_[*type])
            lien.title += u" •";
    }

    bool display(int page)
    {
        if (auto* fiche = dynamic_cast<FicheSalarie*>(&fenetre().Contexte());
            fiche && isRecordPage(page))
            return fiche->changeEcran(PremierEcranDePage + page);
        if (isRecordPage(page))
            return fenetre().ChangeModule(PremierEcranDePage + page,
                                          [this] { return createFiche(); });
        const ModuleSalarie* module = findEmployeeModule(page);
        return module && fenetre().ChangeModule(module->ecran(page),
                                                [&] { return createModule(*module, page); });
    }

    std::shared_ptr<ContexteEcran> createFiche()
    {
        marques_.clear();
        ouverture_.record = salarie_.recordNumber();
        const auto fiche = std::make_shared<FicheSalarie>(ouverture_);
        fiche->montrePage = [this](int page) { barre_->select(commandeDePage(page)); };
        return fiche;
    }

    std::shared_ptr<ContexteEcran> createModule(const ModuleSalarie& module, int page)
    {
        marques_.clear();
        readAt(salarie_, salarie_.recordNumber());
        fenetre().FixeEnConsultation(ouverture_.consultation);
        return module.cree({page, *salarie_, ouverture_.consultation});
    }

    OuvertureSalarie ouverture_;
    const Reservation reservation_;
    const File<F_SAL> salarie_ = files().add<F_SAL>();
    std::map<int, bool> marques_; // by kind of history: whether he has any
    TQNExplorerBar* barre_ = nullptr;
};

// Settles which record it is, and whether the user may open it.
bool prepare(OuvertureSalarie& ouverture)
{
    if (ouverture.mode != ModeFiche::Modification && !requireRight(DroitSalarie::Creer))
        return false;
    if (ouverture.mode == ModeFiche::Creation) {
        ouverture.record = 0;
        return true;
    }

    TBaseF set;
    const File<F_SAL> salarie = set.add<F_SAL>();
    if (!readAt(salarie, ouverture.record) || isReservedCode(*salarie)) {
        bip_erreur();
        return false;
    }
    // A copy shows his pay as much as his own record does.
    const bool allowed = ouverture.mode == ModeFiche::Copy
                             ? droitSurSalarie(*salarie, true) || droitSurSalarie(*salarie, false)
                             : droitSurSalarie(*salarie, ouverture.consultation);
    if (!allowed)
        reportMissingRight();
    return allowed;
}

template <class Contexte>
void open(OuvertureSalarie ouverture, int ecran)
{
    if (!prepare(ouverture))
        return;
    if (ouverture.mode == ModeFiche::Modification && !ouverture.modal) {
        if (TMDIChildDeBase* ouverte = fenetreOuverteSur(ouverture.record))
            return ouverte->bringForward();
    }
    if (Reservation reservation = ReserveTraitement(traitementFicheSalarie))
        OuvreEcran(ecran, std::make_shared<Contexte>(ouverture, std::move(reservation)),
                   {.workspace = !ouverture.modal});
}

} // namespace

bool droitSurHistoriques(const F_SAL& salarie)
{
    return UFILED_FonctionAutorisee(DroitSalarie::Historiques, salarie.SA_Confidentialite);
}

TMDIChildDeBase* fenetreOuverteSur(RecordNumber record)
{
    for (TMyMDIChild* ecran : TMyMDIChild::openScreens()) {
        // Whichever module it shows, an explorer window knows its employee.
        const auto* fenetre = dynamic_cast<const FenetreSalarie*>(ecran->Contexte().parent());
        const auto* fiche = dynamic_cast<const FicheSalarie*>(&ecran->Contexte());
        if (fiche ? !fiche->creating() && fiche->position() == record
                  : fenetre && &fenetre->ecran() == ecran && fenetre->shows(record))
            return ecran;
    }
    return nullptr;
}

bool PageAutorisee(int commande)
{
    const int droit = rightOfPage(pageDeCommande(commande));
    return droit == 0 || UFILED_FonctionAutorisee(droit);
}

bool pagePresente(int commande)
{
    using namespace PageSalarie;
    const int page = pageDeCommande(commande);
    if ((page == BTP || historyOfPage(page) == TypeHistorique::BTP) &&
        !parametresPaie().PP_DossierBTP)
        return false;
    if (page == Prevoyance || page == Questionnaire || page == Competences)
        return hasExtensionPage(page);
    return isRecordPage(page) || findEmployeeModule(page);
}

void OuvreSalarieMulti(const OuvertureSalarie& ouverture)
{
    // The bar starts on the first page that the user may see, and there must be one.
    const bool anyPage = PageAutorisee(commandeDePage(PageSalarie::EtatCivil)) ||
                         (ouverture.commande != 0 && PageAutorisee(ouverture.commande));
    if (anyPage)
        return open<FenetreSalarie>(ouverture, EcranSalarieMulti);
    reportMissingRight();
}

void SAL_G_SaisitSalarie(const OuvertureSalarie& ouverture, int ecran)
{
    open<FicheSalarie>(ouverture, ecran != 0 ? ecran : EcranFicheClassique);
}

void SAL_G_IncrusteEcran(TMDIChildDeBase& hote, const OuvertureSalarie& ouverture, int ecran)
{
    const auto windowOf = [](TMDIChildDeBase* screen) {
        return screen
                   ? qobject_cast<QMdiSubWindow*>(static_cast<TMyMDIChild*>(screen)->parentWidget())
                   : nullptr;
    };
    const QPointer place = windowOf(&hote);
    const bool alreadyOpen = fenetreOuverteSur(ouverture.record);
    SAL_G_SaisitSalarie(ouverture, ecran);
    QMdiSubWindow* fiche = windowOf(fenetreOuverteSur(ouverture.record));
    if (alreadyOpen || !place || !fiche || place->isMaximized())
        return;
    fiche->showNormal();
    fiche->setGeometry({place->pos(), place->size().expandedTo(fiche->minimumSizeHint())});
}

void openFicheSalarie(const OuvertureSalarie& ouverture)
{
    if (ParametrePresent(u"/OLDFP"))
        SAL_G_SaisitSalarie(ouverture);
    else
        OuvreSalarieMulti(ouverture);
}

} // namespace ravo
