// What a Word file tells of its editor's changes.

export interface TrackedParagraph {
  /** Before the changes, trimmed. A run of white space is "\n" with a line break, "\t" between cells, else a space. */
  was: string
  /** After them, likewise. */
  now: string
  /** Its end mark was inserted: before, it ran on into the next paragraph. */
  added: boolean
  /** Its end mark was deleted: now it runs on into the next paragraph. */
  joined: boolean
}

export interface WordComment {
  author: string
  text: string
  /** The words that it covers, before the changes. */
  anchor: string
  /** The index of the paragraph in which it starts, or -1. */
  paragraph: number
}

/** One that the editor inserted. */
export interface NewPicture {
  /** Often that of its file. Empty, like the description, where the Word file has none. */
  name: string
  description: string
  /** The words before it in its paragraph, after the changes. */
  before: string
  /** That paragraph's index, or -1. */
  paragraph: number
}

export interface TrackedChanges {
  paragraphs: TrackedParagraph[]
  comments: WordComment[]
  pictures: NewPicture[]
  /** The most active first. */
  authors: string[]
  /** How many tracked changes are of formatting. */
  formatting: number
  /** The changed paragraphs of headers and footers, which are on no page. */
  margins: TrackedParagraph[]
  /** How many of these the editor deleted or inserted. */
  objects: { picturesDeleted: number; pageBreaksInserted: number; pageBreaksDeleted: number }
}

export function hasChanges({ paragraphs, comments, pictures, margins, objects }: TrackedChanges): boolean {
  if (comments.length + pictures.length + margins.length > 0 || Object.values(objects).some(Boolean)) return true
  return paragraphs.some(({ was, now, added, joined }) => was !== now || added !== joined)
}

/** The paragraphs after `at` that formed one paragraph with it before the changes, or do after them. */
export function continuation(paragraphs: readonly TrackedParagraph[], at: number, mark: 'added' | 'joined') {
  let last = at
  while (paragraphs[last]?.[mark]) last++
  return paragraphs.slice(at + 1, last + 1)
}
