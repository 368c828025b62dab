// A lost "left out" or "unnumbered" mark only shows in the printed book. So these marks are remembered in memory, and
// restored when another program writes an older book.json over ours. Each is restored once only: two copies of the
// application that disagree would otherwise rewrite the file without end.

import { inBookTurn } from '../../core/book/bookTurn'
import { loadProject } from '../../core/book/loadProject'
import { identityOf } from '../../core/book/pages/pageMemory'
import { type OwnChange, onOwnChange, readBookJson, updateBookJson } from '../../core/book/settings/bookJsonFile'
import type { BookJson } from '../../shared/book/bookJson'
import { BOOK_FILE } from '../../shared/book/folders'
import { fileAfter, withListed } from '../../shared/book/pages/pageRecords'
import type { ProjectRecord } from '../../shared/book/project'
import type { Host } from '../host'

const CHECK_AFTER_MS = 600
const MARK_KINDS = ['leftOut', 'unnumbered'] as const

type MarkKind = (typeof MARK_KINDS)[number]
/** By file: whether it must be in that list or must not, and the `identityOf` the page that was meant. */
type Marks = Record<MarkKind, Map<string, { on: boolean; page: object }>>

interface LostMark {
  kind: MarkKind
  file: string
  on: boolean
}

export interface KeptMarks {
  /** Remembers the author's choice for a page, even one that did not change book.json. */
  markSet(project: ProjectRecord, kind: MarkKind, file: string): void
  /** Checks the open book's marks, debounced. */
  marksSoon(): void
  /** The book has left that folder. */
  forget(folder: string): void
}

/** Our own writes are intended, so the remembered marks follow them. */
function follow(marks: Marks, { folder, before, after, renamed, gone }: OwnChange): void {
  for (const kind of MARK_KINDS) {
    const kept = new Map(Array.from(marks[kind], ([file, mark]) => [fileAfter(renamed, file), mark]))
    const was = new Set(before[kind]?.map((file) => fileAfter(renamed, file)))
    const is = new Set(after[kind])
    for (const file of [...was, ...is])
      if (was.has(file) !== is.has(file)) kept.set(file, { on: is.has(file), page: identityOf(folder, file) })
    for (const file of gone) kept.delete(file)
    marks[kind] = kept
  }
}

function lostIn(book: BookJson, marks: Marks): LostMark[] {
  // A file that is missing or damaged has lost more than marks. Loading sets it up again, and then it is checked.
  if (!book.folders) return []
  return MARK_KINDS.flatMap((kind) =>
    Array.from(marks[kind], ([file, { on }]) => ({ kind, file, on })).filter(
      ({ file, on }) => on !== (book[kind] ?? []).includes(file),
    ),
  )
}

/** After another program's renumbering, a file of the same name is another chapter. */
function forgetReplaced(folder: string, marks: Marks): void {
  for (const kind of MARK_KINDS)
    for (const [file, { page }] of marks[kind]) if (page !== identityOf(folder, file)) marks[kind].delete(file)
}

/** Returns the marks that it put back. Call inside the book's turn. */
async function putBack(folder: string, marks: Marks): Promise<LostMark[]> {
  forgetReplaced(folder, marks)
  if (lostIn(await readBookJson(folder), marks).length === 0) return []

  // Compare again under book.json's lock, so that no other write can come in between.
  let lost: LostMark[] = []
  await updateBookJson(folder, (stored) => {
    forgetReplaced(folder, marks)
    lost = lostIn(stored, marks)
    for (const { kind, file, on } of lost) stored[kind] = withListed(stored[kind], file, on)
    return stored
  })
  for (const { kind, file } of lost) marks[kind].delete(file)
  return lost
}

export function makeKeptMarks({ book, window }: Pick<Host, 'book' | 'window'>): KeptMarks {
  const byFolder = new Map<string, Marks>()
  let timer: NodeJS.Timeout | undefined

  function marksOf(folder: string): Marks {
    const marks = byFolder.get(folder) ?? { leftOut: new Map(), unnumbered: new Map() }
    byFolder.set(folder, marks)
    return marks
  }

  async function keepMarks(): Promise<void> {
    const folder = book.folder()
    const lost = await inBookTurn(folder, () => putBack(folder, marksOf(folder)))
    if (lost.length === 0) return

    const project = book.adoptIfCurrent(await loadProject(folder))
    if (book.get() !== project) return
    window.send('onBookChanged', { files: [BOOK_FILE] })
    const names = lost.map(({ kind, file }) => `${kind}:${file}`).join(', ')
    console.warn(`book.json was rewritten by another program without ${names}; put back.`)
  }

  onOwnChange((change) => follow(marksOf(change.folder), change))

  return {
    markSet({ folder, chapters }, kind, file) {
      const page = chapters.find((page) => page.file === file)
      if (page) marksOf(folder)[kind].set(file, { on: page[kind] === true, page: identityOf(folder, file) })
    },
    marksSoon() {
      clearTimeout(timer)
      // A check that fails, or finds no book open, is made again at the file's next change.
      timer = setTimeout(() => keepMarks().catch(() => {}), CHECK_AFTER_MS)
    },
    forget: (folder) => void byFolder.delete(folder),
  }
}
