// Whom a question is asked about, and what kind of answer it takes.
#pragma once

namespace ravo {

// QUEST_NatureDeLaQuestion; code table 318 names nature n under code n + 1.
namespace NatureQuestion {
enum : int { Societe = 0, Assistant = 1, Toutes = 10, Salarie = 11, Bulletin = 12 };
} // namespace NatureQuestion

// QUEST_TypeDeLaQuestion; the same with table 320. Rubrique and Constante have no answer of their
// own on file.
namespace TypeReponse {
enum : int { Choix, NonOui, Valeur, Date, Rubrique, Constante, Texte };
} // namespace TypeReponse

} // namespace ravo
