#include "app/App.h"

// Without sound managers the engine is silent.
void App::SetUpSound() {}
