// Keeps what the fields on a page show current with the open book.

import { fieldValues } from '../../shared/book/details/fieldValues'
import { notLeftOut, type PageWithText, readsAsChapter } from '../../shared/book/pages/pages'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import type { ProjectRecord } from '../../shared/book/project'
import { chapterNumberMap, numbersOn } from '../../shared/bookStyle/chapterNumbers'
import type { Api } from '../../shared/channels/mainWindow'
import { bookFieldValues, type FieldValues } from '../editor/bookFieldValues'
import { parsePageText } from '../editor/formats/pageText'
import { findNode, isField } from '../editor/model/nodeQueries'
import { chapterSubtitleOf, pageTitles } from '../editor/model/pageTitle'
import { schemaFor } from '../editor/model/schema'
import type { Root } from '../root/store'

/** The contents field needs every chapter read, so it is only built while the open page has one. */
export function bookFieldsOf({ project, editor }: Root) {
  return { project, listsContents: !!findNode(editor.state.doc, (node) => isField(node, 'contents')) }
}

export function showBookFields(api: Api): (fields: ReturnType<typeof bookFieldsOf>) => Promise<void> {
  let folder: string | undefined
  let latest: object
  return async (fields) => {
    latest = fields
    const { project, listsContents } = fields
    const values = project ? fieldValues(project.meta) : {}
    values.publisherMark &&= bookFileUrl(values.publisherMark)
    bookFieldValues.set({ values, contents: project?.folder === folder ? bookFieldValues.get().contents : [] })
    folder = project?.folder
    if (!project || !listsContents) return

    const pages = await api.readAllChapters().catch(() => null)
    const contents = pages && (await contentsOf(project, pages, () => latest === fields))
    if (contents) bookFieldValues.set({ values, contents })
  }
}

/** Null when they are no longer wanted. */
async function contentsOf({ format, style, meta }: ProjectRecord, pages: PageWithText[], stillWanted: () => boolean) {
  const values = fieldValues(meta)
  const numbers = numbersOn(style) ? chapterNumberMap(pages) : undefined
  const contents: FieldValues['contents'] = []
  for (const { file, name, text } of pages.filter((page) => notLeftOut(page) && readsAsChapter(page.kind))) {
    // A chapter at a time, so that the author's keys get in between.
    await new Promise((resolve) => setTimeout(resolve))
    if (!stillWanted()) return null
    const doc = parsePageText(text, format, schemaFor(format))
    const { title } = pageTitles(doc, { name, number: numbers?.get(file) }, style, values)
    contents.push({ title, byline: style.contentsBylines ? chapterSubtitleOf(doc, values) : undefined })
  }
  return stillWanted() ? contents : null
}
