// The browser's debugging protocol in its binary form: CBOR, in which every map and array lies in an envelope that
// tells its length. Bytes travel as they are. As JSON they would take a third more, and the browser twice the time.

/** A tag that announces encoded data, and the start of a byte string whose length follows in 4 bytes. */
const ENVELOPE = [0xd8, 0x18, 0x5a]
export const HEAD_LENGTH = ENVELOPE.length + 4

const BYTES = 0x5a
const TEXT = 0x7a
const POSITIVE = 0x1a
const NEGATIVE = 0x3a
const DOUBLE = 0xfb
const BINARY = 0xd6
const ARRAY = 0x9f
const MAP = 0xbf
const END = 0xff
const FALSE = 0xf4
const TRUE = 0xf5
const NULL = 0xf6

const isInt32 = (value: number) => value === (value | 0) && !Object.is(value, -0)
const membersOf = (value: object) => Object.entries(value).filter(([, member]) => member !== undefined)

export function encode(message: object): Buffer {
  const buffer = Buffer.allocUnsafe(sizeOf(message))
  let at = 0

  const put = (...bytes: number[]) => {
    for (const byte of bytes) buffer[at++] = byte
  }
  const putHead = (kind: number, length: number) => {
    put(kind)
    at = buffer.writeUInt32BE(length, at)
  }

  function write(value: unknown): void {
    if (typeof value === 'string') {
      putHead(TEXT, 0)
      const length = buffer.write(value, at)
      buffer.writeUInt32BE(length, at - 4)
      at += length
    } else if (typeof value === 'number') {
      if (isInt32(value)) putHead(value < 0 ? NEGATIVE : POSITIVE, value < 0 ? -1 - value : value)
      else {
        put(DOUBLE)
        at = buffer.writeDoubleBE(value, at)
      }
    } else if (value instanceof Uint8Array) {
      put(BINARY)
      putHead(BYTES, value.length)
      buffer.set(value, at)
      at += value.length
    } else if (typeof value === 'object' && value !== null) {
      put(...ENVELOPE, 0, 0, 0, 0)
      const start = at
      if (Array.isArray(value)) {
        put(ARRAY)
        value.forEach(write)
      } else {
        put(MAP)
        for (const member of membersOf(value)) member.forEach(write)
      }
      put(END)
      buffer.writeUInt32BE(at - start, start - 4)
    } else if (typeof value === 'boolean') put(value ? TRUE : FALSE)
    else put(NULL)
  }

  write(message)
  return buffer
}

function sizeOf(value: unknown): number {
  const sum = (values: unknown[]) => values.reduce<number>((size, one) => size + sizeOf(one), 0)
  if (typeof value === 'string') return 5 + Buffer.byteLength(value)
  if (typeof value === 'number') return isInt32(value) ? 5 : 9
  if (value instanceof Uint8Array) return 6 + value.length
  if (typeof value !== 'object' || value === null) return 1
  return HEAD_LENGTH + 2 + sum(Array.isArray(value) ? value : membersOf(value).flat())
}

/** Whether these bytes, which may be few, can be the start of a message. */
export function beginsMessage(bytes: Buffer): boolean {
  return ENVELOPE.every((byte, at) => at >= bytes.length || bytes[at] === byte)
}

/** The length of the message whose head this is. */
export function messageLength(head: Buffer): number {
  return HEAD_LENGTH + head.readUInt32BE(ENVELOPE.length)
}

/** Bytes come as base64, as the protocol's types have them. */
export function decode(message: Buffer): unknown {
  let at = 0

  /** A number or length follows its kind in 0, 1, 2 or 4 bytes. */
  function readCount(first: number): number {
    const size = [1, 2, 4][(first & 0x1f) - 24]
    if (!size) return first & 0x1f
    at += size
    return message.readUIntBE(at - size, size)
  }

  function readText(first: number, encoding: BufferEncoding): string {
    const length = readCount(first)
    at += length
    return message.toString(encoding, at - length, at)
  }

  function read(): unknown {
    const first = message.readUInt8(at++)
    const kind = first >> 5
    if (kind === 0) return readCount(first)
    if (kind === 1) return -1 - readCount(first)
    if (kind === 2) return readText(first, 'utf16le')
    if (kind === 3) return readText(first, 'utf8')
    if (first === BINARY) return readText(message.readUInt8(at++), 'base64')
    if (first === ENVELOPE[0]) {
      at += HEAD_LENGTH - 1
      return read()
    }
    if (first === DOUBLE) {
      at += 8
      return message.readDoubleBE(at - 8)
    }
    if (first === ARRAY) return readUntilEnd(read)
    if (first === MAP) return Object.fromEntries(readUntilEnd(() => [read(), read()]))
    if (first === TRUE || first === FALSE) return first === TRUE
    if (first === NULL) return null
    throw new Error(`The browser sent the unknown sign ${first}.`)
  }

  function readUntilEnd<T>(readOne: () => T): T[] {
    const found: T[] = []
    while (message[at] !== END) found.push(readOne())
    at++
    return found
  }

  return read()
}
