// Keeps what the fields on a page show current with the open book.

import { fieldValues } from '../../shared/book/details/fieldValues'
import type { Api } from '../../shared/channels/mainWindow'
import { bookFieldValues } from '../editor/bookFieldValues'
import { findNode, isField } from '../editor/model/nodeQueries'
import { shownContents, shownValues } from '../editor/shownFields'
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
    const values = project ? shownValues(fieldValues(project.meta)) : {}
    bookFieldValues.set({ values, contents: project?.folder === folder ? bookFieldValues.get().contents : [] })
    folder = project?.folder
    if (!project || !listsContents) return

    const pages = await api.readAllChapters().catch(() => null)
    const contents = pages && (await shownContents({ ...project, values }, pages, () => latest === fields))
    if (contents) bookFieldValues.set({ values, contents })
  }
}
