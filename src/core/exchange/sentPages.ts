// Tells which pages have changed since the last version was sent, by their fingerprints.

import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { pageNameOf } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { HANDOFF_DIR, SENT_FILE } from '../../shared/exchange/handoff'
import type { ChangesSinceSent, PageChange } from '../../shared/exchange/records'
import { asRecord, asTexts, cached, isRecord, isWhole } from '../../shared/values'
import { inPageTurn } from '../book/bookTurn'
import { readPageBytes } from '../book/pages/pageStore'
import { untilChanged } from '../book/pages/untilChanged'
import { ownDir, ownDirIfThere, peekRecord } from '../book/recordsFolder'
import { amendRecord, recordStore } from '../files/recordStore'

/** Form 1 is a digest of the bytes. Form 2 ignores line endings, trailing blanks and extra empty lines. */
const FORM = 2
type Form = 1 | typeof FORM

/** By page file. */
export type Fingerprints = Record<string, string>

function fingerprint(bytes: Buffer, form: Form): string {
  const tidy = (text: string) =>
    text
      .replace(/\r\n?/g, '\n')
      .replace(/(?<![ \t])[ \t]+(?=\n)/g, '')
      .replace(/\n{3,}/g, '\n\n')
      .trim()
  return createHash('sha1')
    .update(form === 1 ? bytes : tidy(bytes.toString()))
    .digest('hex')
}

/** Asked for after every save, and of the whole book. */
const fingerprintsIn = cached((form: Form) =>
  untilChanged(async (root, file) => fingerprint(await readPageBytes(root, file), form)),
)

/** Of the book's pages and production notes. One that cannot be read is left out. */
export async function pageFingerprints(project: ProjectRecord, form: Form = FORM): Promise<Fingerprints> {
  const prints: Fingerprints = {}
  for (const { file } of [...project.chapters, ...project.notes]) {
    const print = await fingerprintsIn(form)(project.folder, file).catch(() => undefined)
    if (print) prints[file] = print
  }
  return prints
}

function cleanSent(stored: unknown) {
  const { version, pages, seen, renamed, form } = asRecord(stored)
  if (!isWhole(version, 0) || !isRecord(pages)) return undefined
  return {
    version,
    pages: asTexts(pages),
    seen: asTexts(seen),
    renamed: asTexts(renamed),
    form: form === FORM ? FORM : 1,
  } as const
}

/** The last version sent. `renamed` has the file as sent, by the file now. */
export async function readSent(root: string) {
  return cleanSent(await peekRecord(root, HANDOFF_DIR, SENT_FILE))
}

export async function recordSent(root: string, version: number, pages: Fingerprints): Promise<void> {
  const store = recordStore(join(await ownDir(root, HANDOFF_DIR), SENT_FILE), { clean: asRecord })
  await store.update(() => ({ version, at: Date.now(), pages, form: FORM }))
}

/** `changesSince` leaves the page out until its text changes again. */
export function markChangedSeen(root: string, page: string): Promise<void> {
  return inPageTurn(root, page, async (file) => {
    const folder = await ownDirIfThere(root, HANDOFF_DIR)
    const bytes = await readPageBytes(root, file).catch(() => undefined)
    if (!folder || !bytes) return
    await amendRecord(join(folder, SENT_FILE), (stored) => {
      const sent = cleanSent(stored)
      return sent && { ...asRecord(stored), seen: { ...sent.seen, [file]: fingerprint(bytes, sent.form) } }
    })
  })
}

/** Undefined for a book that was never sent. */
export async function changesSince(
  project: ProjectRecord,
  taken?: Fingerprints,
): Promise<ChangesSinceSent | undefined> {
  const sent = await readSent(project.folder)
  if (!sent) return undefined
  const now = taken && sent.form === FORM ? taken : await pageFingerprints(project, sent.form)
  const changed: PageChange[] = []
  for (const { file, name } of [...project.chapters, ...project.notes]) {
    if (!now[file] || now[file] === sent.seen[file]) continue
    const sentAs = sent.renamed[file]
    const kind = !sent.pages[file] ? 'new' : sent.pages[file] !== now[file] ? 'changed' : sentAs ? 'renamed' : undefined
    if (kind) changed.push({ file, name: sentAs ? `${pageNameOf(sentAs)} → ${name}` : name, kind })
  }
  for (const [file, print] of Object.entries(sent.pages)) {
    if (now[file]) continue
    // Renamed by another program.
    const twin = changed.find((page) => page.kind === 'new' && now[page.file] === print)
    if (twin) Object.assign(twin, { kind: 'renamed', name: `${pageNameOf(file)} → ${twin.name}` })
    else changed.push({ file, name: pageNameOf(file), kind: 'removed' })
  }
  return { since: sent.version, changed }
}
