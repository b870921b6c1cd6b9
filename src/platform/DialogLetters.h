#pragma once

#include <string>

struct SDL_Renderer;

namespace platform {

// Draws a line of text in the renderer's colour, each character in a cell of DialogLayout's size: ASCII as SDL draws
// it, and what else stands in catalogues (Windows-1252) by marks and drawings of our own. Leaves the given scale set.
void DrawLetters(SDL_Renderer* renderer, float scale, int x, int y, const std::string& text);

}  // namespace platform
