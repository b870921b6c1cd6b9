#!/usr/bin/env python3
"""The smallest server that games can meet on: for tests, and for a few friends on one network.

  ZandorServer.py [PORT [FILE]]

Listens on this machine only, unless HOST names another address; PORT is 49152 when left out, and any free one for 0.
Prints the port. Everybody is welcome: the first login under a name sets its password. Names and passwords come over the
wire as they are.

Who is who, and what waits for whom, stands in FILE, so that the server may end at any time and start again. When left
out, that is zandor-server.db in the user's data folder (~/.local/share).
"""
import asyncio
import hashlib
import os
import random
import secrets
import socket
import sqlite3
import struct
import sys
import time
from collections import defaultdict
from pathlib import Path

HEADER = struct.Struct("<IIiIiIII")  # type, connection, user, transaction, length of the data, reserved
USER_BLOCK = struct.Struct("<IhHiIIi")  # length, sender's part, 0, sender, length of the data, 0, channel
MOST_DATA = 0x1000000
LONGEST_NAME = 256
WRONG_PASSWORD, ALREADY_ONLINE = 3, 1
SECONDS_BETWEEN_PROBES = 30
LONGEST_SILENCE = 90  # of somebody whose line may be dead
MOST_FILES_UNDER_WAY = 5  # a game has room for as many, even where its disk is full, and hears messages all the while


class Records:
    """What outlives the server. All that a call has changed is on the disk when it returns."""

    def __init__(self, path):
        self.database = sqlite3.connect(path, isolation_level=None)
        self.database.executescript(
            """
            PRAGMA synchronous = FULL;
            CREATE TABLE IF NOT EXISTS users (number INTEGER PRIMARY KEY, name TEXT UNIQUE, salt BLOB, password BLOB);
            CREATE TABLE IF NOT EXISTS files (number INTEGER PRIMARY KEY AUTOINCREMENT, recipient INTEGER,
                                              sender INTEGER, content BLOB);
            CREATE INDEX IF NOT EXISTS files_by_recipient ON files (recipient, number);
            -- Games know files by numbers from 2147483648 on. Those of new records begin anywhere: no game must take
            -- their files for those of others.
            DELETE FROM sqlite_sequence WHERE name = 'files' AND seq < 2147483648;
            INSERT INTO sqlite_sequence SELECT 'files', 2147483648 + abs(random() % 1000000000)
                WHERE NOT EXISTS (SELECT * FROM sqlite_sequence WHERE name = 'files');
            """
        )

    def ask(self, question, *values):
        return self.database.execute(question, values).fetchone()

    def find_or_add_user(self, name, password):
        """His number, or None when it is not his password."""
        salt = secrets.token_bytes(16)
        self.ask("INSERT OR IGNORE INTO users (name, salt) VALUES (?, ?)", name, salt)
        number, salt, known = self.ask("SELECT number, salt, password FROM users WHERE name = ?", name)
        sealed = hashlib.scrypt(password, salt=salt, n=1 << 12, r=8, p=1)
        if known is None:
            self.ask("UPDATE users SET password = ? WHERE number = ?", sealed, number)
        return number if known in (None, sealed) else None

    def get_name(self, number):
        return (self.ask("SELECT name FROM users WHERE number = ?", number) or [""])[0]

    # The recipient need not exist yet.
    def add_file(self, recipient, sender, content):
        self.ask("INSERT INTO files (recipient, sender, content) VALUES (?, ?, ?)", recipient, sender, content)

    def get_next_file(self, recipient, last):
        """Its number, the sender and the content; None when nothing came after the last one."""
        return self.ask(
            "SELECT number, sender, content FROM files WHERE recipient = ? AND number > ? ORDER BY number LIMIT 1",
            recipient,
            last,
        )

    def remove_file(self, recipient, number):
        self.ask("DELETE FROM files WHERE recipient = ? AND number = ?", recipient, number)


class Server:
    def __init__(self, records):
        self.records = records
        self.online = {}  # connections by the number of the user
        self.watchers = defaultdict(set)  # connections by the number of a user, who need not exist yet
        self.start = time.monotonic()

    def tell_watchers(self, number):
        for watcher in self.watchers[number]:
            watcher.send_presence(number)

    def make_presence_block(self, number):
        name = self.records.get_name(number).encode("cp1252", "replace")
        return struct.pack("<IIiIII", 0, number, 0, 0, 0, len(name)) + name


class Connection:
    def __init__(self, server, reader, writer):
        self.server, self.reader, self.writer = server, reader, writer
        self.number = 0  # of the user, and of the connection
        self.files_under_way = set()  # their numbers
        self.may_deliver = asyncio.Event()  # there is another file, or one has arrived
        self.received = self.sent = 0

    def write(self, message):
        self.sent += len(message)
        self.writer.write(message)

    async def read(self, count):
        self.received += count
        return await self.reader.readexactly(count)

    def send(self, kind, data=b"", body=b"", user=0, transaction=0, reserved=0):
        self.write(HEADER.pack(kind, self.number, 0, user, 0, transaction, len(data), reserved) + body + data)

    def send_presence(self, number):
        self.send(13 if number in self.server.online else 14, self.server.make_presence_block(number))

    def send_probe(self, number=0):
        """The answer brings the number back."""
        self.send(30, body=bytes(12), user=number)

    async def log_in(self):
        kind, *_ = HEADER.unpack(await self.read(HEADER.size))
        _, _, _, name_length, password_length = struct.unpack("<5I", await self.read(20))
        if kind != 37 or not 1 < name_length <= LONGEST_NAME or not 0 < password_length <= LONGEST_NAME:
            return False
        texts = await self.read(name_length + password_length)
        name = texts[: name_length - 1].decode("cp1252", "replace")
        number, refusal = self.server.records.find_or_add_user(name, texts[name_length:-1]), 0
        if number is None:
            number, refusal = 0, WRONG_PASSWORD
        elif number in self.server.online:
            number, refusal = 0, ALREADY_ONLINE
        self.number = number
        self.write(struct.pack("<BBHIiIi", 10, refusal, 0, number, 0, number, 0).ljust(48, b"\0"))
        return number != 0

    async def run(self):
        if not await self.log_in():
            return
        self.server.online[self.number] = self
        self.server.tell_watchers(self.number)
        tasks = [asyncio.create_task(self.probe()), asyncio.create_task(self.deliver_files())]
        try:
            while await self.serve():
                await self.writer.drain()
                # Others have their turn, however much has come from here at once.
                await asyncio.sleep(0)
        finally:
            for watchers in self.server.watchers.values():
                watchers.discard(self)
            del self.server.online[self.number]
            self.server.tell_watchers(self.number)
            for task in tasks:
                task.cancel()
            await asyncio.gather(*tasks, return_exceptions=True)

    async def probe(self):
        while True:
            await asyncio.sleep(SECONDS_BETWEEN_PROBES)
            self.send_probe()

    async def deliver_files(self):
        """A file may hold a creature that exists nowhere else. It stays in the records until the game has answered the
        probe that follows it: a game does so when it has the file. Should one of them end before that, the file goes out
        again, and the game knows it by its number."""
        last = 0
        while True:
            self.may_deliver.clear()
            while len(self.files_under_way) < MOST_FILES_UNDER_WAY:
                file = self.server.records.get_next_file(self.number, last)
                if not file:
                    break
                last, sender, content = file
                self.files_under_way.add(last)
                self.send(9, content, user=sender, reserved=last)
                self.send_probe(last)
                await self.writer.drain()
            await self.may_deliver.wait()

    async def serve(self):
        """One message. The next one is read only when this one is dealt with: whoever has an answer knows that all that
        he sent before has arrived."""
        kind, _, _, number, _, transaction, length, _ = HEADER.unpack(await self.read(HEADER.size))
        if length > MOST_DATA:
            return False
        recipient = struct.unpack("<Ii", await self.read(8))[0] if kind == 9 else 0
        if kind == 20:
            await self.read(4)
        data = await self.read(length)
        online = self.server.online

        def answer(**content):
            self.send(kind, transaction=transaction, **content)

        if kind == 9:
            self.forward(recipient, data)
        elif kind == 15:
            answer(data=self.server.make_presence_block(number))
        elif kind == 16:
            self.server.watchers[number].add(self)
            self.send_presence(number)
        elif kind == 17:
            self.server.watchers[number].discard(self)
        elif kind == 19:
            answer(reserved=int(number in online))
        elif kind == 20 and number != 0:
            self.server.records.remove_file(self.number, number)
            self.files_under_way.discard(number)
            self.may_deliver.set()
        elif kind == 24:
            uptime = int((time.monotonic() - self.server.start) * 1000)
            answer(body=struct.pack("<4I", uptime, len(online), self.received, self.sent))
        elif kind == 545:
            answer(user=random.choice(list(online)), reserved=1)
        elif kind == 801:
            answer()
        return True

    def forward(self, recipient, data):
        if len(data) < USER_BLOCK.size:
            return
        # The sender writes his own name on the message: only this one is true.
        _, _, _, _, length, _, channel = USER_BLOCK.unpack_from(data)
        message = USER_BLOCK.pack(len(data), 0, 0, self.number, length, 0, channel) + data[USER_BLOCK.size :]
        is_file = message[USER_BLOCK.size :][4:8] == bytes(4)
        connection = self.server.online.get(recipient)
        if is_file:
            self.server.records.add_file(recipient, self.number, message)
            if connection:
                connection.may_deliver.set()
        # Others are for whoever is there and listens.
        elif connection and connection.writer.transport.get_write_buffer_size() < MOST_DATA:
            connection.send(9, message, user=self.number)


def get_usual_file():
    folder = Path(os.environ.get("XDG_DATA_HOME") or Path.home() / ".local/share")
    folder.mkdir(parents=True, exist_ok=True)
    return folder / "zandor-server.db"


async def main(port=49152, file=None):
    server = Server(Records(file or get_usual_file()))

    async def accept(reader, writer):
        # Else a player whose line was cut would count as online for a quarter of an hour.
        line = writer.get_extra_info("socket")
        line.setsockopt(socket.IPPROTO_TCP, socket.TCP_USER_TIMEOUT, LONGEST_SILENCE * 1000)
        try:
            await Connection(server, reader, writer).run()
        except (asyncio.IncompleteReadError, OSError):
            pass
        except sqlite3.Error as error:
            # The sender has no answer, and tries again.
            print("The records cannot be kept:", error, file=sys.stderr)
        finally:
            writer.close()

    listener = await asyncio.start_server(accept, os.environ.get("HOST", "127.0.0.1"), int(port), limit=MOST_DATA)
    print(listener.sockets[0].getsockname()[1], flush=True)
    await listener.serve_forever()


if __name__ == "__main__":
    os.umask(0o077)
    try:
        asyncio.run(main(*sys.argv[1:]))
    except KeyboardInterrupt:
        pass
