// What was decided for the whole installation when it was set up. It is kept in "<program>.INI" in
// the product folder; a setting that is not there has its usual value.
#pragma once

#include <QString>

namespace ravo {

// The assistant that greets a new user: once a company is open, or as the program starts.
enum class AssistantAccueil { Demarrage, Utilisateur };

AssistantAccueil assistantDeLInstallation();
[[nodiscard]] bool setAssistantDeLInstallation(AssistantAccueil assistant);

// With the portal, the program opens on a home page and shows the widgets.
bool modePortail();
[[nodiscard]] bool setModePortail(bool portail);
// The web site that the home page links to; empty when there is none.
QString adresseWebDuPortail();

} // namespace ravo
