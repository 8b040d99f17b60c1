// What a file registers by itself, so that no list has to name it:
//
//     const AtStartUp effectifs([] { registerReport(610, {.genre = 90, .ecran = 8900, ...}); });
//
// Its folder says `ravo_feature(SELF_REGISTERED)`: the linker then keeps files that nothing calls.
#pragma once

namespace ravo {

class AtStartUp {
public:
    using Action = void (*)();

    explicit AtStartUp(Action action);

    // Once, when the program registers its features. Those of one file run in its order.
    static void run();
};

} // namespace ravo
