#include "app/shell/program.h"

#include "app/shell/features.h"
#include "app/shell/home/greeting.h"
#include "app/shell/main_window.h"
#include "app/shell/root/root_window.h"
#include "app/shell/start/delivered_plans.h"
#include "app/shell/start/login_screen.h"

namespace ravo {

Program::Program()
{
    registerFeatures();
}

Program::~Program() = default;

bool Program::start()
{
    if (!workstation_.admit(UserSession::openFromCommandLine()) &&
        !workstation_.admit(OPUT_IdentifieUtilisateur()))
        return false;
    installDeliveredPlans();
    accueilleUtilisateur(AssistantAccueil::Utilisateur);
    window_ = std::make_unique<MainWindow>();
    root_ = std::make_unique<RootWindow>(*window_);
    window_->showMaximized();
    return true;
}

} // namespace ravo
