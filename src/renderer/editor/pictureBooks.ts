// Picture books are a feature that the server, or a flag, switches on.

interface Switches {
  pictureBooks: boolean
}

let on = false

export function setPictureBooks(value: unknown): void {
  on = value === true
}

export function pictureBooksOn(): boolean {
  return on
}

export function pictureBooksSettings(switches: Switches, flag: boolean): Switches {
  return flag ? { pictureBooks: true } : switches
}

export function isPictureBook(flag: boolean, switches: Switches): boolean {
  return flag || switches.pictureBooks
}

/** The text without the stretches that are meant for makers of picture books only. */
export function withoutPictureBookBlocks(text: string): string {
  return text.replace(/<!--\s*picture-books\s*-->.*?<!--\s*\/picture-books\s*-->/gs, '')
}
