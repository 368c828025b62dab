import type { Node } from '@tiptap/pm/model'
import type { BookApi } from '../../shared/channels/mainWindow'
import { refuse } from '../../shared/errors'
import { cached } from '../../shared/values'
import { parsePageText, serializePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { latest, type Root } from '../root/store'
import { changedSinceSentOf } from './changedSinceSent'

const formatOf = ({ project }: Root) => project?.format ?? 'markdown'

/** As its file has it, once the open page is saved. */
export async function readSavedPage(root: Root, file: string): Promise<Node> {
  const { pageSession, bookSession } = root
  if (file === pageSession.openFile) await pageSession.flush()
  const text = await bookSession.api.readChapter(file, false)
  return parsePageText(text, formatOf(latest(root)), schemaFor(formatOf(latest(root))))
}

export type PageReader = (file: string) => Promise<Node | undefined>

/** Reads each page once. */
export const pageReader = (root: Root): PageReader => cached((file) => readSavedPage(root, file).catch(() => undefined))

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
  const format = formatOf(root)
  return root.pageSession.whileClosed(async () => {
    const text = await api.readChapter(file, false)
    const doc = parsePageText(text, format, schemaFor(format))
    const result = change(doc)
    if (result.doc === doc) return result
    await api.keepCopy(file, text)
    const saved = await api.saveChapter(file, serializePageText(result.doc, format))
    if (!saved.ok)
      refuse(
        saved.changedElsewhere
          ? 'the page was changed outside the app since; open it to decide'
          : saved.error || 'could not be written',
      )
    changedSinceSentOf(latest(root)).noteChange(file, 'review')
    return result
  })
}
