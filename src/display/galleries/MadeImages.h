#pragma once

#include <string>
#include <vector>

class FilePath;

// Images that scripts have made, in the game's folder of images: photographs, and sprite files that agents saved. A
// list that lies there as well tells them from the game's own, which no script may write over or take away.

// For a name without ending: true unless it belongs to an image of the game, in whatever form.
bool IsFreeForScripts(const std::string& name);
// Why it is not.
std::string DescribeOwnImage(const std::string& name);
bool IsMadeImage(const std::string& path);
void RememberMadeImage(const std::string& path);
// The files of that name, without ending, in the forms in which photographs are taken: the one that is shown first.
std::vector<FilePath> FindPhotographs(const std::string& name);

// For games that have been played before there was a list. Where nothing says which images are the game's own, what may
// be a photograph is taken for one.
bool HasListOfMadeImages();
void StartListOfMadeImages(bool hasBeenPlayed);
