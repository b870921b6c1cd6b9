"""An engine that plays steps: its clock stands still between them, and its mouse and keys are moved by the steps alone.

A step is one of these lines, or a script:

  tick [N]              lets N ticks pass, one by default
  settle                lets six seconds pass while no agent moves, for a view that is on its way
  reload                saves the world and loads it again
  update                saves the world and goes on with it in the build that is compared; until then both play in OLD
  mouse X Y             moves the mouse there in the window
  mouse NAME            moves it to the middle of the agent in the game variable NAME
  press [BUTTON]        presses and releases a button of the mouse: 1, the left one, by default; 3 is the right one
  wheel N               turns the wheel
  type TEXT, key NAME   types; NAME is Left, Home, Backspace and so on
  picture               takes a picture of the window
  scrp F G S E SCRIPT   installs a script
"""
import re

from engine import Engine, EngineEnded

TICK = 50  # milliseconds
ENDED = "The engine has ended."
KEY_DOWN, KEY_UP, TEXT, MOTION, BUTTON_DOWN, BUTTON_UP, WHEEL = 0x300, 0x301, 0x303, 0x400, 0x401, 0x402, 0x403

# Names of creatures and worlds are drawn from the clock.
DRAWN_NAME = re.compile(r"(\d+-\w{4}-)?[a-z2-9]{5}(-[a-z2-9]{5}){3,}")


class Stage(Engine):
    def __init__(self, folder, game, library, build):
        """The build is the one that an update leads to."""
        super().__init__(folder, game, library)
        self.build = build

    async def draw(self):
        """Lets the engine see what the clock, the mouse and the keys have done, and draw once."""
        await self.run("")

    async def send(self, event, **details):
        self.set_controls(event, **details)
        await self.draw()

    async def pass_time(self, milliseconds):
        self.milliseconds += milliseconds
        self.set_controls()
        await self.draw()

    async def tick(self, count=1):
        for _ in range(int(count)):
            await self.run("dbg: tock")
            await self.pass_time(TICK)

    async def settle(self):
        await self.run("wpau 1 dbg: play")
        for _ in range(60):
            await self.pass_time(100)
        await self.run("dbg: paws wpau 0")

    async def reload(self):
        await self.run("save")
        await self.tick()
        await self.run("load wnam")
        await self.tick()

    async def update(self):
        await self.finish()
        await self.start(self.build)

    async def move_mouse(self, x, y=None):
        if y is None:
            reply = await self.run(f'inst targ game "{x}" outv posx outs " " outv posy outs " " outv cmrx outs " " '
                                   'outv cmry outs " " outv wzom')
            if reply.startswith("error"):
                return reply
            agent_x, agent_y, view_x, view_y, zoom = map(float, reply.split())
            x, y = 400 + (agent_x - view_x) * zoom, 300 + (agent_y - view_y) * zoom
        self.mouse = min(max(float(x), 0), 799), min(max(float(y), 0), 599)
        await self.send(MOTION)
        await self.tick()

    async def press(self, button=1):
        for event in BUTTON_DOWN, BUTTON_UP:
            await self.send(event, button=int(button))
            await self.tick()

    async def turn_wheel(self, count):
        await self.send(WHEEL, button=int(count))
        await self.tick()

    async def type_text(self, text):
        await self.send(TEXT, text=text)
        await self.tick()

    async def press_key(self, name):
        for event in KEY_DOWN, KEY_UP:
            await self.send(event, text=name)
        await self.tick()

    async def take_picture(self):
        await self.run('snaw "picture"')
        await self.tick()
        path = self.game / "Journal/picture.png"
        picture = path.read_bytes()
        path.unlink()
        return picture

    ACTIONS = {"tick": tick, "settle": settle, "reload": reload, "update": update, "mouse": move_mouse, "press": press,
               "wheel": turn_wheel, "type": type_text, "key": press_key, "picture": take_picture}

    async def play(self, step):
        """Gives what the engine answers, and what its agents' scripts have reported; of a picture, the bytes of the file."""
        try:
            reply = await self.perform(step)
        except (EngineEnded, BrokenPipeError):
            return f"{ENDED} {await self.read_last_words()}"
        except TimeoutError:
            return "The engine does not answer."
        return reply if isinstance(reply, bytes) else DRAWN_NAME.sub("(drawn name)", reply + self.read_errors())

    async def perform(self, step):
        word, *operands = step.split()
        if action := self.ACTIONS.get(word):
            return await action(self, *operands) or ""
        script = re.match(r"(scrp \d+ \d+ \d+ \d+) (.*)", step)
        reply = await (self.ask(script[1], script[2]) if script else self.run(step))
        await self.draw()
        return reply
