// The assistant of the electronic declaration: it makes the file, checks it and sends it.
#pragma once

#include <functional>
#include <vector>

namespace ravo {

struct DeclarationDUCS;

// `controle` prints what is about to be declared.
void assisteDeclarationEDI(const std::vector<DeclarationDUCS>& declarations,
                           const std::function<void()>& controle);

void declareAssistantSamples();

} // namespace ravo
