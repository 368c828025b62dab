// Texts are written as a Mac shows them ("⌘⇧E", "Show in Finder") and reworded here for the other platforms.

export type Platform = 'mac' | 'windows' | 'linux'

/** In the order in which Windows and Linux name them. */
const MODIFIERS = { Ctrl: /[⌘⌃]/, Alt: /⌥/, Shift: /⇧/ }
const KEYS: Record<string, string> = { '↩': 'Enter', '⌫': 'Backspace' }
/** The menu has other keys for Redo and Replace there. */
const OTHER_KEYS: Record<string, string> = { '⌘⇧Z': 'Ctrl+Y', '⌘⇧H': 'Ctrl+H' }

/** Only for the application's own words: a book called "The Finder" must not pass through here. */
export function platformWords(text: string, platform: Platform): string {
  const named = text.replace(/(?<![⌘⌃⌥⇧])↩/g, platform === 'mac' ? 'Return' : 'Enter')
  if (platform === 'mac') return named
  // The manual's lines may break between any two words.
  return named
    .replace(/([⌘⌃⌥⇧]+)([^\s)-]?)/g, (chord, signs: string, key: string) => {
      const held = Object.entries(MODIFIERS).flatMap(([name, sign]) => (sign.test(signs) ? [name] : []))
      return OTHER_KEYS[chord] ?? (key ? [...held, KEYS[key] ?? key] : held).join('+')
    })
    .replace(/\b((?:Show|Open)(?:\s+[A-Z]\w+)*)\s+in\s+Finder\b/g, '$1 in Folder')
    .replace(/\b(?:the\s+)?Finder\b/g, platform === 'windows' ? 'File Explorer' : 'the file manager')
}
