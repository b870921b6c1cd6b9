/*
 * Sets out the options of user.cfg as rows of text and hands them over for the HTML documentation
 * while the program starts. Every cell is a string, numbers included, so the compiler checks
 * neither a default nor a type against the code that reads the option. userSettings is built
 * first, and the initialiser of isRegistered then passes it to RegisterDocumentationTable, so no
 * other code has to ask for it. Both names are local to this source file, and that one call is the
 * table's only way out.
 */
#include "script/language/HtmlDocumentation.h"

// What stands in user.cfg. The defaults are written for its readers: the engine takes none from here.
namespace {

// The first row holds the title alone and the second the column headings; each later row needs
// four cells in the order of those headings. The compiler joins adjacent literals, so a broken
// sentence must carry its space at the break, and a comma lost between two cells merges them
// without an error. A name cell written @UserShaders@ is what @#UserShaders@ refers to, so both
// must change together. Defaults in parentheses, such as (auto), describe a state and are not
// values to type. Bitmask defaults are sums: 33 for FlightRecorderMask is 32 + 1, packages and
// network plus errors.
const DocumentationTable userSettings = {
    {"User Configuration (user.cfg)"},
    {"Option", "Type", "Default", "Description"},
    {"Renderer", "String", "auto",
     "Which display backend to use: <b>auto</b> tries the GPU renderer (Direct3D 12 / Vulkan / Metal) and falls back "
     "to the SDL_Render backend when no GPU device can be created; <b>gpu</b> forces the GPU renderer with no "
     "fallback; <b>sdl</b> forces the SDL_Render backend (the compatibility fallback for old GPUs and VMs without 3D "
     "acceleration)."},
    {"GPURendering", "Integer", "1",
     "Only affects the SDL_Render backend: 1 uses a hardware-accelerated SDL renderer, 0 forces SDL's software "
     "renderer.  Ignored by the GPU backend."},
    {"DisplayScale", "Float", "1.0",
     "Whole-window display scale: the world is rendered at window-size divided by this and stretched up by the GPU."},
    {"ScaleMethod", "String", "pixelart",
     "Filter for world content drawn at a non-native scale: <b>nearest</b>, <b>linear</b> or <b>pixelart</b>"},
    {"FullQualityZoom", "Integer", "1",
     "When 1 (default), zooming renders the world at full window resolution so sprites scaled down with @#SCLE@ (or "
     "drawn from higher-resolution art) show their full detail as you zoom in.  When zooming out, large sprites and "
     "backgrounds will 'shimmer' less.  Set to 0 to render the zoomed world at the lower per-zoom resolution and "
     "upscale it (faster and less memory on weak GPUs).  Used only by the GPU renderer. The SDL_Render fallback always "
     "upscales the lower per-zoom snapshot."},
    {"Dithering", "Integer", "1",
     "1 keeps the original artwork's checkerboard fake-translucency; 0 converts it to an alpha. This is a best effort "
     "auto-detect of checkerboards and may not detect everything. NOTE: This may have a slight impact on performance."},
    {"Defringe", "Integer", "0",
     "0 (default) draws 16-bit sprites exactly as stored. 1 attempts to remove the irregular black border around some "
     "sprites."},
    {"InterfaceScale", "Float", "1.0",
     "Scale for the floating interface layer, independent of the world zoom.  e.g. 2.0 keeps the GUI legible on a "
     "high-resolution display."},
    {"@UserShaders@", "Integer", "1",
     "When 1 (default), custom fragment shaders attached with @#SHDR@ (agents) or @#SHDM@ (metaroom backgrounds) are "
     "compiled and drawn on the GPU renderer.  Set to 0 to ignore them (agents and backgrounds draw plain).  Ignored "
     "by the SDL_Render backend, which never draws user shaders."},
    {"InterfaceMinimumWidth", "Integer", "800",
     "The least that @#WNDW@ tells when a metaroom is narrower than the window, in pixels of the interface layer.  It "
     "is never more than the window has."},
    {"InterfaceMinimumHeight", "Integer", "600", "The same for @#WNDH@."},
    {"FullScreen", "Integer", "1", "Start the engine full screen (1) or windowed (0)."},
    {"FullscreenResolution", "String", "(desktop)",
     "The full-screen mode to use, e.g. \"1920x1080\".  If the display has none of that size, the desktop's is used."},
    {"LockResolution", "Integer", "0",
     "When non-zero, keep the fixed design resolution and letterbox it into the window on resize, so UI scripts that "
     "hardcode screen coordinates stay correct."},
    {"VSync", "Integer", "1",
     "When non-zero, synchronise to the display's refresh rate. On by default; set to 0 to render unsynced and risk "
     "tearing."},
    {"MaxFPS", "Integer", "0",
     "Caps the render/camera frame rate. 0 means render as fast as VSync allows. Set to the tick rate (20) to restore "
     "the classic rendering rate."},
    {"TextureEvictionTimeout", "Integer", "120",
     "Frees the GPU texture for any sprite not drawn for this many seconds. 0 disables eviction (textures are kept "
     "until their gallery unloads)."},
    {"AtlasMaxPages", "Integer", "16",
     "GPU backend only: the maximum number of 2048x2048 sprite atlas pages (about 16 MiB each) the renderer keeps "
     "resident.  Raise it on a GPU with plenty of VRAM to avoid atlas thrashing in scenes with many distinct sprites; "
     "lower it to cap atlas memory."},
    {"MaxZoomSurfaceMiB", "Integer", "0",
     "Maximum (in MiB) size of a single offscreen texture used when zooming the world out. A bigger max lets you zoom "
     "further out on large/high-resolution windows.  0 (default) sizes it automatically from detected GPU memory."},
    {"WarnSoftwareRendering", "Integer", "1",
     "When non-zero, pop a warning at startup if no hardware GPU was found and the engine has fallen back to a "
     "software GPU device or to the older SDL_Render backend.  Set to 0 to suppress it."},
    {"Icon", "String", "(none)", "Path to a custom window-icon image."},
    {"RememberWindowGeometry", "Integer", "1",
     "When 1, save and restore normal window position and size. Set to 0 to delete the saved WindowGeometry settings "
     "and prevent them from being written again."},
    {"WindowGeometryX", "Integer", "(auto)", "Saved normal-window client-area X position in SDL window coordinates."},
    {"WindowGeometryY", "Integer", "(auto)", "Saved normal-window client-area Y position in SDL window coordinates."},
    {"WindowGeometryWidth", "Integer", "(auto)", "Saved normal-window client-area width in SDL window coordinates."},
    {"WindowGeometryHeight", "Integer", "(auto)", "Saved normal-window client-area height in SDL window coordinates."},
    {"WindowGeometryDisplayName", "String", "(auto)", "Name of the display on which window geometry was saved."},
    {"WindowGeometryDisplayX", "Integer", "(auto)",
     "Saved usable-area X position of the display associated with WindowGeometryX."},
    {"WindowGeometryDisplayY", "Integer", "(auto)",
     "Saved usable-area Y position of the display associated with WindowGeometryY."},
    {"WindowGeometryDisplayWidth", "Integer", "(auto)",
     "Saved usable width of the display associated with WindowGeometryWidth."},
    {"WindowGeometryDisplayHeight", "Integer", "(auto)",
     "Saved usable height of the display associated with WindowGeometryHeight."},
    {"AllowBackgroundThrottle", "Integer", "0",
     "When 0 (default) the engine keeps running at full speed even when its window is hidden or covered, so the world "
     "keeps simulating and audio keeps playing.  Set to 1 to let the OS throttle the engine while it is in the "
     "background to save power (on macOS this re-enables App Nap).  No effect on platforms without OS background "
     "throttling."},
    {"CRT", "Integer", "0", "CRT monitor overlay: 0 off, 1 on. NOTE: This may have a slight impact on performance."},
    {"CRTScanlines", "Float", "0.22", "Darkness of the gap between scanlines (0..1)."},
    {"CRTMask", "Float", "0.10", "Aperture-grille channel dimming (0..1)."},
    {"CRTVignette", "Float", "0.16", "Radial edge darkening (0..1)."},
    {"CRTGain", "Float", "(auto)",
     "Brightness gain that offsets the average light the mask removes (0..1).  Derived from the other CRT strengths "
     "unless set explicitly."},
    {"FullscreenShaders", "Integer", "1",
     "When 1 (default), custom fragment shaders attached with @#SHDF@ run as a fullscreen post-process over the "
     "finished frame on the GPU renderer.  Set to 0 to ignore them while leaving @#SHDR@/@#SHDM@ working.  "
     "@#UserShaders@ turns off everything, including fullscreen shaders."},
    {"FullscreenShaderLimit", "Integer", "10",
     "The maximum number of active @#SHDF@ passes run in a single frame, applied in plane order.  You can safely raise "
     "this limit if your GPU can handle it."},
    {"WASDScrolling", "Integer", "0",
     "Scroll the view with the W/A/S/D keys instead of the arrow keys.  See also the @#engine_wasd_scrolling@ ZURE "
     "variable."},
    {"ScrollKeyLeft", "Integer", "(arrows)",
     "Override the key used to scroll left, as a virtual key code (the same numbering @#KEYD@ and the key down script "
     "take, so 65 is 'A' and 37 is the left arrow).  See also ScrollKeyRight, ScrollKeyUp and ScrollKeyDown."},
    {"ScrollKeyRight", "Integer", "(arrows)", "Override the key used to scroll right (virtual key code)."},
    {"ScrollKeyUp", "Integer", "(arrows)", "Override the key used to scroll up (virtual key code)."},
    {"ScrollKeyDown", "Integer", "(arrows)", "Override the key used to scroll down (virtual key code)."},
    {"ZoomKeyIn", "Integer", "(plus)",
     "Override the key which zooms the world in while the zoom modifier (Control, or Command on macOS) is held.  This "
     "value is a virtual key code. Set to 0 to disable the zoom in key and make all of the default keys available to "
     "ZELK scripts."},
    {"ZoomKeyOut", "Integer", "(minus)",
     "Override the key which zooms the world out (virtual key code).  Set to 0 to disable it."},
    {"ZoomKeyReset", "Integer", "(zero)",
     "Override the key which resets the world zoom.  This value is a virtual key code.  Set to 0 to disable."},
    {"SpeedKeyFaster", "Integer", "(page up)",
     "Virtual key code for increasing game speed (@#WSPD@) while Control is held (Control or Command on macOS).  Each "
     "press selects the next speed: 0.25x, 0.5x, 0.67x, 1x, 1.25x, 2x, 2.5x, 5x or 10x.  Set to 0 to disable the "
     "shortcut and pass key presses to ZELK scripts."},
    {"SpeedKeySlower", "Integer", "(page down)",
     "Virtual key code for decreasing game speed while Control is held (Control or Command on macOS).  Uses the same "
     "speeds as SpeedKeyFaster.  Set to 0 to disable the shortcut."},
    {"SpeedKeyReset", "Integer", "(home)",
     "Virtual key code for restoring normal game speed while Control is held (Control or Command on macOS).  Set to 0 "
     "to disable the shortcut."},
    {"WindowedEdgeScrolling", "Integer", "0",
     "Enable screen-edge nudge scrolling while in windowed mode (it is always available in full screen)."},
    {"ScreenTransitions", "Integer", "1",
     "When 1 (default), a room change plays the effect the script asked for in @#META@, @#BKGD@ or @#TRCK@.  Set to 0 "
     "to cut straight to the new room instead."},
    {"ScreenTransitionTime", "Integer", "150",
     "How long one phase of a room change effect runs, in milliseconds.  The two phase effects (flip and fade) take "
     "twice this."},
    {"DisableSound", "Integer", "0", "When non-zero, disable all audio output."},
    {"InitialVolume", "Integer", "100", "Startup volume as a percentage of maximum (e.g. 50 = 50%)."},
    {"@MusicMoodTracking@", "Integer", "7",
     "Bitfield selecting what the generated (MNG) music reacts to.  Bit 0 (1) tracks the creatures' mood, bit 1 (2) "
     "their fear, and bit 2 (4) the @#THRT@ of agents on screen.  Fear and agent threat both set the music's threat "
     "level, which follows whichever is higher.  7 = all three (default), 3 = mood and fear only (the original engine "
     "behavior), 0 = none.  The per-world @#engine_music_mood@ game variable overrides this."},
    {"OffScreenSounds", "Float", "1.0",
     "How far past the edge of the view an agent can still be heard.  Its sound fades the farther it gets from the "
     "camera and stops at this distance.  1 (default) = one screen, 0.5 = similar to Saltmere, 2 = two screens.  0 = "
     "only agents on screen are heard."},
    {"ZoomSounds", "Integer", "2",
     "How zooming the world changes agent sounds.  When 2 (default), zooming out fades every agent sound as though the "
     "camera had moved away. With the default <b>OffScreenSounds</b> range of 1, zooming out to half size or smaller "
     "silences sounds completely (a range of 2 makes that a third).  When 1, you hear all the same sounds you would if "
     "you were not zoomed at all.  When 0, what you hear follows the zoomed view (e.g. you hear what you see and "
     "agents just off zoom are faded)."},
    {"ResumeSounds", "Integer", "1",
     "When 1 (default), a looping sound (@#SNDL@) that goes out of earshot will, when back in earshot, continue from "
     "where it logically would have been if it had never left earshot."},
    {"ClassicCAEmission", "Integer", "0",
     "Restore the original cellular-automata emission behavior (rooms revisited and compounded) instead of the "
     "optimised single-visit version."},
    {"CompatibleSaves", "Integer", "0",
     "Save worlds in a format that the original game engine can open.  Lantern Edition features are removed from the "
     "saved world.  Some worlds, including worlds with wrapping metarooms, cannot be converted.  Creature exports use "
     "<b>CompatibleExports</b> instead."},
    {"CompatibleExports", "Integer", "0",
     "When 0 (default), creatures use the normal <b>.creature</b> format unless they use Lantern Edition features, in "
     "which case they use <b>.lxcreature</b>.  Set to 1 to always make <b>.creature</b> files for the original engine "
     "and remove Lantern Edition features from the exported creature.  @#PRAY EXPV@ does this for one export, and "
     "creatures sent through the warp always use the original format."},
    {"UseOffsetChemicalMutations", "Integer", "1",
     "1 uses the offset chemical-mutation process; set to 0 to restore the original mutation behaviour."},
    {"PreventCrossSpeciesAppearanceMutations", "Integer", "0",
     "When non-zero, breeding will not let random mutation flip the genus (species) byte of a creature's appearance "
     "genes, so offspring keep the head, arms, tail and other body part sprites of their own species instead of "
     "occasionally inheriting another species'.  Only random mutation of that byte is blocked. Deliberately crafted "
     "cross-species genomes still work."},
    {"PreventGorf", "Integer", "1",
     "When 1 (default), mutations will not be able to change a lobe's name or tissue id or the source and destination "
     "lobes of a tract.  Set to 0 to restore the original destructive behavior."},
    {"PreventVariantMutations", "Integer", "1",
     "When 1 (default), a gene's behavior variant is inherited as-is instead of mutating.  Genes deliberately tagged "
     "for a variant keep their tag.  Set to 0 to restore the original behavior where mutation can tag a gene with a "
     "variant and effectively silence it if a creature didn't get randomly assigned the mutated variant."},
    {"ItOverrideScripts", "Integer", "1",
     "When 1 (default), a creature acting on an agent first runs the agent's script for that action.  Set to 0 to "
     "always run the creature's script (the behavior of the original engine.)"},
    {"ReplaceUpdatedAssets", "Integer", "1",
     "When 1 (default), reinstalling an agent replaces files installed by an older copy.  Most changes appear "
     "immediately: sprites can change frame count, layout or image format; backgrounds can change size or tile layout; "
     "and fonts, breed sprites, ATT files, clothing overlays and user shaders are refreshed.  If a sprite or "
     "background is in use and cannot be updated safely, the new file is installed the next time the engine starts.  "
     "Set to 0 to keep files that are already installed."},
    {"CAComparisonMode", "Integer", "0",
     "Debugging: when non-zero, log a comparison between the classic and optimized CA implementations. NOTE: This may "
     "be removed in future versions. WARNING: This will cause performance to drop."},
    {"Port", "Integer", "20001", "Not used."},
    {"PortSecurity", "Integer", "1", "Not used."},
    {"Language", "String", "en",
     "Language id used for localised text (also read from a dedicated language config file when present)."},
    {"LanguageCLibrary", "String", "(English)", "A locale such as de_DE.utf8, for the names in @#RTIF@."},
    {"FlightRecorderMask", "Integer", "33",
     "Bitmask selecting which categories the flight recorder logs: 1 errors, 16 shutdown, 32 packages and network, 64 "
     "start-up."},
    {"Default Background", "String", "(per game)", "Gallery name of the splash background image shown at startup."},
    {"Default Munge", "String", "(per game)", "MNG music file played at startup."},
    {"SplitDirectory", "Integer", "(auto)",
     "Force a \"split install\" (1) or force it off (0), keeping user data (worlds, creatures) under the user's "
     "Documents folder, or in ~/.local/share/quillarks where there is none.  When unset, the engine auto-detects: it "
     "splits if an existing world library is already present there, or if the install directory isn't writable."},
};

// The variable exists for its initialiser: the comma operator makes the call, drops its result and
// yields true, whatever the call returns. An initialiser with side effects must be kept even
// though nothing reads the variable. It has to stay below userSettings, because objects in one
// source file are initialised from top to bottom and the table must be complete when it is passed.
// Between source files that order is not fixed, so nothing may rely on this table being registered
// before or after another file's. In a static library the linker may drop an object file that
// nothing refers to, and the registration with it.
const bool isRegistered = (RegisterDocumentationTable(userSettings), true);

}  // namespace
