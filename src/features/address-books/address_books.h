// The address books: a list by first letter, and the cards.
#pragma once

namespace ravo {

void CARNETA_OuvreCarnets();
void registerAddressBooks();

} // namespace ravo
