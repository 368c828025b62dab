// The manual's text, cut into topics. It is written as a Mac shows the application; `forPlatform` rewords it.
import { squeeze } from '../../shared/values'
import { forPlatform } from '../design/platform'
import { withoutPictureBookBlocks } from '../editor/pictureBooks'

/**
 * Read in as strings when the module loads. The order of the file names decides the order of the
 * topics.
 */
const PARTS = import.meta.glob<string>('./manual/*.md', { query: '?raw', import: 'default', eager: true })

export const MANUAL_MARKDOWN = Object.values(PARTS).join('\n').replaceAll('\r\n', '\n')

/**
 * These must equal the ids that `manualSlug` makes from the headings. If such a heading is
 * reworded, its id here must follow, or the topic is no longer hidden.
 */
export const EDITING_REQUEST_TOPICS = ['request-editing-hiring-an-editor', 'accepting-a-quote-and-paying-for-editing']

const COMMENT = /<!--.*?-->/gs

export interface ManualTopic {
  /** Links name it after a "#". */
  id: string
  part: string
  title: string
  keywords: string
  /** Markdown. */
  body: string
  /** The body as plain text, for the search. */
  text: string
}

export const withoutAccents = (text: string) => text.normalize('NFD').replace(/[\u0300-\u036f]/g, '')

/**
 * “Café notes” gives `cafe-notes`. Apostrophes are dropped before other characters become hyphens,
 * so “book’s” gives `books` and not `book-s`. Links and the remembered topic rest on this result.
 */
function manualSlug(title: string): string {
  return withoutAccents(title)
    .toLowerCase()
    .replace(/['’]/g, '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
}

function manualPlainText(body: string): string {
  // Links shrink to their words first, so no target can be found by a search.
  return squeeze(body.replace(/\[([^\]]*)\]\([^)]*\)/g, '$1').replace(/[*_`|#>~]/g, ' '))
}

export function parseManual(markdown: string): ManualTopic[] {
  const topics: ManualTopic[] = []
  let part = ''
  // The lookahead splits before each heading and keeps it with its text. A `###` heading does not
  // split, and stays in the body.
  for (const piece of markdown.split(/^(?=##? .)/m)) {
    const [, level, heading = '', rest = ''] = /^(##?) (.+)([\s\S]*)/.exec(piece) ?? []
    const title = heading.trim()
    if (level === '#') part = title
    // Text before the first heading, or between a part’s heading and its first topic, is dropped.
    if (level !== '##') continue
    // Must be read from `rest`, because the next line removes the comments.
    const keywords = /<!--\s*keywords:(.*?)-->/s.exec(rest)?.[1]?.trim() ?? ''
    const body = rest.replace(COMMENT, '').trim()
    topics.push({ id: manualSlug(title), part, title, keywords, body, text: manualPlainText(body) })
  }
  return topics
}

/** Without what is switched off. */
export function manualTopics(on: { pictureBooks: boolean; editingRequests: boolean }): ManualTopic[] {
  const markdown = on.pictureBooks ? MANUAL_MARKDOWN : withoutPictureBookBlocks(MANUAL_MARKDOWN)
  return parseManual(forPlatform(markdown)).filter(
    ({ id }) => on.editingRequests || !EDITING_REQUEST_TOPICS.includes(id),
  )
}
