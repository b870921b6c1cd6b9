#pragma once

#include <set>
#include <string>

// The files whose new version waits for the next start, because the old one is in use. Scripts that install something
// tell the user about those that they have added.
std::set<std::string>& GetDeferredAssetSet();
void ClearDeferredAssetSet();
