/*
 * Registers UIGenerative, so that archives can create such parts by name.
 */
#include "agents/parts/UIGenerative.h"

#include "persistence/PersistentObjectFactory.h"

namespace {

const RegisterPersistent<UIGenerative> registration("UIGenerative");

}  // namespace
