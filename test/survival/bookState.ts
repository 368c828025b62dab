import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { loadProject } from '../../src/core/book/loadProject'
import { readAllChapters } from '../../src/core/book/pages/pageStore'
import { listSnapshots, readSnapshot } from '../../src/core/book/pages/snapshots'

/** A page is known by the id in its text, whatever it is called by now. */
export interface PageState {
  id: string
  version: number
  file: string
  leftOut: boolean
  done: boolean
}

/** All that one author was promised about the book. */
export interface BookState {
  pages: PageState[]
  count: number
}

/** What an author tells the test: the book as it is for certain, or as it may be after the step that follows. */
export type Report =
  { started: true } | { found: BookState } | { trying: BookState } | { done: true } | { failed: true }

export function pageBody(id: string, version: number): string {
  return `${`Words of ${id} in version ${version}.\n`.repeat(40)}The end.\n`
}

function wholeText(text: string, where: string): { id: string; version: number } {
  const [, id = '', version] = /Words of (\w+) in version (\d+)/.exec(text) ?? []
  if (!text.endsWith(`\n\n${pageBody(id, Number(version))}`)) throw new Error(`${where} holds no whole text: ${text}`)
  return { id, version: Number(version) }
}

/** Loads the book and returns the pages of one author. Fails when a text is torn or a record is on the wrong page. */
export async function stateOf(root: string, author: string): Promise<BookState> {
  const project = await loadProject(root)
  const stored = (file: string) => JSON.parse(readFileSync(join(root, file), 'utf8'))
  const pages: PageState[] = []
  for (const { file, text, leftOut = false, status } of await readAllChapters(project)) {
    const { id, version } = wholeText(text, file)
    if (!id.startsWith(author)) continue
    if (stored('.kvlettrow/translation.json').pages[file] !== `${id}.md`) throw new Error(`${file} lost its original`)
    const [newest] = await listSnapshots(root, file)
    const history = newest && wholeText(await readSnapshot(root, file, newest.id), newest.id).id
    if (history ? history !== id : version > 0) throw new Error(`${file} lost its history`)
    pages.push({ id, version, file, leftOut, done: status === 'done' })
  }
  return { pages, count: stored('book.json').meta?.[`count-${author}`] ?? 0 }
}
