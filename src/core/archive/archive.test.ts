/*
 * Pins createZip's output byte by byte, reads archives back through readZip, and checks which
 * archives and entry names are refused. The damaged archives start as sound ones from createZip,
 * whose bytes are then overwritten in place. readZip must answer them with a Refusal, which most
 * cases recognise by part of its sentence. Header offsets are plain numbers here, so they depend
 * on the header layout and on one-byte entry names.
 */
import { randomBytes } from 'node:crypto'
import { join, resolve } from 'node:path'
import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { Refusal } from '../../shared/errors'
import { createZip, dosDateTime } from './createZip'
import { readZip, safeEntryPath } from './readZip'

/**
 * Month 2 is March. The time packs as 9 << 11 | 5 << 5 | 31 >> 1 = 0x48af and the date as 46 << 9
 * | 3 << 5 | 7 = 0x5c67, both stored low byte first.
 */
const NOW = new Date(2026, 2, 7, 9, 5, 31)
const entry = (name: string, text: string, store = false) => ({ name, data: Buffer.from(text), store })

/** An archive of two entries, with fields of its central headers overwritten. */
async function forged(change: (first: Buffer, second: Buffer, end: Buffer) => void): Promise<Buffer> {
  const zip = await createZip([entry('a', 'words '.repeat(1000)), entry('b', 'stored', true)])
  const end = zip.subarray(-22)
  // A subarray shares memory with the archive, so writing through these views changes the zip that
  // is returned. With a one-byte name a central header takes 46 + 1 = 47 bytes, which is where the
  // second begins.
  const first = zip.subarray(end.readUInt32LE(16))
  change(first, first.subarray(47), end)
  return zip
}

describe('writing', () => {
  test('every field is where the format has it', async () => {
    // "é" is one UTF-16 unit but two bytes, so the UTF-8 flag is set and the name length is 2. The
    // directory starts at 30 + 2 + 3 = 35 (0x23) and is 46 + 2 = 48 (0x30) long.
    const shared = '1400 0008 0000 af48 675c c241 2435 03000000 03000000 0200 0000'
    const expected = `504b0304 ${shared} c3a9 616263
      504b0102 1400 ${shared} 0000 0000 0000 00000000 00000000 c3a9
      504b0506 0000 0000 0100 0100 30000000 23000000 0000`
    expect((await createZip([entry('é', 'abc', true)], NOW)).toString('hex')).toBe(expected.replace(/\s/g, ''))
  })

  test('an entry is deflated unless it is to be stored, and a plain name carries no flag', async () => {
    const zip = await createZip([entry('book.json', 'a'.repeat(5000))])
    expect([zip.readUInt16LE(6), zip.readUInt16LE(8)]).toEqual([0, 8])
    expect(zip.length).toBeLessThan(200)
  })

  test('a clock that was never set still gives a date that fits', () => {
    expect(dosDateTime(new Date(1970, 0, 2)).date).toBe(32 + 2)
  })

  test('more entries than the format can count are refused', async () => {
    // The count passes through u16 before any entry is packed, so this fails without compressing
    // anything.
    await expect(createZip(Array(65_536).fill(entry('a', '')))).rejects.toThrow('too much')
  })

  test('what is written is read back', async () => {
    // Empty and repeated names can occur here and must come back unchanged, because readZip leaves
    // names unchecked.
    const entries = fc.array(
      fc.record({ name: fc.string({ unit: 'grapheme' }), data: fc.uint8Array(), store: fc.boolean() }),
    )
    await fc.assert(
      fc.asyncProperty(entries, async (written) => {
        const read = await readZip(await createZip(written))
        expect(read).toEqual(written.map(({ name, data }) => ({ name, data: Buffer.from(data) })))
      }),
    )
  })

  test.each([true, false])('other work goes on beside a large entry (stored: %s)', async (store) => {
    const data = randomBytes(9_000_000)
    let turns = 0
    // Each turn of the event loop adds one, so the count stands still while the main thread is
    // blocked. The handle is renewed every turn, so that clearImmediate cancels the pending one.
    let next = setImmediate(function turn() {
      turns++
      next = setImmediate(turn)
    })
    const zip = await createZip([{ name: 'photo', data, store }])
    const whileWriting = turns
    const [read] = await readZip(zip)
    clearImmediate(next)
    expect(Math.min(whileWriting, turns - whileWriting)).toBeGreaterThan(4)
    expect(read!.data.equals(data)).toBe(true)
  })
})

describe('reading', () => {
  test('an archive by another program, with extra fields and sizes behind the data', async () => {
    const zip = Buffer.from(
      'UEsDBBQACAAIALRYml0AAAAAAAAAABoAAAAGABwAb25lLm1kVVQJAAOEny9rhJ8va3V4CwABBAAAAAAEAAAAAFNW8M9LxYa5AFBLBwiF7F/CCQAAABoAAABQSwECHgMUAAgACAC0WJpdhexfwgkAAAAaAAAABgAYAAAAAAABAAAApIEAAAAAb25lLm1kVVQFAAOEny9rdXgLAAEEAAAAAAQAAAAAUEsFBgAAAAABAAEATAAAAFkAAAAAAA==',
      'base64',
    )
    expect(await readZip(zip)).toEqual([{ name: 'one.md', data: Buffer.from('# One One One One One One\n') }])
  })

  test('the end is found behind the longest comment, and no further', async () => {
    // An empty archive is just the 22-byte end record. With 65,535 bytes behind it the backward
    // search reaches offset 0; with one more it stops at offset 1 and misses the signature.
    const zip = await createZip([])
    expect(await readZip(Buffer.concat([zip, Buffer.alloc(65_535)]))).toEqual([])
    await expect(readZip(Buffer.concat([zip, Buffer.alloc(65_536)]))).rejects.toThrow('not a book file')
    await expect(readZip(zip.subarray(1))).rejects.toThrow('not a book file')
  })

  // The first entry inflates to 6000 bytes and the second stores 6. So 1024 ** 3 - 5999 brings the
  // total to one byte over the limit, and 6001 is one more than inflating yields. A count of 3
  // makes the reader look for a central header where the end record is.
  test.each<[string, Parameters<typeof forged>[0], string]>([
    ['too many entries', (_, __, end) => end.writeUInt16LE(5001, 10), 'too many entries'],
    ['more entries than there are', (_, __, end) => end.writeUInt16LE(3, 10), 'damaged'],
    ['a directory outside the file', (_, __, end) => end.writeUInt32LE(2 ** 32 - 1, 16), 'damaged'],
    ['an entry outside the file', (first) => first.writeUInt32LE(10_000, 42), 'damaged'],
    ['sizes that add up to too much', (_, second) => second.writeUInt32LE(1024 ** 3 - 5999, 24), 'too large'],
    ['a bomb that says it is small', (first) => first.writeUInt32LE(10, 24), 'damaged'],
    ['a bomb that says it is empty', (first) => first.writeUInt32LE(0, 24), 'damaged'],
    ['an entry that is shorter than it says', (first) => first.writeUInt32LE(6001, 24), 'damaged'],
    ['a stored entry of two sizes', (_, second) => second.writeUInt32LE(5, 24), 'damaged'],
    ['data that is cut off', (first) => first.writeUInt32LE(4, 20), 'damaged'],
    ['another compression', (first) => first.writeUInt16LE(12, 10), 'uses a compression'],
  ])('refuses %s', async (_, change, sentence) => {
    await expect(readZip(await forged(change))).rejects.toThrow(sentence)
  })

  test('entries that share their data are refused: they could keep the reader busy without end', async () => {
    const zip = await createZip(['a', 'b'].map((name) => ({ name, data: randomBytes(name === 'a' ? 5000 : 0) })))
    const first = zip.subarray(zip.readUInt32LE(zip.length - 6))
    // Both central headers now point at the data of "a". Counting its 5000 or so bytes twice
    // exceeds the archive's length, which is what readZip checks.
    first.copy(first, 47, 0, 47)
    await expect(readZip(zip)).rejects.toThrow('damaged')
  })

  test('whatever is damaged, the failure is a sentence and the limits hold', async () => {
    const sound = await forged(() => {})
    const damage = fc.array(fc.tuple(fc.nat(sound.length - 1), fc.nat(255)), { minLength: 1, maxLength: 6 })
    await fc.assert(
      fc.asyncProperty(damage, async (bytes) => {
        const zip = Buffer.from(sound)
        for (const [at, value] of bytes) zip[at] = value
        // Either outcome is accepted, since a changed byte may only alter a name. The limit is
        // exactly the sound content, 6000 + 6 bytes, and a failure other than a Refusal, such as a
        // RangeError from a read past the end, fails the test.
        await readZip(zip, { entries: 2, bytes: 6006 }).then(
          (read) => expect(Buffer.concat(read.map(({ data }) => data)).length).toBeLessThanOrEqual(6006),
          (failure) => expect(failure).toBeInstanceOf(Refusal),
        )
      }),
      { numRuns: 500 },
    )
  })
})

describe('safeEntryPath', () => {
  const folder = resolve('book')

  test('puts a plain name below the folder', () => {
    expect(safeEntryPath(folder, 'Chapters/One...two.md')).toBe(join(folder, 'Chapters', 'One...two.md'))
  })

  // safeEntryPath itself refuses the backslashes; the other names are left to resolveInside.
  test.each([
    '',
    '../x',
    'a/../../x',
    '/etc/x',
    'a//b',
    'a/',
    '.kvlettrow/house.json',
    'a/./b',
    '..\\x',
    'a\\b',
    'a\0',
  ])('refuses %j', (name) => expect(safeEntryPath(folder, name)).toBeUndefined())
})
