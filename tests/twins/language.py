"""The words of the engine's language, as a build itself describes them, and random scripts made of them."""
import collections
import re

Word = collections.namedtuple("Word", "name kind operands target")

# These tell how real time goes by, or what is drawn from it: names of creatures, and their order; or they end the game, or
# let it go on by itself.
UNREPEATABLE = re.split(r",\s+", """apro, buzz, date, dbg: cpro, dbg: html, dbg: paws, dbg: play, dbg: poll, dbg: prof,
    dbg: spro, dbg: tack, dbg: tock, delw, etik, gtos, help, hist next, hist prev, hist rtim, load, mann, memx, msec,
    net: line, pace, pswd, quit, race, rfps, rtif, rtim, time, ufos, webb, wolf, wpau, wspd, wuid""")

# Operands that fit, by the beginning of their name; the first that matches counts. "_" stands for a blank.
FITTING = {
    "family": "2 2 4 0", "genus": "20 20 20 40 0", "species": "1 2 3 4 6 0", "part": "0 1 2 3 4",
    "image_count": "1 2 3", "metaroom": "0 1", "room_type": "0 2 3 8", "room": "0 1 2 3",
    "attributes": "64 128 192 194 195 199 1024 2242 4291", "plane": "100 500 5000", "font_sprite": '"font"',
    "sprite": '"egg" "moth" "ball" "box" "icons" "berries"', "rel": "4 10.5 20 -6", "x_velocity": "0 4 -9 12.5 30 -30",
    "y_velocity": "0 4 -9 12.5 30 -30", "moniker": 'gtos_0 gtos_0 "x"', "gene_slot": "1 2", "dest_slot": "1 2 3",
    "angle": "0.1 0.25 45 90", "message": "1 2 4 1000", "chemical": "1 35 76 148 200 255", "adjust": "0.1 0.5 1 -0.3",
    "catalogue": '"Creature_Drives"', "gene_file": '"fern" "clay" "reed"', "event": "1 4 9 1000",
    "x": "2005 2100 2400 3300 4200 5030 700", "yes": "0 1", "y": "600 800 1000 300", "background": '"meadow" "shed"',
    "list": 'game_"list"', "string": 'game_"text"', "var": 'game_"number"',
}
FITTING_KINDS = ("integer", "float", "decimal", "string", "variable")
AGENTS = 'game_"ball" game_"moth" game_"machine" game_"lift" game_"creature"'
# For all others it depends on the type of the operand.
USUAL = {
    "integer": "0 1 2 3 5 10 50 100 255", "float": "0.0 0.3 1.5 -2.25 10.0 300.5", "decimal": "0 1 7 2.5 -3 100",
    "string": '"a" "ball" "hello_world" "12.5" "<tint_200_10_10>red_text"', "agent": f"{AGENTS} targ pntr",
    "variable": 'game_"number" game_"text" game_"list"', "byte-string": "[0] [0_1_2] [1_0_255]", "label": "here",
    "anything": '3 1.5 "text" targ', "condition": 'game_"number"_eq_3 targ_ne_null 1_eq_1_and_2_lt_1',
}
ODD = {
    "integer": "-1 -32768 65536 2147483647", "float": "-1.0 1000000.0 0.00001", "decimal": "-1 99999999 0.00001",
    "string": '"" "nothing_known" game_"text"', "agent": 'null game_"none"', "variable": 'va10 velx ov99 game_"none"',
    "byte-string": "[] [9_255]", "anything": 'null "" game_"list"', "label": "nowhere",
    "condition": '"a"_eq_"b" null_eq_targ',
}
# What a word stands in: mostly nothing.
FRAMES = ["{}"] * 16 + [
    'doif game "number" eq 3 {} else outs "else" endi', "enum 2 20 0 {} next", "reps 3 {} repe", "esee 2 0 0 {} next",
    "setv va40 0 loop addv va40 1 {} untl va40 ge 2", "gsub here goto end subr here {} retn subr end"]


async def read_words(play):
    """Those that both builds know, asked by a function that gives both their answers."""
    tokens = (await play("help"))[0].split("\n")[0].split()
    names = tokens + [" ".join(pair) for pair in zip(tokens, tokens[1:])]
    old, new = map(read_manual, await play(' outs "\\n" '.join(f'mann "{name}"' for name in names)))
    return sorted(Word(*word, target) for word, target in old.items() if word in new)


def read_manual(manual):
    """Gives the words, and which agent each of them is meant for."""
    # Such as: "MVTO (command) x (float) y (float) ", and the description from the next line on.
    entry = r"^(\S+(?: \S+)?) \((command|integer|float|string|agent|variable)\) ((?:\S+ \([\w-]+\) )*)\n(.*)"
    return {(name.lower(), kind, tuple(re.findall(r"(\S+) \((\S+)\)", operands))): guess_target(description.lower())
            for name, kind, operands, description in re.findall(entry, manual, re.M)
            if name.lower() not in UNREPEATABLE and "xx" not in name}


def guess_target(description):
    """Which agent of the cast a word is meant for, told by its description."""
    signs = {"creature": "creature|brain|lobe|tract|drive|chemical|organ|stimul|decision|body|wear|sleep|gene",
             "lift": "vehicle|passenger|cabin", "machine": "part|compound|page"}
    return next((target for target, sign in signs.items() if re.search(sign, description)), "ball")


def choose(random, choices):
    return random.choice(choices.split()).replace("_", " ")


def write_operand(random, words, name, kind, depth):
    luck = random.random()
    if luck < 0.1:
        return choose(random, ODD[kind])
    if luck < 0.2 and depth < 2 and kind in ("integer", "float", "string", "agent"):
        return write_phrase(random, words, random.choice([word for word in words if word.kind == kind]), depth + 1)
    fitting = [choices for start, choices in FITTING.items() if name.startswith(start)]
    return choose(random, fitting[0] if fitting and kind in FITTING_KINDS else USUAL[kind])


def write_phrase(random, words, word, depth=0):
    return " ".join([word.name, *(write_operand(random, words, name, kind, depth) for name, kind in word.operands)])


def write_script(random, words, word):
    """Runs the word, mostly for the agent that it is meant for. Of what it returns the script tells the value."""
    phrase = write_phrase(random, words, word)
    statement = {
        "command": phrase, "integer": f"outv {phrase}", "float": f"outv {phrase}", "string": f"outs {phrase}",
        "variable": f"outm {phrase} setv {phrase} 4 outm {phrase}",
        "agent": f"seta va30 {phrase} targ va30 doif targ ne null outv unid endi",
    }[word.kind]
    target = f'game "{word.target}"' if random.random() < 0.8 else choose(random, AGENTS)
    part = f"part {random.randint(0, 4)} " if word.target == "machine" else ""
    return f"inst targ {target} {part}{random.choice(FRAMES).format(statement)}"
