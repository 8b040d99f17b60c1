// Decides which company is open, from the user's login to the end of his session. A company that
// does not open leaves him in the one he had.
#pragma once

#include "app/shell/company/notifications.h"
#include "app/shell/root/recent_companies.h"
#include "core/database/engine_errors.h"

#include <QObject>
#include <QPointer>

#include <functional>
#include <memory>

namespace ravo {

class CompanySession;
enum class FormatAncien;
class MainWindow;
class TMyMDIChild;

class RootWindow : public QObject {
public:
    // Once the events run, it opens the company of the command line or shows the welcome screen.
    explicit RootWindow(MainWindow& window);
    // Closes every screen without asking, then the company.
    ~RootWindow() override;

    // Null before the login.
    static RootWindow* instance();

    // The workspace holds no screen of the open company when any of these is called.
    bool ROOTUNIT_OuvreSociete(const QString& path);
    void ROOTUNIT_FermeSociete();
    void ROOTUNIT_CreeSociete();
    void chooseCompany();
    // Makes a company from one that the program's old version keeps.
    void takeOldCompany(FormatAncien format);
    // One that the welcome screen or the recent menu shows, and that may have moved since.
    void openListed(const QString& path);
    void openStandardPlan();
    // Goes back to the company that the user left for a plan, if any.
    void leavePlan();

    void manageCompanies();

    // Does the work with no company open, then goes back into the one that the user had.
    void horsSociete(const std::function<void()>& work);

    // From the moment that a company is left until the next one is open, or the same again.
    bool switching() const { return switching_; }

    RecentCompanies& recent() { return recent_; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // What it takes to go back into a company without asking anything.
    struct Visit {
        QString path;
        QString motDePasse;
    };

    Visit leave();
    bool enter(const Visit& visit);
    bool switchTo(const std::function<bool()>& open);
    void ROOTUNIT_SocieteLigneCommande();
    void companyChanged();
    void showWelcome();
    void centreWelcome();
    bool confirmQuit();

    MainWindow& window_;
    ScreenNotifications notifications_;
    std::unique_ptr<TQNErreurTirex> previousReporter_;
    RecentCompanies recent_;
    std::unique_ptr<CompanySession> company_;
    Visit beforePlan_;
    QPointer<TMyMDIChild> welcome_;
    bool switching_ = false;
    bool startCommandSent_ = false; // the first argument may name a command for the first company
};

// The screens that the user goes through after he has created a company: its parameters, the
// assistants. The company is open and whole.
void setCreationSteps(std::vector<std::function<void()>> steps);

} // namespace ravo
