// A chord is a shortcut in one spelling, such as "Ctrl+Alt+Shift+N", so that keys and menus can be compared.

export interface KeyPress {
  key: string
  code: string
  ctrlKey: boolean
  altKey: boolean
  shiftKey: boolean
  metaKey: boolean
}

const MODIFIERS = ['Ctrl', 'Alt', 'Shift', 'Meta']
const MAC_SIGNS: Record<string, string> = { Ctrl: '⌃', Alt: '⌥', Shift: '⇧', Meta: '⌘', Enter: '↩' }
const KEYS_BY_CODE: Record<string, string> = { Equal: '=', Minus: '-', Comma: ',', Backslash: '\\' }

/** From a menu's shortcut, such as "Mod+Shift+N". */
export function chordOf(shortcut: string, mac: boolean): string {
  const names = shortcut.replace('Mod', mac ? 'Meta' : 'Ctrl').split('+')
  return [...MODIFIERS.filter((name) => names.includes(name)), names.at(-1)].join('+')
}

export function chordLabel(chord: string, mac: boolean): string {
  return mac ? chord.replace(/(\w+)\+?/g, (_, name: string) => MAC_SIGNS[name] ?? name) : chord
}

/** What a key press may mean, the likeliest first. */
export function chordsOf(press: KeyPress): string[] {
  const key = keyName(press)
  const chord = (shift: boolean) =>
    [...MODIFIERS.filter((_, at) => [press.ctrlKey, press.altKey, shift, press.metaKey][at]), key].join('+')
  // Many keyboards need Shift for a digit or a sign.
  return press.shiftKey && /^[^A-Z]$/.test(key) ? [chord(true), chord(false)] : [chord(press.shiftKey)]
}

function keyName({ key, code }: KeyPress): string {
  if (key === '+') return '='
  if (/^[ -~]$/.test(key)) return key.toUpperCase()
  if (key.length > 1 && key !== 'Dead') return key
  // A non-Latin layout, or a symbol typed with Option: use the physical key.
  return /^(?:Key|Digit)(.)$/.exec(code)?.[1] ?? KEYS_BY_CODE[code] ?? key
}
