import type { Node } from '@tiptap/pm/model'
import type { BookFormat } from '../../../shared/book/formats'
import type { PageMove } from '../../../shared/book/pages/pages'
import type { BookApi } from '../../../shared/channels/mainWindow'
import type { ParkedView } from './pageView'

export interface PagePlace {
  folder: string
  format: BookFormat
  file: string
}

/** A page that has been read, with what is known of its file. */
export interface Page extends PagePlace {
  /** Bound to the book that the page was read from. */
  api: BookApi
  /** What the file holds, as far as we know. Not the file's own text, or opening a page could rewrite it. */
  saved: Node
  /** The file's own text, as it was last read or written. */
  text: string
  /** Not to be parked when it is left: a new page may get its name. */
  forgotten?: true
}

export interface Parked {
  page: Page
  view: ParkedView
  /** It has words that are neither in its file nor in its history. */
  stranded: boolean
  /** Its file has changed, or may have changed unnoticed while another book was open. */
  doubted?: true
}

export function keyOf({ folder, format, file }: PagePlace): string {
  return `${folder}\n${format}\n${file}`
}

/** A cache of the pages that were open, so that going back restores text, caret, undo history and scroll. */
export class ParkedPages {
  private readonly entries = new Map<string, Parked>()

  put(entry: Parked): void {
    if (!entry.page.forgotten) this.entries.set(keyOf(entry.page), entry)
  }

  take(place: PagePlace): Parked | undefined {
    const entry = this.entries.get(keyOf(place))
    this.entries.delete(keyOf(place))
    return entry
  }

  at(place: PagePlace): Parked | undefined {
    return this.entries.get(keyOf(place))
  }

  entryOf(page: Page): Parked | undefined {
    return [...this.entries.values()].find((entry) => entry.page === page)
  }

  doubtAll(): void {
    for (const entry of this.entries.values()) entry.doubted = true
  }

  firstStranded(): Page | undefined {
    return [...this.entries.values()].find((entry) => entry.stranded)?.page
  }

  /** All are taken out first, so that in a chain (a to b, b to c) no page gets another's state. */
  move(book: Omit<PagePlace, 'file'>, moves: PageMove[]): void {
    const taken = moves.map(({ from, to }) => ({ to, entry: this.take({ ...book, file: from }) }))
    for (const { to, entry } of taken) {
      this.take({ ...book, file: to })
      if (!entry) continue
      entry.page.file = to
      this.put(entry)
    }
  }
}
