import type { Node } from '@tiptap/pm/model'
import type { BookApi } from '../../shared/channels/mainWindow'
import { refuse } from '../../shared/errors'
import { parsePageText, serializePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { latest, type Root } from '../root/store'
import { changedSinceSentOf } from './changedSinceSent'

const formatOf = ({ project }: Root) => project?.format ?? 'markdown'

/**
 * Changes the file of a page that is not in the editor, for a review; the page as it was goes to its History. Nothing
 * is written when `change` returns the same document. The caller tells `pageSession.rewritten`.
 */
export function changeClosedPage<Result extends { doc: Node }>(
  root: Root,
  api: BookApi,
  file: string,
  change: (doc: Node) => Result,
): Promise<Result> {
  return root.pageSession.whileClosed(async () => {
    const page = await readClosedPage(root, api, file)
    const result = change(page.doc)
    await writeClosedPage(root, api, page, result.doc)
    return result
  })
}

export const CHANGED_OUTSIDE = 'the page was changed outside the app since; open it to decide'

/** Of a page that she has not had open, or that the application itself has brought, the file is all there is. */
export const isChangedOutside = async ({ pageSession }: Root, api: BookApi, file: string) =>
  pageSession.isCached(file) && (await api.chapterChangedOnDisk(file))

export interface ClosedPage {
  file: string
  text: string
  doc: Node
}

/** Call it, and `writeClosedPage`, inside `whileClosed`. */
export async function readClosedPage(root: Root, api: BookApi, file: string): Promise<ClosedPage> {
  const text = await api.readChapter(file, false)
  return { file, text, doc: parsePageText(text, formatOf(root), schemaFor(formatOf(root))) }
}

export async function writeClosedPage(root: Root, api: BookApi, page: ClosedPage, doc: Node): Promise<void> {
  const { file, text } = page
  if (doc === page.doc) return
  if (await isChangedOutside(root, api, file)) refuse(CHANGED_OUTSIDE)
  await api.keepCopy(file, text)
  await api.chapterShown(file, text)
  const saved = await api.saveChapter(file, serializePageText(doc, formatOf(root)))
  if (!saved.ok) refuse(saved.changedElsewhere ? CHANGED_OUTSIDE : saved.error || 'could not be written')
  changedSinceSentOf(latest(root)).noteChange(file, 'review')
}
