"""One engine with a game folder of its own: started, asked through its request channel, ended."""
import asyncio
import contextlib
import fcntl
import mmap
import os
import pathlib
import re
import resource
import shutil
import signal
import struct
import subprocess

MEMORY_LIMIT = 4 << 30  # of addresses; an engine at work uses a fraction of them
TIME_LIMIT = 300  # seconds for one answer, also on a busy machine
REPORT_LINES = 15  # of what an engine says about its end

# The block of the request channel: result code and size of the reply, then, further on, the text.
RESULT, TEXT = 8, 24
CONTROLS = struct.Struct("<QIiff16s")  # as in controls.cpp

# It draws only when it is asked something, and always equally often.
SETTINGS = ("FullScreen 0\nSplitDirectory 0\nRenderer sdl\nWarnSoftwareRendering 0\nRememberWindowGeometry 0\n"
            "ScreenTransitions 0\nMaxFPS 1\n")

# The game stands still from its first tick on, and goes on only by DBG: TOCK.
STANDSTILL = "dbg: paws"


class EngineEnded(Exception):
    pass


def compile_library(folder):
    """Compiles what is loaded into every engine."""
    library = folder / "controls.so"
    source = pathlib.Path(__file__).with_name("controls.cpp")
    flags = subprocess.run(["pkg-config", "--cflags", "sdl3"], check=True, capture_output=True, text=True).stdout.split()
    subprocess.run([os.environ.get("CXX", "c++"), "-std=c++20", "-shared", "-fPIC", "-O1", *flags, "-o", library, source],
                   check=True)
    return library


def has_sanitizers(build):
    cache = build / "CMakeCache.txt"
    return cache.exists() and "LANTERN_SANITIZE:BOOL=ON" in cache.read_text()


class Engine:
    """Used by `with`. Everything that the engine writes lies in `folder`, which goes at the end."""

    def __init__(self, folder, game, library):
        self.folder, self.game, self.library = folder, folder / "game", library
        self.process, self.channel = None, []
        shutil.copytree(game, self.game, symlinks=True)
        (self.game / "user.cfg").write_text(SETTINGS)
        (self.game / "Bootstrap/000 Switcher/start.zlk").write_text(STANDSTILL)
        self.places = {name: folder / name for name in ("HOME", "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME", "XDG_DATA_HOME")}
        for place in self.places.values():
            place.mkdir(mode=0o700)
        (folder / "errors").touch()
        self.errors = (folder / "errors").open("rb")
        (folder / "controls").write_bytes(bytes(CONTROLS.size))
        with (folder / "controls").open("r+b") as file:
            self.controls = mmap.mmap(file.fileno(), CONTROLS.size)
        self.milliseconds = 1000
        self.mouse = 400, 300
        self.set_controls()

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.disconnect()
        if self.process:
            with contextlib.suppress(ProcessLookupError):
                os.killpg(self.process.pid, signal.SIGKILL)
            self.process.wait()
        self.errors.close()
        shutil.rmtree(self.folder)

    def set_controls(self, event=0, button=0, text=""):
        """What the clock shows, where the mouse is, and what it or a key does next."""
        CONTROLS.pack_into(self.controls, 0, self.milliseconds * 1_000_000, event, button, *self.mouse, text.encode())

    async def start(self, build):
        kept = {name: value for name, value in os.environ.items()
                if not name.startswith(("OZM_", "XDG_", "SDL_", "DISPLAY", "WAYLAND_"))}
        with (self.folder / "errors").open("ab") as errors:
            self.process = subprocess.Popen(
                [build / "lantern"], cwd=self.game, start_new_session=True,
                stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, stderr=errors,
                env={**kept, **self.places, "TZ": "UTC", "LD_PRELOAD": self.library, "OZM_UNATTENDED": "1",
                     "SDL_VIDEO_DRIVER": "offscreen", "SDL_AUDIO_DRIVER": "dummy",
                     # Sanitizers want to be loaded first.
                     "ASAN_OPTIONS": "verify_asan_link_order=0:detect_leaks=0"})
        # They also take more addresses than any limit allows.
        if not has_sanitizers(build):
            resource.prlimit(self.process.pid, resource.RLIMIT_AS, (MEMORY_LIMIT, MEMORY_LIMIT))
        async with asyncio.timeout(TIME_LIMIT):
            while not self.connect():
                await self.rest()
            await self.run(STANDSTILL)

    async def rest(self):
        if self.process.poll() is not None:
            raise EngineEnded
        await asyncio.sleep(0.01)

    async def finish(self):
        """Saves the world and quits, at the same time by the clock however long it takes."""
        end = self.milliseconds + 1000
        await self.run("save quit dbg: tock")
        # Each request makes it look at the clock.
        with contextlib.suppress(EngineEnded, BrokenPipeError):
            while True:
                self.milliseconds += 50
                self.set_controls()
                await self.run("")
        self.disconnect()
        await self.wait_for_end()
        self.milliseconds = end
        self.set_controls()

    async def wait_for_end(self):
        async with asyncio.timeout(TIME_LIMIT):
            while self.process.poll() is None:
                await asyncio.sleep(0.01)

    def connect(self):
        """False while the engine has no open channel yet."""
        name = re.search(r'"Game Name" "?([^"\n]+)', (self.game / "machine.cfg").read_text())[1]
        try:
            for part, mode in (("mem", os.O_RDWR), ("request", os.O_WRONLY), ("result", os.O_RDONLY),
                               ("mutex", os.O_RDWR)):
                path = self.places["XDG_RUNTIME_DIR"] / "quillarks" / f"{name}_{part}"
                self.channel.append(os.open(path, mode | os.O_NONBLOCK))
            # The engine has this lock until the channel is whole; what is sent earlier gets lost.
            fcntl.flock(self.channel[-1], fcntl.LOCK_EX)
            return True
        except OSError:
            self.disconnect()
            return False

    def disconnect(self):
        while self.channel:
            os.close(self.channel.pop())

    async def run(self, script):
        return await self.ask("execute", script)

    async def ask(self, request, text):
        """Gives the reply; one to a script that failed has the number of the error in front."""
        block, requests, replies, _ = self.channel
        fcntl.flock(requests, fcntl.LOCK_EX)
        os.pwrite(block, f"{request}\n{text}\0".encode("cp1252"), TEXT)
        os.write(requests, b"!")
        fcntl.flock(requests, fcntl.LOCK_UN)
        loop, answered = asyncio.get_running_loop(), asyncio.Event()
        loop.add_reader(replies, answered.set)
        try:
            async with asyncio.timeout(TIME_LIMIT):
                await answered.wait()
        finally:
            loop.remove_reader(replies)
        if not os.read(replies, 4096):
            raise EngineEnded
        code, size = struct.unpack("<II", os.pread(block, 8, RESULT))
        reply = os.pread(block, max(size, 1) - 1, TEXT).decode("latin-1")
        return f"error {code}: {reply}" if code else reply

    def read_errors(self):
        """What agents' scripts have reported since the last call, without what is said about the system."""
        reports = self.errors.read().decode("latin-1")
        return "".join(re.findall(r"^Error .*?(?=\n\n|\Z)", reports, re.M | re.S))

    async def read_last_words(self):
        """Why the engine has ended, as far as it says so."""
        with contextlib.suppress(TimeoutError):
            await self.wait_for_end()
        crash, errors = self.game / "engine_crash.txt", (self.folder / "errors").read_text("latin-1")
        report = re.search(r".*(runtime error|ERROR: \w+Sanitizer)", errors)
        if crash.exists():
            text = re.sub(r"\nFault address.*\nResolved against .*?\n", "\n", crash.read_text("latin-1"), flags=re.S)
            lines = text.splitlines()[:REPORT_LINES]
        elif report:
            lines = errors[report.start():].splitlines()[:REPORT_LINES]
        else:
            lines = errors.splitlines()[-REPORT_LINES:]
        return "\n".join(lines)
