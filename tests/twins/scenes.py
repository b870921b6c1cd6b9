"""Random scenes: lists of steps as stage.py plays them. Each function writes one; `language` holds the words of
language.py.

In these lines {one|other} stands for one of the two, and {word} for one of the CHOICES. Agents are known by game variables
with the names of the CAST; "copy" is the one that was copied last.
"""
import re

from language import write_script

SIMPLE = 'new: simp 2 20 {1|2} "{ball|moth|box|beetle|nest|egg|berries}" {1|2} 0 {plane} {attributes} {mvto|mvsf} {x} {y}'
COMPOUND = 'new: comp 2 20 {3|4} "{machines|box|panel|blnk|lift}" 1 0 {plane} {attributes} mvto {x} {y}'
VEHICLE = ('new: vhcl 2 20 {5|6} "{lift|machines|box}" 1 0 {plane} {attributes} mvto {x} {y} '
           "cabn {0|-20|12} {0|40} {84|100|140} 112 cabp {0|2|-5}")
CREATURE = ('new: simp 2 40 7 "egg" 2 0 560 mvto 2500 700 gene load targ 1 "{fern|clay|reed}" seta va00 targ '
            "new: crea 4 va00 1 {1|2} 1 mvsf {x} {y} born seta va01 targ targ va00 kill targ targ va01")
CAST = {"ball": SIMPLE, "moth": SIMPLE, "machine": COMPOUND, "board": COMPOUND, "lift": VEHICLE, "cart": VEHICLE,
        "creature": CREATURE}
NAMES = [*CAST, "copy"]
PARTS = [
    'pat: dull {part} "icons" {0|1|2|3|4} {beside}',
    'pat: butt {part} "icons" 4 4 {beside} [1 2 3] 1000 {flag}',
    'pat: text {part} "panel" 1 {beside} 1001 "font" part {part} ptxt "hello you"',
    'pat: fixd {part} "panel" 2 {beside} "font" part {part} ptxt "fixed text of words"',
    'pat: grph {part} "panel" 7 {beside} 20 part {part} grpl 200 10 10 0 10 grpv 0 4',
    'pat: cmra {part} "" 0 {beside} 80 60 {80|160} {60|120} scam targ {part} cmrp {x} {y} 0 scam null 0',
]

PLACE = [
    'inst mapk mapd 20000 4000 outv addm 2000 500 3072 1024 "meadow"',
    "inst outv addr 0 2000 3000 500 500 1300 1300 outv addr 0 3000 4000 500 500 1300 1200",
    "inst outv addr 0 4000 5072 500 500 1200 1300 door 0 1 100 door 1 2 100 link 0 2 40",
    "inst meta 0 2300 700 0",
]
SEAM = "inst wrap 0 1 door 2 0 100"
NEXT_DOOR = 'inst outv addm 5072 500 1024 768 "shed" outv addr 1 5072 6096 500 500 1200 1200 wrap 1 {flag}'
VARIABLES = ['inst setv game "number" 3 sets game "text" "words" setl game "list" addl game "list" 5 addl game "list" "x"']
SCRIPTS = ["scrp 2 20 0 1000 mesg writ _p1_ 4", "scrp 2 20 0 1001 doif held ne null mesg writ held 5 endi"]

CHOICES = {
    "x": "2005|2030|2100|4900|5000|5030|5050|2300|2400|2500|2800|3300|4200",
    "y": "600|700|800|900|1000",
    "plane": "100|300|500|900|5000",
    "attributes": ["attr {0|2|3|7|8|12|16|64|66|128|194|195|195|195|199|256|512|520|1024|1090|2048|2243|8192}"],
    "float": ["velo 0 0 attr {32|32|32|34|35|39|288|1056|2080}"],
    "beside": ["{-60|-10|0|10|45|90} {-30|0|10|60} {-2|1|2|5}"],
    "on_screen": ["{0|10|300|600|790|900|-50} {0|100|400|590}"],
    "view": "2000 500|2300 700|3000 900|3600 700|4200 600|4500 900|4900 600",
    "jump": ["cmra {view} 0", "cmrp {view} 0", "cmrt 0", "meta 0 {view} 0", "meta {0|1} -1 -1 0"],
    "pan": ["cmra {view} 1", "cmrt 1"],
    "colour": "200 10 10|10 200 128|90 90 250",
    "flag": "0|1",
    "part": "0|1|2|3|4",
    "button": "1|3|3",
    "mouse_x": [str(x) for x in range(5, 800, 10)],
    "mouse_y": [str(y) for y in range(5, 600, 10)],
    "look": [
        "rota {0|30|90|180}", "rotp {0|10|40} {0|20} {flag}", "scle {0.5|1.5|3} {flag}", "strc {10|90} {20|120} {flag}",
        "mira {flag}", "flip {flag}", "alph {0|100|256} {flag}", "tint {colour} {128|20} {128|250}",
        "tino {colour} 128 128", "shad {50|200} {-9|6} 7 {flag}", "outl {flag} {colour} {1|4}", "pose {flag}", "show {flag}",
        "plne {-5|1|400|9000}", 'gall "{box|icons|egg}" 0', "frmt 5 5 5 5 0 0 {0|1|2|4|8}",
    ],
    "look_of_part": [
        "pat: move {part} {-70|0|50} {-20|30}", "pat: mira {part} {flag}", "pat: flip {part} {flag}", "part {part} {look}",
        "part -1 {look}", 'part {part} ptxt "other <tint 200 10 10>words"', "part {part} grpv 0 {1|6|9}",
    ],
    "look_of_creature": ["body 1 0", "wear 1 1 1", "tntw 1", "face 2", "hair 1", "dyed 1 1 1 1", "nude", "expr {1|2} 1",
                         "dirn {0|1|2|3}"],
}

# What is done to an agent, and what else happens, each with how often. Further lines are steps of their own.
DEEDS = {
    4: ["{float} flto {on_screen}", 'mesg wrt+ targ 1000 game "{other}" 0 0'],
    3: ["velo 0 0 {attributes}", "{jump}", "{look}", "{look_of_part}"],
    2: ["mvto {x} {y}", "mvsf {x} {y}", "mvby {-60|-5|5|55|300} {-20|0|10}", "velo {-30|-4|3.5|25} {-20|0|4}",
        "flto {on_screen}", '{float} frel game "{other}"', '{float} frel game "{other}" flto {-40|10|60} 10', "frel null",
        "mesg wrt+ targ 1001 0 0 0", "{pan}\nsettle", "{pan} {jump}\nsettle",
        'prt: onew 0 "o" "d" 5 5 targ game "{other}" prt: inew 0 "i" "d" 10 5 1002 '
        'prt: join game "{agent}" 0 game "{other}" 0'],
    1: ["accg {0|0.3|2|8}", "aero {0|10|50}", "elas {0|50|100}", "fric {0|50|100}", "perm {0|40|100}", "rnge {10|300|3000}",
        "core {0|-10|10} {20|50} {-10|5} {20|70}", "anim [0 1 255]", "{puhl|pupt} -1 {-20|0|30} {0|20}",
        "spin {0.25|0.1}", "avel 0.05", "fvel {-5|10}", "line {x} {y} 3000 {y} 255 0 0 0 0", "sndr 0.5", "bhvr {0|3|63}",
        "thrt {flag}", "emit {2|3} {0.2|0.9}", "clac {flag}", "clik 1 2 3", "pure {flag}", "tran {flag} 0", "paus {flag}",
        "prt: send 0 {1|9}", "prt: bang 60", "prt: krak targ 0 0", "pat: kill {1|2|3|4}", "kill targ",
        "scam targ {part} {jump} scam null 0", 'trck game "{agent}" {0|50|100} 50 {0|1|2} 0', "trck null 0 0 0 0",
        "zomb 1", "aslp {flag}", "chem 35 0.5", "dead", "ages 1", "uncs 1", "mvft {x} {y}", "walk", "{look_of_creature}"],
}
EVENTS = {
    4: ['inst spas game "{vehicle}" game "{agent}"', "mouse {agent}\npress {button}"],
    3: ["mouse {mouse_x} {mouse_y}", "mouse {mouse_x} {mouse_y}\npress {button}"],
    2: ["press 3", "type {a|b|z}", "key {Left|Right|Home|End|Backspace|Return}", "wheel {-1|1}", "reload",
        "inst wzom {0.25|0.5|0.7|1|1|2|3} {-1 -1|100 100}", "inst uisc {0.5|1|1|1.5|2}",
        'inst seta va00 twin game "{agent}" {flag} seta game "copy" va00',
        'inst tobl game "blob" game "{agent}" seta va00 frbl game "blob" seta game "copy" va00'],
    1: ["inst wrap 0 {flag}", 'inst rpas game "{vehicle}" game "{agent}"', 'inst targ game "{vehicle}" gpas 2 20 0 {flag}',
        'inst targ game "{vehicle}" dpas 0 0 0', 'inst targ game "{vehicle}" cabn {0|-30} 0 {60|100|200} {60|120}',
        'inst targ game "{vehicle}" cabp {0|3|-4}', 'inst targ game "{vehicle}" cabv {-1|0|1}',
        'inst targ game "{vehicle}" cabw {0|1|3}'],
}
EVENTS = {line: often for often, lines in EVENTS.items() for line in lines}
EVENTS |= {f'inst targ game "{{agent}}" {line}': often for often, lines in DEEDS.items() for line in lines}
DRAWING = tuple("""alph anim base body dirn dyed expr face flip frmt gall grpl grpv hair line mira nude outl page part
    pat: plne pose prnt ptxt rota rotp scle shad shdb strc swap tint tino tntc tnto tntw ucln wear wtnt zoom""".split())
BODY = ('inst new: {simp|simp|comp} 2 20 {species} "{moth|ball|box|beetle|nest}" 1 0 {species} '
        "attr {64|128|194|195|199|2242|4291} mvsf {x} {y}")
PHYSICS = ["accg {0|0.3|1|3|10}", "perm {0|10|50|61|100}", "elas {0|20|60|100}", "fric {0|10|60}", "aero {0|1|5|50}",
           "velo {3 0.4|3 -20|12.5 -20|-28.3 4|30 -9|0 30}", "fvel {-9|2.5|7}", "spin {-0.1|0.03|0.25}", "rnge {10|500}"]
# All about the bodies and brains of creatures.
EXAMINE = """inst enum 4 0 0 doif type targ eq 7
    outs "\\nchemicals" setv va00 0 loop outs " " outv chem va00 addv va00 1 untl va00 gt 255
    outs "\\ndrives" setv va00 0 loop outs " " outv driv va00 addv va00 1 untl va00 ge 20
    outs "\\norgans" setv va00 0 loop outs " " outv orgf va00 3 outs " " outv orgf va00 9 addv va00 1 untl va00 ge orgn
    outs "\\nbrain " setv va00 0 loop brn: dmpl va00 brn: dmpt va00 addv va00 1 untl va00 ge 6
    endi next""".replace("\n    ", " ")


def write(random, line, **choices):
    choices = CHOICES | choices

    def choose(match):
        options = choices.get(match[1], match[1])
        return random.choice(options.split("|") if isinstance(options, str) else options)

    while "{" in line:
        line = re.sub(r"\{([^{}]+)\}", choose, line)
    return line


def enter(random, name, **choices):
    """The steps that make one of the cast."""
    steps = [write(random, f'inst {CAST[name]} seta game "{name}" targ', **choices)]
    if CAST[name] == COMPOUND:
        for part in range(1, random.randint(1, 5)):
            steps.append(write(random, f'inst targ game "{name}" {random.choice(PARTS)}', part=str(part)))
    return steps


def introduce_all(random):
    return PLACE + [step for name in CAST for step in enter(random, name, x="2400", y="800", attributes="attr 0")]


def place(random, _):
    """agents that move, carry, ride, float, are copied and clicked, with and without a seam"""
    steps = PLACE + [SEAM] * random.randint(0, 1) + [write(random, NEXT_DOOR)] * random.randint(0, 1) + SCRIPTS
    names = random.sample(list(CAST), random.randint(2, 4))
    for name in names:
        steps += enter(random, name)
    for _ in range(25):
        agent, other = random.sample(names, 2)
        vehicle = random.choice([name for name in names if CAST.get(name) == VEHICLE] or names)
        event, = random.choices(list(EVENTS), EVENTS.values())
        steps += write(random, event, agent=agent, other=other, vehicle=vehicle).split("\n")
        steps += random.choice([[], ["tick"], ["tick"], ["tick 2"], ["tick 5"]])
        if "copy" in event and "copy" not in names:
            names.append("copy")
    return steps


def looks(random, _):
    """pictures of the window, while agents turn, grow, fade and change their colours"""
    steps, names = PLACE, random.sample(list(CAST), 3)
    for name in names:
        steps = steps + enter(random, name, x="2400|2600|2800", y="800|900", attributes="attr 0")
        if random.random() < 0.2:
            steps.append(write(random, f'inst targ game "{name}" {{float}} flto {{on_screen}}'))
    for _ in range(4):
        for _ in range(random.randint(1, 4)):
            look = random.choice(["{look}", "{look}", "{look_of_part}", "{look_of_creature}"])
            steps.append(write(random, f'inst targ game "{random.choice(names)}" {look}'))
        steps += [write(random, "inst wzom {0.5|1|2} -1 -1")] * (random.random() < 0.2)
        steps += ["tick 2", "picture"]
    return steps


def words(random, language):
    """all words of the language with fitting and odd operands"""
    return introduce_all(random) + VARIABLES + [write_script(random, language, word) for word in random.sample(language, 40)]


def drawing(random, language):
    """pictures of the window, after random words that change how something is drawn"""
    commands = [word for word in language if word.kind == "command" and word.name.startswith(DRAWING)]
    steps = introduce_all(random) + VARIABLES
    for _ in range(4):
        steps += [write_script(random, language, random.choice(commands)) for _ in range(4)] + ["tick 2", "picture"]
    return steps


def motion(random, language):
    """many agents that fall, fly, collide and carry one another, while random scripts run in them"""
    steps = introduce_all(random) + VARIABLES + [SEAM] * random.randint(0, 1)
    species = range(10, random.randint(13, 35))
    for one in species:
        steps.append(write(random, BODY, species=str(one)))
        steps += [write(random, f"inst rtar 2 20 {one} {deed}") for deed in random.sample(PHYSICS, 5)]
    for event in random.sample([4, 5, 6, 8, 121, 122], 2):
        script = write_script(random, language, random.choice(language))
        steps.append(f'scrp 2 20 0 {event} dbg: outs "event {event} " {script}')
    for _ in range(3):
        one, other = random.sample(species, 2)
        relation = random.choice(["frel va00", 'spas game "lift" va00', "mesg writ va00 4", "flto 100 100"])
        steps += [f"inst rtar 2 20 {one} seta va00 targ rtar 2 20 {other} {relation}"] + ["tick 5"] * 8
    return steps


def meadow(random, _):
    """the sample game as it is played, with some meadlings more"""
    steps = ['inst wrld "Meadow" load "Meadow"', "tick", f"inst reps {random.randint(1, 999)} setv va00 rand 0 1 repe"]
    for _ in range(random.randint(1, 5)):
        steps += enter(random, "creature", x="450|700|1000", y="600")
    return steps + (["tick 20"] * 5 + [EXAMINE]) * 6


def worlds(random, language):
    """worlds that OLD has saved, how they go on, and how they are saved again"""
    steps = introduce_all(random) + VARIABLES
    steps += [write_script(random, language, word) for word in random.sample(language, 40)]
    return steps + ["update", EXAMINE, "picture"] + ["tick 5"] * 6 + ["update", "tick", EXAMINE]


def exports(random, _):
    """creatures that OLD has exported"""
    steps = PLACE + enter(random, "creature", x="2400", y="800") + [f"tick {random.randint(1, 100)}"]
    steps += [f'inst targ game "creature" outv pray {random.choice(["expo", "expv"])} "EXPC"', "update"]
    steps += ['inst outv pray impo pray next "EXPC" "" 1 0 mvsf 2400 800 seta game "creature" targ', EXAMINE]
    return steps + ["tick 10"] * 5 + [EXAMINE]


SCENES = {scene.__name__: [scene] for scene in (place, looks, words, drawing, motion, meadow, worlds, exports)}
SCENES["all"] = [scene for scenes in SCENES.values() for scene in scenes]
