"""Two builds that play the same steps side by side."""
import asyncio
import collections
import contextlib
import itertools
import os
import re
import time

from engine import EngineEnded, compile_library
from picture import describe_difference
from questions import agree, name_word
from scenes import NAMES
from stage import Stage

LINES = 4  # of one difference
SAME, SHOWN = 60, 400  # letters of long answers: before they part, and in all

# Steps, and lines that are answered differently after them: a dictionary of the line and both answers.
Difference = collections.namedtuple("Difference", "steps answers")


class UnusableBuild(Exception):
    pass


def compare(old, new):
    """Both answers as they are to be shown, or None when they agree."""
    if isinstance(old, bytes) and isinstance(new, bytes):
        difference = describe_difference(old, new)
        return difference and ("a picture", difference)
    if agree(old, new):
        return None
    old, new = str(old), str(new)
    start = len(os.path.commonprefix([old, new])) - SAME
    return (old, new) if start <= 0 else tuple(f"... {answer[start:start + SHOWN]}" for answer in (old, new))


class Pair:
    def __init__(self, old, new, folder):
        self.builds, self.folder, self.library = (old, new), folder, compile_library(folder)
        self.game = old / "games/meadow"
        if not self.game.exists():
            raise UnusableBuild(f"{old} has no games: build all of it.")
        self.numbers = itertools.count()

    @contextlib.asynccontextmanager
    async def on_stage(self, steps=()):
        """Starts both engines, and gives a function that lets them play a step and tells what each answers."""
        old, new = self.builds

        async def start(stage, build):
            try:
                await stage.start(build)
            except (EngineEnded, TimeoutError):
                raise UnusableBuild(f"{build} does not start. {await stage.read_last_words()}") from None

        with contextlib.ExitStack() as stack:
            stages = [stack.enter_context(Stage(self.folder / str(next(self.numbers)), self.game, self.library, build))
                      for build in self.builds]

            async def play(step):
                return await asyncio.gather(*(stage.play(step) for stage in stages))

            await asyncio.gather(*map(start, stages, (old, old if "update" in steps else new)))
            yield play

    async def find_difference(self, steps, questions):
        """Asks everything after each step, until something differs."""
        async with self.on_stage(steps) as play:
            for count, step in enumerate(steps, 1):
                if replies := compare(*await play(step)):
                    return Difference(steps[:count - 1], {step: replies})
                old, new = map(questions.read, await play(questions.script))
                answers = {line: both for line in old | new if (both := compare(old.get(line), new.get(line)))}
                if answers:
                    return Difference(steps[:count], answers)
        return None

    async def try_again(self, steps, lines):
        """Asks only these lines, and only after the last step. Steps that differ themselves are another difference."""
        async with self.on_stage(steps + lines) as play:
            for step in steps:
                if compare(*await play(step)):
                    return None
            answers = {line: both for line in lines if (both := compare(*await play(line)))}
        return Difference(steps, answers) if answers else None

    async def shorten(self, difference, seconds):
        """Leaves out one agent after another, then ever smaller groups of steps, as long as a line still differs and there
        is time. Gives None when the difference does not come again."""
        end = time.monotonic() + seconds
        lines = list({name_word(line): line for line in difference.answers}.values())[:LINES]
        shortest = await self.try_again(difference.steps, lines)

        async def keep(steps):
            nonlocal shortest
            if len(steps) < len(shortest.steps) and time.monotonic() < end:
                shortest = await self.try_again(steps, lines) or shortest

        if shortest:
            for name in NAMES:
                await keep([step for step in shortest.steps if name not in re.findall(r"\w+", step)])
            size = len(shortest.steps) // 2
            while size:
                for stop in range(len(shortest.steps), 0, -size):
                    await keep(shortest.steps[:max(stop - size, 0)] + shortest.steps[stop:])
                size //= 2
        return shortest
