/*
 * Points the game's sound directory at Sounds/ before the directories are read from the
 * configuration, hides what that reading prints, and keeps SDL's audio subsystem running from a
 * test's constructor to its destructor.
 */
#pragma once

#include <gtest/gtest.h>
#include <SDL3/SDL_init.h>

#include "tests/persistence/GameFolder.h"
#include "tests/sound/WaveBytes.h"

// A game with sounds, on a machine whose sound nobody hears.
class SoundTest : public testing::Test {
  protected:
    SoundTest() {
        game.Set(MachineConfig(), "Sounds Directory", "Sounds/");
        std::filesystem::create_directory("Sounds");
        testing::internal::CaptureStdout();
        DirectoryManager::ReadFromConfigurationFiles();
        testing::internal::GetCapturedStdout();
        SDL_InitSubSystem(SDL_INIT_AUDIO);
    }
    ~SoundTest() override { SDL_QuitSubSystem(SDL_INIT_AUDIO); }

    GameFolder game;
};
