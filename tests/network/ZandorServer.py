#!/usr/bin/env python3
"""The smallest server that games can meet on: for tests, and for a few friends on one network.

  ZandorServer.py [PORT]

Listens on this machine only, unless HOST names another address; PORT is 49152 when left out, and any free one for 0.
Prints the port. Everybody is welcome: the first login under a name sets its password, for as long as the server runs.
Names and passwords come over the wire as they are.
"""
import asyncio
import os
import random
import struct
import sys
import time
from collections import defaultdict

HEADER = struct.Struct("<IIiIiIII")  # type, connection, user, transaction, length of the data, reserved
USER_BLOCK = struct.Struct("<IhHiIIi")  # length, sender's part, 0, sender, length of the data, 0, channel
MOST_DATA = 0x1000000
LONGEST_NAME = 256
WRONG_PASSWORD, ALREADY_ONLINE = 3, 1


class User:
    def __init__(self, number, name, password):
        self.number, self.name, self.password = number, name, password
        self.connection = None
        self.waiting = []  # files that came while the user was away


class Server:
    def __init__(self):
        self.users = {}  # by number
        self.watchers = defaultdict(set)  # of users who need not exist yet
        self.start = time.monotonic()

    def log_in(self, name, password):
        user = next((user for user in self.users.values() if user.name == name), None)
        if user is None:
            user = self.users[len(self.users) + 1] = User(len(self.users) + 1, name, password)
        if user.password != password:
            return None, WRONG_PASSWORD
        return (None, ALREADY_ONLINE) if user.connection else (user, 0)

    def online(self):
        return [user for user in self.users.values() if user.connection]

    def tell_watchers(self, user):
        for watcher in self.watchers[user.number]:
            if watcher.connection:
                watcher.connection.send_presence(user.number)


def presence_block(number, user):
    name = user.name.encode("cp1252", "replace") if user else b""
    return struct.pack("<IIiIII", 0, number, 0, 0, 0, len(name)) + name


class Connection:
    def __init__(self, server, reader, writer):
        self.server, self.reader, self.writer = server, reader, writer
        self.user = None
        self.received = self.sent = 0
        self.start = time.monotonic()

    def write(self, message):
        self.sent += len(message)
        self.writer.write(message)

    async def read(self, count):
        self.received += count
        return await self.reader.readexactly(count)

    def send(self, kind, data=b"", body=b"", user=0, transaction=0, reserved=0):
        number = self.user.number
        self.write(HEADER.pack(kind, number, 0, user, 0, transaction, len(data), reserved) + body + data)

    def send_presence(self, number):
        user = self.server.users.get(number)
        self.send(13 if user and user.connection else 14, presence_block(number, user))

    async def log_in(self):
        kind, *_ = HEADER.unpack(await self.read(HEADER.size))
        _, _, _, name_length, password_length = struct.unpack("<5I", await self.read(20))
        if kind != 37 or not 1 < name_length <= LONGEST_NAME or not 0 < password_length <= LONGEST_NAME:
            return False
        texts = await self.read(name_length + password_length)
        name = texts[: name_length - 1].decode("cp1252", "replace")
        self.user, refusal = self.server.log_in(name, texts[name_length:-1])
        number = self.user.number if self.user else 0
        self.write(struct.pack("<BBHIiIi", 10, refusal, 0, number, 0, number, 0).ljust(48, b"\0"))
        return self.user is not None

    async def run(self):
        if not await self.log_in():
            return
        self.user.connection = self
        self.server.tell_watchers(self.user)
        for message in self.user.waiting:
            self.write(message)
        self.user.waiting.clear()
        probes = asyncio.create_task(self.probe())
        try:
            while await self.serve():
                await self.writer.drain()
        finally:
            probes.cancel()
            self.user.connection = None
            self.server.tell_watchers(self.user)

    async def probe(self):
        while True:
            await asyncio.sleep(30)
            self.send(30, body=bytes(12))

    async def serve(self):
        kind, _, _, number, _, transaction, length, _ = HEADER.unpack(await self.read(HEADER.size))
        if length > MOST_DATA:
            return False
        recipient = struct.unpack("<Ii", await self.read(8))[0] if kind == 9 else 0
        if kind == 20:
            await self.read(4)
        data = await self.read(length)
        about = self.server.users.get(number)

        def answer(**content):
            self.send(kind, transaction=transaction, **content)

        if kind == 9:
            self.forward(self.server.users.get(recipient), data)
        elif kind == 15:
            answer(data=presence_block(number, about))
        elif kind == 16:
            self.server.watchers[number].add(self.user)
            self.send_presence(number)
        elif kind == 17:
            self.server.watchers[number].discard(self.user)
        elif kind == 19:
            answer(reserved=int(bool(about and about.connection)))
        elif kind == 24:
            online = int((time.monotonic() - self.start) * 1000)
            answer(body=struct.pack("<4I", online, len(self.server.online()), self.received, self.sent))
        elif kind == 545:
            answer(user=random.choice(self.server.online()).number, reserved=1)
        elif kind == 801:
            answer()
        return True

    def forward(self, recipient, data):
        if recipient is None or len(data) < USER_BLOCK.size:
            return
        # The sender writes his own name on the message: only this one is true.
        _, _, _, _, length, _, channel = USER_BLOCK.unpack_from(data)
        block = USER_BLOCK.pack(len(data), 0, 0, self.user.number, length, 0, channel) + data[USER_BLOCK.size :]
        message = HEADER.pack(9, recipient.number, 0, self.user.number, 0, 0, len(block), 0) + block
        is_file = block[USER_BLOCK.size :][4:8] == bytes(4)
        if recipient.connection:
            recipient.connection.write(message)
        elif is_file:
            recipient.waiting.append(message)


async def main(port):
    server = Server()

    async def accept(reader, writer):
        try:
            await Connection(server, reader, writer).run()
        except (asyncio.IncompleteReadError, ConnectionError):
            pass
        finally:
            writer.close()

    listener = await asyncio.start_server(accept, os.environ.get("HOST", "127.0.0.1"), port, limit=MOST_DATA)
    print(listener.sockets[0].getsockname()[1], flush=True)
    await listener.serve_forever()


if __name__ == "__main__":
    try:
        asyncio.run(main(int(sys.argv[1]) if len(sys.argv) > 1 else 49152))
    except KeyboardInterrupt:
        pass
