#pragma once

// A sound server that ends takes SDL's audio with it for good, also when it is started again. Main thread.

// SDL has told that an output is gone.
void NoteLostSoundOutput();
// Several times a second: brings sound back once there is a server again.
void RecoverSound();
