// A page's name and the heading on it follow each other, whichever of the two the author changes.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { cleanName } from '../../shared/book/names'
import { isNumberOnlyName } from '../../shared/book/numbering/typedNumbers'
import { fileAfter } from '../../shared/book/pages/pageRecords'
import { isInContents, type PageEntry, type PageMove } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { curlQuotes } from '../../shared/book/text/quotes'
import {
  addedTitle,
  asRenamed,
  loose,
  nameOnPage,
  orderPrefixOf,
  readsAs,
  renamedHeading,
  titleForName,
} from '../../shared/book/text/renamedHeading'
import { numbersOn } from '../../shared/bookStyle/chapterNumbers'
import { squeeze } from '../../shared/values'
import { keysWaitFor } from '../design/keysWait'
import { firstTitleHeading } from '../editor/model/firstTitleHeading'
import { Timer } from '../editor/session/timer'
import { areaState, perBook } from '../root/areaState'
import { currentBookPage, pageShown } from '../root/book'
import { follow, followEditor } from '../root/follow'
import type { Root, RootStore } from '../root/store'
import { spreadShown } from '../spread/state'

const SYNC_DELAY_MS = 350

interface Heading {
  /** Among the page's headings. */
  index: number
  level: number
  text: string
}

/** The heading that matched the page's name, with its text at that time. */
type Tracked = Heading & { file: string }

interface Names {
  /** The page whose name is being edited in the sidebar. */
  renaming: string | null
  setRenaming(file: string | null): Promise<void>
  renameWithHeading(file: string, name: string): Promise<void>
  trackHeading(): void
  /** Renames the open page after its edited heading. Never rejects, and never takes the input away. */
  syncNameToHeading(): Promise<void>
  /** Call it when a page's menu or question opens. The result tells the page's file by the time of the answer. */
  followPage(file: string): () => Promise<string>
  followMoves(moves: PageMove[]): void
}

interface Place {
  from: number
  to: number
}

/** A picture, a comment or a footnote's mark. */
function isNoWord({ type, attrs, text }: Node): boolean {
  if (type.name === 'rawInline') return /^(<!--|\[\^)/.test(attrs.raw)
  return type.name === 'image' || text?.trim() === ''
}

/** From the first word to the last. Undefined for a title that is only a picture. */
function wordsIn(heading: Node, start: number): Place | undefined {
  let words = heading.childCount === 0 ? { from: start, to: start } : undefined
  heading.forEach((child, offset) => {
    if (isNoWord(child)) return
    const [from, { text }] = [start + offset, child]
    words = {
      from: words?.from ?? from + (text?.search(/\S/) ?? 0),
      to: from + (text?.trimEnd().length ?? child.nodeSize),
    }
  })
  return words
}

function headingsOf(doc: Node) {
  const headings: (Heading & { words?: Place })[] = []
  doc.descendants((node, position) => {
    if (node.type.name === 'heading') {
      const words = wordsIn(node, position + 1)
      headings.push({ index: headings.length, level: node.attrs.level, text: squeeze(node.textContent), words })
    }
    return !node.isTextblock
  })
  return headings
}

/** The page in front, when it is one of the printed book's. */
export function openBookPage(root: Root): PageEntry | undefined {
  return pageShown(root) ? currentBookPage(root) : undefined
}

/** As `openBookPage`, when it is of a kind that has a title and has arrived in the editor. */
function titledPage(root: Root): PageEntry | undefined {
  const page = openBookPage(root)
  return page && isInContents(page.kind) && page.file === root.pageSession.openFile ? page : undefined
}

function retitle(root: Root, page: PageEntry, name: string): void {
  const { editor, project } = root
  if (!project) return
  const { doc, schema, tr } = editor.state
  const headings = asRenamed(project, page, headingsOf(doc), !!firstTitleHeading(doc))
  const title = titleForName(project, page, name)
  const change = renamedHeading(headings, nameOnPage(project, page), title)
  const words = change && headings[change.index]?.words
  const added = addedTitle(project, page, headings, title)
  if (words) {
    tr.insertText(change.heading, words.from, words.to)
    if (tr.doc.resolve(words.from).parent.childCount === 0) tr.delete(words.from - 1, words.from + 1)
  }
  // A spread prints no heading, and a default one would end with it.
  else if (added && !spreadShown(root)) tr.insert(0, schema.node('heading', { level: 1 }, schema.text(added)))
  if (tr.docChanged) editor.view.dispatch(tr)
}

/** The heading that the author has changed and that the page should now be named after, with that name. */
function editedHeading(project: ProjectRecord, doc: Node, page: PageEntry, tracked: Heading | undefined) {
  const headings = headingsOf(doc)
  const own = nameOnPage(project, page)
  // A heading that was put in above the tracked one has only taken its index.
  if (headings.some(({ text }) => readsAs(text, own))) return undefined
  const isUntitled = page.kind === 'chapter' && isNumberOnlyName(page.name) && numbersOn(project.style)
  const heading = tracked ? headings[tracked.index] : isUntitled && firstTitleHeading(doc) && headings[0]
  if (!heading || !loose(heading.text) || isNumberOnlyName(heading.text)) return undefined
  if (!tracked) return { heading, name: heading.text }
  // With another level it is a subheading that has moved up, because the title was deleted.
  if (heading.level !== tracked.level || loose(heading.text) === loose(tracked.text)) return undefined
  const prefix = page.name.slice(0, -own.length) || orderPrefixOf(page.name)
  return { heading, name: heading.text.startsWith(prefix.trim()) ? heading.text : prefix + heading.text }
}

const namingHeading = (project: ProjectRecord, doc: Node, page: PageEntry) =>
  headingsOf(doc).find(({ text }) => readsAs(text, nameOnPage(project, page)))

/** What a page is to be called that a review has changed in its file, if that has changed its title. */
export function nameAfterHeading(project: ProjectRecord, page: PageEntry, was: Node, now: Node): string | undefined {
  const heading = namingHeading(project, was, page)
  return heading && editedHeading(project, now, page, heading)?.name
}

export const namesOf = areaState<Names>(({ root, get, set }) => {
  let tracked: Tracked | undefined
  let synced = Promise.resolve()
  let followed = { file: '' }

  async function sync(): Promise<void> {
    const page = titledPage(root())
    const { project, editor, bookSession, pageSession } = root()
    if (!project || !page || !editor.isEditable) return
    const edited = editedHeading(project, editor.state.doc, page, tracked?.file === page.file ? tracked : undefined)
    if (!edited) return
    await pageSession.renameWhileTyping(page.file, async (api) => {
      const answer = await api.renameChapter(page.file, edited.name)
      const { file } = answer
      tracked = { ...edited.heading, file }
      bookSession.moved(page.file, answer)
      return answer
    })
  }

  return {
    renaming: null,
    async setRenaming(file) {
      if (!file) return set({ renaming: null })
      await keysWaitFor(async () => {
        // Renamed later, the page would still have its old name in the field.
        const presentFile = get().followPage(file)
        await get().syncNameToHeading()
        // A page on its way takes the focus from an input method, which would end the name.
        await root().pageSession.released()
        set({ renaming: await presentFile() })
      })
    },

    renameWithHeading(oldFile, typed) {
      // The heading would be printed with straight quotes, unlike one that is typed on its page.
      const name = root().settings.curlyQuotes === false ? typed : curlQuotes(typed)
      const renamed = get()
        .followPage(oldFile)()
        .then(async (file) => {
          // Refused here already, or the heading would take a name that the page then does not.
          cleanName(name)
          const page = titledPage(root())
          if (page?.file === file && root().editor.isEditable) retitle(root(), page, name)
          await root().bookSession.renameChapter(file, name)
        })
      synced = renamed.catch(() => {})
      return renamed
    },

    trackHeading() {
      if (tracked?.file !== root().current) tracked = undefined
      const { editor, project } = root()
      const page = titledPage(root())
      if (!project || !page) return
      const heading = namingHeading(project, editor.state.doc, page)
      if (heading) tracked = { ...heading, file: page.file }
    },

    syncNameToHeading() {
      // Never the one under way instead: the heading may have changed since that read it.
      synced = synced.then(sync).catch(() => {})
      return synced
    },

    followPage(file) {
      const page = { file }
      followed = page
      return async () => {
        await synced
        return page.file
      }
    },

    followMoves(moves) {
      const { renaming } = get()
      followed.file = fileAfter(moves, followed.file)
      if (renaming) set({ renaming: fileAfter(moves, renaming) })
    },
  }
}, perBook)

export function startPageNames(store: RootStore) {
  const names = () => namesOf(store.getState())
  const timer = new Timer(window, () => void names().syncNameToHeading())
  const startTimer = () => timer.start(SYNC_DELAY_MS)

  function onSelection({ editor }: { editor: Editor }): void {
    if (editor.state.selection.$from.parent.type.name === 'heading') timer.stop()
    else startTimer()
  }

  return [
    followEditor(store, (editor) => editor.on('selectionUpdate', onSelection).on('blur', startTimer)),
    follow(
      store,
      ({ loadedToken, current, project, area }) => [loadedToken, current, project, area],
      () => names().trackHeading(),
    ),
    follow(
      store,
      ({ current, project, area }) => [current, project?.folder, area],
      () => timer.stop(),
    ),
    store.getState().beforeSelect(() => names().syncNameToHeading()),
    store.getState().onPagesMoved((moves) => names().followMoves(moves)),
    () => timer.stop(),
  ]
}
