"""What is asked after each step: 25 words of the view and the game, some 40 of every agent, and about 200 of each agent of
the cast, its parts and its neighbours."""
import collections
import re

from scenes import NAMES

NUMBERS = """aero, attr, base, bhvr, cata, clac, clik 0, clik 1, clik 2, clik 3, code, codf, codg, codp, cods, elas, fall,
    flip, fmly, fric, gnus, grid targ left, grid targ rght, grid targ _up_, grid targ down, hght, hota targ, imsk, mira,
    mont, movs, mows, ontv targ 0, ontv targ 1, paus, perm, phgt, plne, pose, prt: itot, prt: otot, prt: from 0,
    prt: from 1, puhl 0 1, puhl 0 2, puhl -1 1, pupt 0 1, pupt 0 2, pupt -1 1, pure, pwth, room targ, rota, rotp 1, rotp 2,
    shdb, show, spcs, tcor 2.0 20.0 2.0 20.0, tcor -40.0 90.0 -40.0 90.0, thrt, tick, tint 1, tint 2, tint 4, tint 5,
    tmvb 40.0 0.0, tmvb -300.0 0.0, tmvb 0.0 60.0, totl 2 20 0, tran 2100 900, type targ, unid, visi 0, visi 1, volu, wall,
    wdth, crea targ, pnxt -1, pnxt 0, pnxt 1, pnxt 2, gmap posx posy, grap posx posy, accg, admp, avel, fdmp, fltx, flty,
    fvel, fvlx, fvly, obst left, obst rght, obst _up_, obst down, posb, posl, posr, post, posx, posy, rnge, scle, sdmp,
    sndr, spin, svel, torx 0, tory 0, torx 2, tory 2, varc, velx, vely, obsp left posx posy 500.0 50,
    obsp rght posx posy 500.0 50, angl 3000.0 900.0, dist 0.0 0.0 posx posy"""
TEXTS = """char, core, emid, gall, prt: name targ 0 0, prt: name targ 1 0, prt: name targ 1 1, shdf, shdr, vois, dbga 0,
    dbga 1, dbga -1"""
AGENTS = "carr, frel, held, prt: frma 0, prt: frma 1, tovi"

BODY_NUMBERS = "tmvt 2100.0 900.0, tmvt 5050.0 900.0"  # of all but creatures
VEHICLE_NUMBERS = "cabb, cabl, cabp, cabr, cabt, cabv"
CREATURE_NUMBERS = """aslp, attn, byit, cage, dead, decn, dirn, drv!, expr, ins#, invo, mind, motr, orgn, uncs, zomb, body 0,
    bred 0, brdc, tage, soul 0, soul 3, wear 1 1, brat, calg 0, drea, tmvf 2100.0 1000.0, tmvf 5070.0 1000.0, dftx, dfty,
    hedx 0, hedy 0, hedx 3, mthx, mthy, prtb 0, prtl 0, prtr 0, prtt 0, prtx 1, prty 1, uftx, ufty, chem 35, driv 1,
    loci 0 0 0 0, orgf 0 3"""
CREATURE_TEXTS = "face"
CREATURE_AGENTS = "iitt, seen 1, seen 3, seen 10"

PART_NUMBERS = "wdth, hght, pose, base, rota, scle, flip, mira, tint 1, plne, rotp 1"
PART_TEXTS = "gall"

NEIGHBOUR_NUMBERS = """relx targ OTHER, rely targ OTHER, disq OTHER, touc targ OTHER, touc OTHER targ, seee targ OTHER,
    seee OTHER targ"""

EVERYBODY_NUMBERS = """posx, posy, room targ, wdth, hght, velx, vely, fvel, spin, fall, wall, pose,
    base, plne, attr, bhvr, tick, paus, movs, show, tint 1, scle, rota, fric, perm, elas, accg"""

VIEW_NUMBERS = """meta, cmrx, cmry, wzom, uisc, wtik, mopx, mopy, hotp, wndw, wndh, paws, mows, totl 0 0 0, wrap 0, wrap 1,
    mute 3 0, wdow, dayt, wpau"""
VIEW_AGENTS = "hots, hotr, hhld, trck, ncls null 0 0 0"


class Questions:
    """One script that asks everything, and for each answer the line that asks it alone."""

    def __init__(self, left_out):
        self.left_out, self.asked = left_out, []
        self.everybody = [word for word in re.split(r",\s+", EVERYBODY_NUMBERS) if left_out.isdisjoint(word.split())]
        parts = neighbours = agents = ""
        for part in range(1, 5):
            questions = self.ask(PART_NUMBERS, PART_TEXTS, part=part)
            parts += f"doif pnxt {part - 1} eq {part} part {part} {questions} part 0 endi "
        for name in NAMES:
            questions = self.ask(NEIGHBOUR_NUMBERS.replace("OTHER", f'game "{name}"'))
            neighbours += f'doif type game "{name}" ge 3 {questions} endi '
            agents += f'doif type game "{name}" ge 3 sets va50 "{name}" gsub agent endi '
        everybody = " ".join(f'outs " " outv {word}' for word in ["fmly", "gnus", "spcs", *self.everybody])
        self.script = f"""inst outs "|@" targ null seta va51 null {self.ask(VIEW_NUMBERS, agents=VIEW_AGENTS)}
            enum 0 0 0 outs "|#" outv unid {everybody} next {agents} stop
            subr agent outs "|@" outs va50 targ game va50 seta va51 targ {self.ask(NUMBERS, TEXTS, AGENTS)}
            doif type targ eq 7 {self.ask(CREATURE_NUMBERS, CREATURE_TEXTS, CREATURE_AGENTS)}
            else {self.ask(BODY_NUMBERS)} endi
            doif type targ eq 6 {self.ask(VEHICLE_NUMBERS)} endi
            doif type targ eq 5 {parts} endi {neighbours} retn"""

    def ask(self, numbers, texts="", agents="", part=0):
        """A piece of script that gives the answers, each with its number in front."""
        script = ""
        for words, form, end in ((numbers, "outv {}", ""), (texts, "outs {}", ""),
                                 (agents, "targ {} doif targ ne null outv unid endi", "targ va51")):
            for word in filter(None, re.split(r",\s+", words)):
                if self.left_out.isdisjoint(word.split()):
                    line = form.format(word)
                    script += f'outs "|{len(self.asked)} " {line} {end} '
                    self.asked.append(f"part {part} {line}" if part else line)
        return script

    def read(self, reply):
        """Gives the answers by their lines."""
        if not reply.startswith("|"):
            return {"outv 1": reply}
        answers, target, everybody = {}, "", []
        for piece in reply[1:].split("|"):
            if piece.startswith("@"):
                target = f'targ game "{piece[1:]}" ' if piece[1:] else ""
            elif piece.startswith("#"):
                everybody.append(piece[1:].split())
            else:
                number, answer = piece.split(" ", 1)
                answers[f"inst {target}{self.asked[int(number)]}"] = answer
        return answers | self.read_everybody(everybody)

    def read_everybody(self, agents):
        """By their kind if they are the only ones of it: their numbers change when others are left out of the scene."""
        answers, kinds = {}, collections.Counter(" ".join(agent[1:4]) for agent in agents)
        for number, *kind_and_values in agents:
            kind, values = " ".join(kind_and_values[:3]), kind_and_values[3:]
            target = f"rtar {kind}" if kinds[kind] == 1 else f"targ agnt {number}"
            answers |= {f"inst {target} outv {word}": value for word, value in zip(self.everybody, values)}
        return answers


def name_word(line):
    """The word that a question asks, or what a step begins with."""
    return re.sub(r'^inst (targ (game|agnt) \S+ |rtar \d+ \d+ \d+ )?(part \d )?(outv |outs |targ )?', "", line).split()[0]


def agree(old, new):
    """Numbers may differ by what their last digits are rounded to."""
    if old == new or not isinstance(old, str) or not isinstance(new, str):
        return old == new
    old, new = (re.split(r"(-?\d+(?:\.\d+)?)", answer) for answer in (old, new))
    return len(old) == len(new) and old[::2] == new[::2] and all(map(is_close, old[1::2], new[1::2]))


def is_close(one, other):
    one, other = float(one), float(other)
    return abs(one - other) <= 0.02 + 1e-5 * max(abs(one), abs(other))
