/*
 * Describes commands for sound and music, script timing and locking, output streams, game speed
 * and built-in help, as rows of constant data in one table. The numbers rise through the table but
 * have gaps, so a row's number is not its position in the array, and code must not index the array
 * with it. Rows marked LXOnly belong to one edition; the others leave out that last field and take
 * its default. Many entries work as pairs or chains that their help texts tie together, such as
 * INST with SLOW, LOCK with UNLK, and SNDC or SNDL with STPC, FADE and SNDW.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// VOLM takes other parameters in one dialect: see LanguageAssembly.cpp.
constexpr CommandDescription words[] = {
    {34, "INST", "", "", Scripts,
     "The commands that follow run in an instant: all of them within one tick, without being interrupted by the "
     "scheduler.  This lasts until @#SLOW@, or until a command that waits, such as @#WAIT@ or @#OVER@, which also "
     "gives up the rest of the script's time.  Use it to set up an agent before anybody sees it half made."},
    {35, "SLOW", "", "", Scripts,
     "Ends the state begun by @#INST@, so that the script shares its time with others again."},
    {37, "WAIT", "i", "ticks", Scripts,
     "Blocks the script for the given number of ticks.  This does an implicit @#SLOW@."},
    {57, "RMSC", "iis", "x y track_name", Sounds,
     "Sets the music track of the room at the given world coordinates.  It overrides the track of the metaroom, see "
     "@#MMSC@.  An empty name removes it again."},
    {58, "RCLR", "ii", "x y", Sounds,
     "Names the track of the room at the given world coordinates \"none\": what plays goes on, and the metaroom's "
     "track doesn't come back.  To have that again give @#RMSC@ an empty name."},
    {59, "SNDE", "s", "sound_file", Sounds,
     "Plays a sound effect once, as if it came from the place of @#TARG@.  Give the name of a file in the Sounds "
     "directory without its extension.  The volume and panning stay as they were at the beginning; use @#SNDC@ if they "
     "should follow the agent."},
    {60, "SNDQ", "si", "sound_file delay", Sounds, "As @#SNDE@, but plays the sound after a delay in ticks."},
    {61, "SNDC", "s", "sound_file", Sounds,
     "Plays a controlled sound once from @#TARG@.  Its volume and panning follow the agent while it plays.  An agent "
     "has one controlled sound at a time, so a new one fades out the one before.  See also @#SNDL@, @#STPC@ and "
     "@#FADE@."},
    {62, "SNDL", "s", "sound_file", Sounds,
     "As @#SNDC@, but the sound is looped: it plays again and again until @#STPC@ or @#FADE@."},
    {63, "STPC", "", "", Sounds, "Stops the controlled sound of @#TARG@ at once.  See @#SNDC@."},
    {64, "FADE", "", "", Sounds, "Fades out the controlled sound of @#TARG@.  See @#SNDC@."},
    {65, "SNDW", "", "", Sounds,
     "Waits until the controlled sound of @#TARG@, started with @#SNDC@ or @#SNDL@, has finished.  A looped sound "
     "blocks the script until some other script uses @#STPC@ or @#FADE@.",
     LXOnly},
    {75, "OUTS", "s", "text", Files,
     "Sends a string to the output stream.<p>A script that just runs in the game has no output stream, and nothing "
     "happens: use @#DBG: OUTS@ there.  When an outside program injects the command, the text goes back to it.  Within "
     "a @#ZELK@ command it becomes part of the string that ZELK returns.  @#FILE OOPE@ points the stream at a journal "
     "file."},
    {76, "OUTX", "s", "text", Files,
     "Sends a string to the output stream, as @#OUTS@, but turns characters such as new lines and quotes into escapes "
     "(\\n, \\\") and puts the whole string in quotes.  Useful for writing files that scripts or the catalogue will "
     "read."},
    {77, "OUTV", "d", "value", Files,
     "Sends an integer or float to the output stream as a decimal string.  See @#OUTS@."},
    {78, "OUTM", "m", "value", Files, "Sends a value of any type, lists included, to the output stream.  See @#OUTS@.",
     LXOnly},
    {83, "SCRX", "iiii", "family genus species event", Scripts, "Remove specified script from the scriptorium."},
    {84, "LOCK", "", "", Scripts,
     "Stops the current script being interrupted until @#UNLK@.  Normally a new event for the agent aborts the script "
     "that is running, unless it is just the timer.  Messages and events that come meanwhile are lost, also those that "
     "come only once, such as Net Online (see @#Script Numbers@).  A script that this one starts with @#CALL@ isn't "
     "locked."},
    {85, "UNLK", "", "", Scripts, "Ends a section of script begun by @#LOCK@."},
    {115, "MIDI", "s", "midi_file", Sounds,
     "Plays a MIDI file from the Sounds directory.  Give its name without extension.  An empty string stops the MIDI "
     "player."},
    {157, "MCLR", "ii", "x y", Sounds,
     "Names the track of the metaroom at the given world coordinates \"none\": what plays goes on.  To have silence "
     "give @#MMSC@ the name \"Silence\"."},
    {158, "MMSC", "iis", "x y track_name", Sounds,
     "Sets the music track of the metaroom at the given world coordinates.  The name is that of a track in the game's "
     "music file, or file\\\\track for one in another file; \"Silence\" is none.  Single rooms can have their own, see "
     "@#RMSC@.  An empty name removes it again, and what plays goes on."},
    {168, "VOLM", "ii", "channel volume", Sounds,
     "Sets the overall volume of the sound effects (channel 0), the MIDI (channel 1) or the generated music (channel "
     "2).  Values range from -10000 (silent) to 0 (loudest)."},
    {169, "VOLU", "i", "volume", Sounds,
     "Makes every sound that @#TARG@ plays quieter: those of @#SNDE@, @#SNDQ@, @#SNDC@ and @#SNDL@, and its speech.  "
     "Values range from -10000 (silent) to 0 (the default).  It is added to how much quieter the distance makes the "
     "sound.  A controlled sound that is playing follows the new value; sounds from @#SNDE@ and @#SNDQ@ keep the one "
     "they began with.",
     LXOnly},
    {170, "THRT", "i", "threat", Sounds,
     "Sets how threatening @#TARG@ is to a creature, from 0 (the default) to 255.  The music listens to this.  Its "
     "threat level follows the average threat of the agents on screen that have one, or the average fear of the "
     "selectable creatures on screen if that is higher.<p>To make the music ignore it, clear bit 2 (value 4) of the "
     "option MusicMoodTracking in user.cfg, or of the game variable @#engine_music_mood@.",
     LXOnly},
    {171, "SNDR", "f", "range", Sounds,
     "Sets how far the sounds of @#TARG@ carry, as a multiple of the usual range, which is the option OffScreenSounds "
     "in user.cfg.  1 is the default, 2 twice as far and 0.25 a quarter.  With 0 they are heard only while the agent "
     "is in view.  A controlled sound that is playing adopts the new range.  If OffScreenSounds is 0 only agents on "
     "screen are ever heard, and this command has no effect.",
     LXOnly},
    {177, "STPT", "", "", Scripts, "Stops any script which is running in @#TARG@.  Compare @#STOP@."},
    {189, "WPAU", "i", "paused", Time,
     "Stops the ticks of the world with 1, and starts them again with 0.  While they are stopped, days, seasons and "
     "years don't pass, and delayed messages, CAs and some sound effects pause as well.  Agents go on; use @#PAUS@ to "
     "freeze them."},
    {201, "VOIS", "s", "voice_name", Sounds,
     "Sets the @#TARG@ agent's voice to the specified value. The voice name must be valid in the catalogue. If it "
     "fails, then \"DefaultVoice\" will be reloaded.  Use @#SEZZ@ to actually say something."},
    {202, "VOIC", "iii", "genus gender age", Sounds,
     "This sets the @#TARG@ agent's voice to the specified creature voice, using standard cascade techniques to select "
     "the nearest match.  On failure, \"DefaultVoice\" will be reloaded.  Use @#SEZZ@ to actually say something."},
    {204, "SEZZ", "s", "text", Sounds,
     "Makes the @#TARG@ agent speak the specified text with voice as set by @#VOIS@ or @#VOIC@. If @#TARG@ is a "
     "creature then it will be spoken properly (speech bubble et al)."},
    {219, "STRK", "is", "latency track", Sounds,
     "This triggers the music track specified, which is named as for @#MMSC@. The track will play for at least latency "
     "seconds before being overridden by room or metaroom music."},
    {227, "MANN", "s", "command", Debug, "Outputs help on the given command to the output stream."},
    {228, "HELP", "", "", Debug, "Lists all command names to the output stream."},
    {229, "APRO", "s", "search_text", Debug, "Lists all command names whose help contains the text."},
    {230, "MEMX", "", "", Debug,
     "Sends information about the memory of the computer to the output stream.  In order, these are memory load (as a "
     "percentage), total physical, available physical, total page file, available page file, total virtual and "
     "available virtual memory, with commas between them."},
    {253, "BANG", "", "", Debug,
     "Meant to cause a division by zero in the processor, to test how errors are handled.  It is accepted for the sake "
     "of old scripts, and has no effect."},
    {254, "BUZZ", "i", "interval", Time,
     "Sets the ideal interval between two ticks in milliseconds.  The default is 50.  The engine never ticks faster "
     "than this, but it can be slower when there is too much to do; @#RACE@ tells how long a tick really takes.  To "
     "change the speed of the game use @#WSPD@."},
    {255, "WSPD", "i", "interval", Time,
     "Sets the speed of the game relative to 50: with 25 it runs twice as fast, with 100 at half the speed, and 0 "
     "restores the normal speed.  The interval between two ticks is @#BUZZ@ times WSPD / 50 milliseconds.  Music keeps "
     "to real time.<p>The user can change the speed with Control+Page Up and Control+Page Down and restore it with "
     "Control+Home (with Command instead of Control on macOS).",
     LXOnly},
    {272, "WEBB", "s", "http_url", Files,
     "Opens an address in the user's web browser.  Give only the domain and path, such as \"example.com/page.html\": "
     "the engine puts \"http://\" in front, so that no program can be launched this way."},
    {283, "JECT", "si", "zlk_file flags", Scripts,
     "Injects a file of scripts from the bootstrap directory.  All folders in it are searched for the name, but "
     "neither the directory itself nor the folders within them.  The name must include the extension; upper and lower "
     "case letters are the same.<p>Add up the flags for what you want, it is done in this order:<br>1 - run the remove "
     "script<br>2 - install the event scripts<br>4 - run the install script<p>So 7 removes the agent and installs it "
     "afresh.  Errors and output go to the current output stream, see @#OUTS@.  A file that isn't there gives no "
     "error."},
};

}  // namespace

// The help texts are also data for scripts: MANN prints one and APRO searches them, so a changed
// wording changes what a search finds. Escapes are resolved by C++ first, so the four backslashes
// in the text of MMSC reach the reader as two. Two entries hold arithmetic that must stay in step
// with the engine. With BUZZ at 50, WSPD 25 gives 50 * 25 / 50 = 25 milliseconds between ticks and
// 100 gives 100, while 0 is an exception that means normal speed. The flags of JECT are added, so
// 5 runs the remove script and then the install script, without installing event scripts.
constinit const WordTable theSoundAndFileWords = words;
