// Paths inside a book go from the book folder, with "/" on every system. The empty path is the book folder itself.

export const BOOK_FILE = 'book.json'
/** The hidden folder of the application's own records about a book. */
export const META_DIR = '.kvlettrow'
export const PUBLISH_FOLDER = 'Publish'

export interface BookFolders {
  chapters: string
  /** The private pages. */
  journal: string
  notes: string
  illustrations: string
  cover: string
  /** Names of folders inside the chapters folder. */
  parts?: string[]
}

export const NEW_BOOK_FOLDERS: Readonly<BookFolders> = {
  chapters: 'Chapters',
  journal: 'Journal',
  notes: 'Production Notes',
  illustrations: 'Illustrations',
  cover: 'Cover',
}

export const NOT_SET_UP = 'Open this book once first: the app has not set it up yet.'
export const FOLDER_GONE = 'This book’s folder is not where it was'

export function folderGoneOnOpen(folder: string): string {
  return `${FOLDER_GONE} (${folder}), so the book cannot be opened. If it was moved or renamed, put it back, or open it where it is now with File > Open Book….`
}

export function folderGoneOnSave(folder: string): string {
  return `${FOLDER_GONE} (${folder}), so this page cannot be saved. Your words are still here on the page. Put the folder back and they are saved the next time you type; or copy them somewhere safe before you close the window.`
}

export function inFolder(folder: string, name: string): string {
  return folder ? `${folder}/${name}` : name
}

export function folderOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')))
}

export function fileNameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1)
}

/** The last segment of a path of any system. */
export function baseName(path: string): string {
  return path.split(/[\\/]/).findLast(Boolean) ?? ''
}

/** A page's path from the chapters folder: the name under which book.json keeps its place and its kind. */
export function entryOf(chapters: string, file: string): string {
  return chapters && file.startsWith(`${chapters}/`) ? file.slice(chapters.length + 1) : file
}

/** The part folders as paths from the book folder. */
export function partFolders(folders: BookFolders): string[] {
  return (folders.parts ?? []).map((part) => inFolder(folders.chapters, part))
}

/** The path in our form, or undefined when it leaves the book or leads through a hidden folder. */
export function safeFolder(value: unknown): string | undefined {
  if (typeof value !== 'string' || /^([\\/]|[a-z]:)/i.test(value)) return undefined
  const segments = value.split(/[\\/]/).filter(Boolean)
  return segments.some((segment) => segment.startsWith('.')) ? undefined : segments.join('/')
}
