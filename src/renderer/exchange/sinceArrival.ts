// The open page of an editor's copy, compared with the page as it arrived.
import type { Node } from '@tiptap/pm/model'
import type { ProjectRecord } from '../../shared/book/project'
import type { BookApi } from '../../shared/channels/mainWindow'
import { withoutMine } from '../../shared/reviews/changeMarks'
import { forPlatform } from '../design/platform'
import { parsePageText } from '../editor/formats/pageText'
import { changeMarksBy, replaceWholePage, setChangesView } from '../editor/review/changesView'
import { pageOfPair, pairRenamedPages } from '../editor/review/editedCopy'
import { areaState } from '../root/areaState'
import { latest, type Root } from '../root/store'
import { authorChangesOf, changedByAuthor, copyViewOf, myChangesShown } from './reviewCopy'

/** The texts of the book's pages and its production notes, by file. */
export async function readPagesNow(api: BookApi, { notes }: ProjectRecord): Promise<Record<string, string>> {
  const readNote = async ({ file }: { file: string }) => ({ file, text: await api.readChapter(file, false) })
  const pages = await Promise.all([api.readAllChapters(), ...notes.map(readNote)])
  return Object.fromEntries(pages.flat().map(({ file, text }) => [file, text]))
}

interface Arrived {
  file: string
  text: string
}

/** A house can put a new version into the same folder. */
const perArrival = ({ project }: Root) => [project?.folder, project?.handoff?.id]

interface Arrival {
  /** The page under the name that it arrived with. Undefined for a page that the editor has added. */
  arrivedAs(project: ProjectRecord, fileNow: string): Promise<Arrived | undefined>
}

const arrivalOf = areaState<Arrival>(({ root }) => {
  const { api } = root().bookSession
  let base: Promise<Record<string, string>> | undefined
  let paired: { key: string; pairing: Promise<ReturnType<typeof pairRenamedPages>> } | undefined

  function pairingFor(project: ProjectRecord, pages: Record<string, string>) {
    const key = [...project.chapters, ...project.notes].map(({ file }) => file).join('\n')
    if (paired?.key !== key)
      paired = { key, pairing: readPagesNow(api, project).then((now) => pairRenamedPages(project.format, pages, now)) }
    return paired.pairing
  }

  return {
    async arrivedAs(project, fileNow) {
      try {
        base ??= api.handoffBase()
        const pages = await base
        const file = pageOfPair(await pairingFor(project, pages), pages, fileNow)
        const text = file && pages[file]
        return file && text !== undefined ? { file, text } : undefined
      } catch (failure) {
        base = paired = undefined
        throw failure
      }
    },
  }
}, perArrival)

/** Resolves to null when another page has come into the editor meanwhile. */
async function openPageAsArrived(root: Root): Promise<Arrived | undefined | null> {
  const { project, pageSession, loadedToken } = root
  const file = pageSession.openFile
  if (!project?.handoff || !file || file !== root.current) return null
  const arrived = await arrivalOf(root).arrivedAs(project, file)
  return latest(root).loadedToken === loadedToken && pageSession.openFile === file ? arrived : null
}

export async function drawChanges(before: Root): Promise<void> {
  const arrived = await openPageAsArrived(before)
  if (arrived === null) return
  const root = latest(before)
  const { editor, project } = root
  const { doc } = editor.state
  const parsed = (text?: string): Node | undefined =>
    text === undefined ? undefined : parsePageText(text, project?.format, editor.schema)

  const earlier = copyViewOf(root).authorChangesShown && authorChangesOf(root).value?.pages
  const mine = changeMarksBy(doc, parsed(arrived?.text))
  const authors =
    earlier && arrived && changedByAuthor(root).includes(arrived.file)
      ? withoutMine(changeMarksBy(doc, parsed(earlier[arrived.file]), 'author'), mine)
      : []
  setChangesView(editor, [...(myChangesShown(root) ? mine : []), ...authors])
}

export async function putPageBackAsArrived(root: Root): Promise<void> {
  const { editor, project, showNotice, showGoodNews } = root
  const arrived = await openPageAsArrived(root)
  if (arrived === null || !project || !editor.isEditable) return
  if (!arrived)
    return showNotice(
      'This page was not in the book as it arrived (you added it), so there is nothing to put back. Take the page off from its … menu if you do not want it.',
    )
  root.leaveArea()
  replaceWholePage(editor, arrived.text, project.format)
  showGoodNews(forPlatform('The page reads as it arrived from the author. ⌘Z brings your version back.'))
}
