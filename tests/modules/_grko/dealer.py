"""A dealer's program. It knows nothing of the suite but support/conduit/README.md."""
import socket
import struct


class Refused(Exception):
    pass


def escaped(text):
    return str(text).replace("\\", "\\\\").replace("\t", "\\t").replace("\n", "\\n")


def unescaped(text):
    out, at = [], 0
    while at < len(text):
        if text[at] == "\\" and at + 1 < len(text):
            at += 1
            out.append({"t": "\t", "n": "\n"}.get(text[at], text[at]))
        else:
            out.append(text[at])
        at += 1
    return "".join(out)


class Answer:
    def __init__(self, text):
        lines = text.split("\n")
        self.result, self.texts, self.addresses = lines[0], {}, {}
        for line in lines[1:]:
            if line:
                field, number, address, words = line.split("\t")
                self.texts[int(field), int(number)] = unescaped(words)
                self.addresses[int(field), int(number)] = int(address)

    def text(self, field, line=1):
        return self.texts.get((field, line), "")

    def address(self, field, line=1):
        return self.addresses.get((field, line), 0)

    def column(self, field):
        return [self.texts[key] for key in sorted(self.texts) if key[0] == field]

    @property
    def messages(self):
        return " / ".join(self.column(99))


class Dealer:
    CALL, ANSWER = 5, 6

    def __init__(self, path):
        self.line = socket.socket(socket.AF_UNIX, socket.SOCK_STREAM)
        self.line.settimeout(60)
        self.line.connect(path)

    def close(self):
        self.line.close()

    def send(self, kind, body):
        self.line.sendall(struct.pack("<II", kind, len(body)) + body)

    def receive(self, count):
        got = b""
        while len(got) < count:
            more = self.line.recv(count - len(got))
            if not more:
                raise Refused("the line was closed")
            got += more
        return got

    def answer(self):
        kind, length = struct.unpack("<II", self.receive(8))
        assert kind == self.ANSWER, kind
        return Answer(self.receive(length).decode("utf-8"))

    def call(self, function, *request):
        """Each part of the request is (field, line, text) or (field, line, text, address)."""
        lines = [function]
        for field, line, text, *address in request:
            lines.append("%d\t%d\t%d\t%s" % (field, line, address[0] if address else 0, escaped(text)))
        self.send(self.CALL, "\n".join(lines).encode("utf-8"))
        return self.answer()
