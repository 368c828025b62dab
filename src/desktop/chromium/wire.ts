// JSON, extended: a string starting with "~" encodes a value that JSON cannot hold. Runs in the main process and the
// pages.

export function toWire(value: unknown): string {
  return JSON.stringify(pack(value))
}

export function fromWire(text: string): unknown {
  return unpack(JSON.parse(text))
}

function pack(value: unknown): unknown {
  if (typeof value === 'string') return value[0] === '~' ? `~${value}` : value
  if (typeof value === 'number') return Number.isFinite(value) ? value : `~n${value}`
  if (typeof value === 'boolean' || value === null) return value
  if (typeof value !== 'object') return '~u'
  if (Array.isArray(value)) return Array.from(value, pack)
  if (value instanceof Uint8Array) return `~b${toBase64(value)}`
  if (value instanceof ArrayBuffer) return pack(new Uint8Array(value))
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, pack(member)]))
}

function unpack(value: unknown): unknown {
  if (typeof value === 'string' && value[0] === '~') {
    if (value[1] === '~') return value.slice(1)
    if (value[1] === 'n') return Number(value.slice(2))
    return value[1] === 'b' ? fromBase64(value.slice(2)) : undefined
  }
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(unpack)
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, unpack(member)]))
}

function toBase64(bytes: Uint8Array): string {
  if (typeof Buffer === 'function') return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64')
  let letters = ''
  for (let at = 0; at < bytes.length; at += 0x8000)
    letters += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + 0x8000))
  return btoa(letters)
}

function fromBase64(text: string): Uint8Array {
  if (typeof Buffer === 'function') return new Uint8Array(Buffer.from(text, 'base64'))
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let at = 0; at < bytes.length; at++) bytes[at] = letters.charCodeAt(at)
  return bytes
}
