#pragma once

// While the world stands still, its picture mostly does so too, and need not be drawn again with every tick.
//
// True when the main camera may show something else than at the last call. A moved view is no concern of this.
bool HasPictureChanged();
