// Two files in a book's folder that ask an AI app which works there to suggest changes instead of making them.

import { join } from 'node:path'
import { CONNECTOR_SIGNATURE } from '../../shared/ai/aiApps'
import { INBOX } from '../../shared/ai/inbox'
import { BOOK_FILE, type BookFolders, META_DIR } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import type { AiGuideState } from '../../shared/channels/ai'
import { REVIEW_EXT, REVIEW_FORMAT } from '../../shared/reviews/review'
import { replaceRecord } from '../book/recordsFolder'
import { exists } from '../files/exists'
import { readPlainFile } from '../files/readPlainFile'
import { createAtomic } from '../files/writeAtomic'

const GUIDE_MARK =
  '<!-- Written by Folvane (Add AI Guide). Remove AI Guide takes it away; write your own over it and Folvane leaves it alone. -->'
const OFFERED = 'ai-guide-offered.json'

const AI_APP_TRACES = [
  '.claude',
  '.cursor',
  '.codex',
  '.windsurf',
  '.continue',
  '.aider.conf.yml',
  '.aider.chat.history.md',
  '.cursorrules',
  '.windsurfrules',
  '.clinerules',
  '.github/copilot-instructions.md',
]

const EXAMPLE_REVIEW = {
  format: REVIEW_FORMAT,
  handoffId: '',
  bookVersion: 1,
  title: 'The book’s title',
  editor: `Claude${CONNECTOR_SIGNATURE}`,
  letter: 'A few lines to the author: what you looked at, and why.',
  returnedAt: 0,
  notPlaceable: [],
  edits: [
    { page: 'The Storm', find: 'very very cold', replace: 'bitterly cold', reason: 'One strong word does more.' },
    {
      page: 'The Storm',
      find: 'her brother',
      replace: 'her brother',
      reason: 'He was a cousin before.',
      comment: true,
    },
  ],
}

/** A guide counts as ours only while it equals this text, so a new wording makes every written guide the author's. */
function aiGuideText({ journal, notes, cover }: BookFolders): string {
  return `${GUIDE_MARK}

# This folder is a book made with Folvane

For AI assistants and agents working in this folder: the author writes and decides, and you help.

## What is here

- The book’s pages are Markdown or plain-text files, in the order that \`${BOOK_FILE}\` gives.
- \`${BOOK_FILE}\` holds the book’s settings, page order and details. Folvane keeps it: do not edit it.
- \`${journal}/\` holds the author’s private pages. Read them only when the author asks you to.
- \`${notes}/\` holds notes about the book, and editors’ letters.
- \`${cover}/\` holds the cover and its pictures. Leave them alone.
- \`${META_DIR}/\` holds Folvane’s own records (versions, reviews). Change nothing in it, except that you may put a review into \`${INBOX}/\`.

## How to help

- **Suggest, don't rewrite.** Every change to the author’s words goes to them as a suggestion.
- **Don't write the book for them.** Edit, question and point things out; offer new words only as a suggestion.
- **Settings are made in Folvane.** Fonts, sizes, themes and styles are not changed by editing files.

## How to suggest changes

When the Folvane connector is set up (an MCP server named "folvane"), use its tool \`suggest_edits\`.

Otherwise write a review file, with any name and the extension \`.${REVIEW_EXT}\`, into \`${INBOX}/\`. While the book is open it shows at once, each change on its page. This one has a change and a remark:

\`\`\`json
${JSON.stringify(EXAMPLE_REVIEW, null, 2)}
\`\`\`

- \`page\` is the page’s name as Folvane’s sidebar shows it.
- \`find\` is the exact words as they stand on that page: once, and within one paragraph.
- In \`replace\`, write the words as they read. The only marks are stars, for *italics* and for a scene break (\`* * *\`); a change with others is left for the author to make by hand. A line break starts a new paragraph and an empty text removes the words. Bold is taken off, because bold is the author’s to set. With \`"mark": true\` in place of \`replace\`, the words are only highlighted, and your reason shows when the author points at them.
`
}

interface GuideFile {
  name: string
  path: string
  text: string
  /** Undefined when it is missing or unreadable. */
  whose?: 'ours' | 'theirs'
}

function guideFiles({ folder, folders }: ProjectRecord): Promise<GuideFile[]> {
  const texts = { 'AGENTS.md': aiGuideText(folders), 'CLAUDE.md': `${GUIDE_MARK}\n@AGENTS.md\n` }
  return Promise.all(
    Object.entries(texts).map(async ([name, text]): Promise<GuideFile> => {
      const path = join(folder, name)
      const stored = await readPlainFile(path).then(String, () => undefined)
      return { name, path, text, whose: stored === undefined ? undefined : stored === text ? 'ours' : 'theirs' }
    }),
  )
}

export async function aiGuideState(project: ProjectRecord): Promise<AiGuideState> {
  const files = await guideFiles(project)
  return {
    ours: files.some(({ whose }) => whose === 'ours'),
    theirs: files.filter(({ whose }) => whose === 'theirs').map(({ name }) => name),
  }
}

/** Returns the names of the files that are now ours. The author's own stay as they are. */
export async function addAiGuide(project: ProjectRecord): Promise<string[]> {
  const files = (await guideFiles(project)).filter(({ whose }) => whose !== 'theirs')
  for (const { path, text, whose } of files) if (!whose) await createAtomic(path, text)
  return files.map(({ name }) => name)
}

export async function removeAiGuide(project: ProjectRecord, trash: (path: string) => Promise<void>): Promise<void> {
  for (const { path, whose } of await guideFiles(project)) if (whose === 'ours') await trash(path)
}

const isThere = (...segments: string[]) => exists(join(...segments)).catch(() => false)

/** The entries that show that an AI app works in this folder. */
export async function aiAppTraces(folder: string): Promise<string[]> {
  const found = await Promise.all(AI_APP_TRACES.map((name) => isThere(folder, name)))
  return AI_APP_TRACES.filter((_, place) => found[place])
}

export function offeredAlready(folder: string): Promise<boolean> {
  return isThere(folder, META_DIR, OFFERED)
}

export function markOffered(folder: string, answer: 'added' | 'not-now'): Promise<void> {
  return replaceRecord(folder, OFFERED, JSON.stringify({ at: new Date().toISOString(), answer }))
}
