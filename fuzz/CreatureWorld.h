#pragma once

#include "creature/body/SkeletalCreature.h"

// That a creature from a stranger may take, in megabytes.
constexpr size_t mostMemory = 200;

// A world with one long room, for creatures of a game with small files of its own. Nothing happens when it is there.
void PrepareCreatureWorld();
// With the genes of the sample game's creatures.
std::string GetMeadlingPath();
AgentHandle MakePlainCreature();
// Alive, and on the ground.
AgentHandle MakeSkeleton();
// In the same place, whatever was in it before.
void PlaceCreature(const AgentHandle& creature);
// Some ticks. What the creature raises would end the program: it is not caught.
void LetLive(const AgentHandle& creature);
// Their genomes and histories, as if nobody had ever lived here.
void ForgetCreatures();
void WriteGameFile(const std::string& name, const std::string& bytes);
