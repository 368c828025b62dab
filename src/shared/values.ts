// Small functions on plain values, for every topic. First those of the cleaners: what comes from a file, a page or the
// backend may be anything.

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

export function asList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** The first `most` items of a list, each as a record. */
export function asRecords(value: unknown, most?: number): Record<string, unknown>[] {
  return asList(value).slice(0, most).map(asRecord)
}

/** The value when it is a text, cut to `most` characters; else the empty text. */
export function asText(value: unknown, most?: number): string {
  return typeof value === 'string' ? value.slice(0, most) : ''
}

/** The items of a list that are texts. */
export function asTextList(value: unknown): string[] {
  return asList(value).filter((item) => typeof item === 'string')
}

/** The members of a record that are texts. */
export function asTexts(value: unknown): Record<string, string> {
  const entries = Object.entries(asRecord(value))
  return Object.fromEntries(entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}

/** Without the characters that turn the direction of all that follows, also behind the name or title that has them. */
export function withoutOverrides(text: string): string {
  return text.replace(/[\u202a-\u202e\u2066-\u2069]/g, '')
}

/** A text, number or truth value as text, without control characters other than tabs and line breaks. */
export function plainText(value: unknown): string {
  if (typeof value === 'object' || value === undefined) return ''
  return withoutOverrides(String(value).replace(/[\0-\x08\v\f\x0e-\x1f]/g, ''))
}

export function cutPlainText(value: unknown, most: number): string {
  return plainText(value).slice(0, most)
}

/** On one line, trimmed, with single spaces. */
export function squeeze(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** On one line and cut, with a space for every run of white space and control characters. */
export function cleanLine(value: unknown, most: number): string {
  return squeeze(withoutOverrides(asText(value)).replace(/[\0-\x1f\x7f]/g, ' ')).slice(0, most)
}

/** Text that may have several lines, without other control characters, trimmed and cut. */
export function cleanText(value: unknown, most?: number): string {
  return withoutOverrides(asText(value))
    .replace(/\r\n?/g, '\n')
    .replace(/[\0-\x08\x0b-\x1f\x7f]/g, '')
    .trim()
    .slice(0, most)
}

/** As `cleanText`, with at most one blank line in a row. */
export function cleanParagraphs(value: unknown, most: number): string {
  return cleanText(value)
    .replace(/\n{3,}/g, '\n\n')
    .slice(0, most)
}

/** Unlike `cleanLine`, it drops control characters without a trace. */
export function paragraphsAsLine(value: unknown, most: number): string {
  return squeeze(cleanParagraphs(value, most))
}

/** The parts between blank lines, each on one line. */
export function paragraphsOf(text: string): string[] {
  return text
    .split(/\n\s*\n/)
    .map(squeeze)
    .filter(Boolean)
}

export function asNumber(value: unknown): number {
  return isNumber(value) ? value : 0
}

/** Milliseconds, from a number or a date in text; else 0, also for a number that no `Date` can hold. */
export function asTime(value: unknown): number {
  return new Date(isNumber(value) ? value : asText(value)).getTime() || 0
}

/** The value when it is a date in text; else null. */
export function asDateText(value: unknown): string | null {
  return typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? value : null
}

/** The first item of each key, in their order. */
export function uniqueBy<T>(items: readonly T[], key: (item: T) => unknown): T[] {
  const seen = new Set()
  return items.filter((item) => !seen.has(key(item)) && seen.add(key(item)))
}

/** Makes each value once. */
export function cached<Key, T>(make: (key: Key) => T): (key: Key) => T {
  const cache = new Map<Key, T>()
  return (key) => {
    const value = cache.get(key) ?? make(key)
    cache.set(key, value)
    return value
  }
}

/** `Map.groupBy`, which Node 20 lacks. */
export function groupBy<T, Key>(items: readonly T[], keyOf: (item: T) => Key): Map<Key, [T, ...T[]]> {
  const groups = new Map<Key, [T, ...T[]]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

/** The groups alone, in the order in which their first items come. */
export function groupsOf<T>(items: readonly T[], keyOf: (item: T) => unknown): [T, ...T[]][] {
  return [...groupBy(items, keyOf).values()]
}

/** How many of the items pass the test, when all that do come first. For long lists, since it asks only a few. */
export function countLeading<T>(items: readonly T[], passes: (item: T) => boolean): number {
  let count = 0
  for (let end = items.length; count < end; ) {
    const middle = (count + end) >> 1
    if (passes(items[middle] as T)) count = middle + 1
    else end = middle
  }
  return count
}

export function fileSizeSaid(bytes: number): string {
  return bytes >= 1024 ** 2 ? `${(bytes / 1024 ** 2).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / 1024))} KB`
}

/** A line of facts, without those that are not known. */
export function dotted(...facts: unknown[]): string {
  return facts.filter(Boolean).join(' · ')
}

let collator: Intl.Collator | undefined

/** Ignores case and accents, and compares numbers by value. */
export function naturalCompare(a: string, b: string): number {
  // Made at first use: loading the locale's tables would slow the window's start.
  collator ??= new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })
  return collator.compare(a, b)
}

export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/** "1 word", "2,500 words". */
export function countText(count: number, word: string): string {
  return `${count.toLocaleString()} ${word}${count === 1 ? '' : 's'}`
}

/** "1 change", "2500 changes": the same in every locale, for texts that are stored or go to an AI app. */
export function plainCountText(count: number, word: string): string {
  return `${count} ${word}${count === 1 ? '' : 's'}`
}

/** "a", "a and b", "a, b and c". */
export function listText(items: readonly (string | number)[]): string {
  return items.length > 1 ? `${items.slice(0, -1).join(', ')} and ${items.at(-1)}` : items.join('')
}

/** The first `most` of the texts, with an ellipsis when there are more. */
export function firstFew(texts: readonly string[], most: number, separator = ', '): string {
  return texts.slice(0, most).join(separator) + (texts.length > most ? '…' : '')
}

/** The first `most` characters of the text, with an ellipsis when there are more. */
export function clipText(text: string, most = 80): string {
  // A character takes two places at most, and the text may be a whole page.
  const characters = [...text.slice(0, 2 * most + 1)]
  return characters.length > most ? `${characters.slice(0, most).join('').trimEnd()}…` : text
}

/** For a file name, whose length is counted in UTF-8. Never cuts inside a character. */
export function cutToBytes(text: string, mostBytes: number): string {
  return text.slice(0, new TextEncoder().encodeInto(text, new Uint8Array(mostBytes)).read)
}

/** In pieces of at most so many characters, cut at white space where there is any. */
export function piecesOf(text: string, most: number): string[] {
  const pieces = text.match(new RegExp(`.{1,${most}}(?:\\s|$)|.{1,${most}}`, 'gs')) ?? ['']
  return pieces.map((piece) => piece.trim())
}

/** Percent-decoded, or as it is when it can't be. */
export function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export function asFlag(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined
}

/** For a flag that is stored only while it is set. */
export function onlyTrue(value: unknown): true | undefined {
  return value === true || undefined
}

/** A colour of the form #rrggbb, in small letters. */
export function hexColor(value: unknown): string | undefined {
  return /^#[0-9a-f]{6}$/i.exec(asText(value))?.[0].toLowerCase()
}

export function isNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

export function isWhole(value: unknown, least: number, most = Infinity): value is number {
  return isNumber(value) && Number.isInteger(value) && value >= least && value <= most
}

export function oneOf<T>(choices: readonly T[], value: unknown): T | undefined {
  return choices.find((choice) => choice === value)
}

/** The value when it is one of the table's own keys. */
export function keyOf<Table extends object>(table: Table, value: unknown): keyof Table | undefined {
  return typeof value === 'string' && Object.hasOwn(table, value) ? (value as keyof Table) : undefined
}

export function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}

/** The number below which this part of them lies, or `ofNone` without any. */
export function quantile(numbers: readonly number[], part: number, ofNone = 0): number {
  return numbers.toSorted((a, b) => a - b)[Math.floor(part * numbers.length)] ?? ofNone
}

export function median(numbers: readonly number[], ofNone?: number): number {
  return quantile(numbers, 0.5, ofNone)
}

export function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value))
}

/** Rounded, without the noise that sums of decimals leave. */
export function decimal(figure: number, places = 4): number {
  return Number(figure.toFixed(places))
}

/** The record without its undefined members: in what we store, absent means no key. */
export function compact<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T
}

/** Undefined when the text is not JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** For each item of the ties, all that are tied to it, be it by way of others. */
export function tiedTogether<T>(ties: readonly (readonly T[])[]): Map<T, readonly T[]> {
  const groups = new Map<T, readonly T[]>()
  for (const tie of ties) {
    if (tie.length < 2 || tie.every((item) => groups.get(tie[0] as T)?.includes(item))) continue
    const all = [...new Set(tie.flatMap((item) => groups.get(item) ?? item))]
    for (const item of all) groups.set(item, all)
  }
  return groups
}
