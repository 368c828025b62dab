// The original travels to a reviewer inside the translation's pack, and is unpacked into the copy's records folder.
import { join } from 'node:path'
import { BOOK_FILE, META_DIR } from '../../shared/book/folders'
import { pageLanguage } from '../../shared/book/languages'
import { isAiGuide } from '../../shared/book/names'
import { type ProjectRecord, titleOf } from '../../shared/book/project'
import { isOriginalEntry, isPageEntry, ORIGINAL_DIR } from '../../shared/exchange/pack'
import { cleanTranslationLink, ORIGINAL_HOME, TRANSLATION_FILE } from '../../shared/translation/link'
import type { OriginalGoing } from '../../shared/translation/original'
import { asRecord, asText } from '../../shared/values'
import type { ZipEntry } from '../archive/zipFormat'
import { type Original, openOriginal, originalPageText, originalTitle } from '../book/translationOriginal'
import { recordText } from '../files/recordStore'
import { recordIn } from './readPack'

/** What it takes to show the pages as they are. */
const ORIGINAL_BOOK_KEYS = [
  ...['version', 'format', 'order', 'frontMatter', 'parts', 'plain', 'starts', 'sides', 'leftOut', 'unnumbered'],
  ...['spaced', 'pageSetup', 'style'],
]

/** The text of each page that the translation was made from, by its path in the original. */
async function sourcePages({ link, original }: Original): Promise<Map<string, string>> {
  // Paths here are those of the original, so the map serves both as the list of files to pack and
  // as the test in `linksTo` of which sources travel.
  const texts = new Map<string, string>()
  // Two pages of a translation can name the same source; the Set has it read and counted once.
  for (const file of new Set(Object.values(link.pages))) {
    const text = await originalPageText(original, file)
    // A source without text is left out, and `withOriginal` then drops the links to it. An empty
    // page is still a page, hence the test against undefined.
    if (text !== undefined) texts.set(file, text)
  }
  return texts
}

/**
 * With pages { a: x, b: y } and sources that hold only x, the result is { a: x }. The links may
 * come from a received pack, so they are read as unknown values.
 */
const linksTo = (pages: unknown, sources: { has(file: string): boolean }) =>
  Object.fromEntries(Object.entries(asRecord(pages)).filter(([, source]) => sources.has(asText(source))))

/**
 * Foretells what `withOriginal` will do, by the same `mayCarry` test and the same `sourcePages`,
 * so a change to the conditions there belongs here too. A project with a handoff counts as no
 * translation.
 */
export async function originalGoing(project: ProjectRecord): Promise<OriginalGoing> {
  if (!project.translation || project.handoff) return { translation: false }
  const opened = await openOriginal(project, 'send it')
  // The title is asked of the translation's project, because an original that did not open has
  // none to give.
  const stays = { translation: true, goes: false, title: originalTitle(project) } as const
  if ('why' in opened) return { ...stays, why: 'gone', says: opened.why }
  if (!opened.mayCarry) return { ...stays, why: 'elsewhere' }
  return { translation: true, goes: true, title: titleOf(opened.original), pages: (await sourcePages(opened)).size }
}

/**
 * Copies only the listed keys, so page statuses and folders other than chapters and parts do not
 * travel. The id in the link wins over the original's own.
 */
function packedBookJson({ link, original, bookJson }: Original): object {
  const { meta, folders } = original
  return {
    ...Object.fromEntries(ORIGINAL_BOOK_KEYS.map((key) => [key, bookJson[key]])),
    folders: { chapters: folders.chapters, parts: folders.parts?.length ? folders.parts : undefined },
    meta: {
      id: link.of.id || original.bookId || '',
      title: titleOf(original),
      author: meta.author,
      language: pageLanguage(meta.language),
    },
  }
}

/** A pack's entries with the original among them, when it may go. */
export async function withOriginal(entries: ZipEntry[], project: ProjectRecord): Promise<ZipEntry[]> {
  const opened = project.translation && (await openOriginal(project))
  // An original that cannot go does not stop the pack: the entries are returned as they came.
  if (!opened || 'why' in opened || !opened.mayCarry) return entries
  const { language, madeAt, pages } = opened.link
  const texts = await sourcePages(opened)
  const files: [string, string][] = [
    [BOOK_FILE, recordText(packedBookJson(opened))],
    ...texts,
    [TRANSLATION_FILE, JSON.stringify({ version: 1, language, madeAt, pages: linksTo(pages, texts) }, null, 2)],
  ]
  // Entries already under the original's folder are dropped first, or the same name could stand in
  // the pack twice.
  return [
    ...entries.filter(({ name }) => !isOriginalEntry(name)),
    ...files.map(([name, text]) => ({ name: `${ORIGINAL_DIR}/${name}`, data: Buffer.from(text) })),
  ]
}

/** The files that give a received copy the original of its pack: its pages, and last the link to them. */
export function placeOriginal(copy: string, entries: ZipEntry[]): ZipEntry[] {
  // Cuts the folder and its slash, which gives back the names that `withOriginal` started from.
  const packed = entries
    .filter(({ name }) => isOriginalEntry(name) && !isAiGuide(name))
    .map(({ name, data }) => ({ name: name.slice(ORIGINAL_DIR.length + 1), data }))
  const sent = asRecord(recordIn(packed, TRANSLATION_FILE))
  const book = recordIn(packed, BOOK_FILE)
  const { id, title, language } = asRecord(asRecord(book).meta)
  // The folder is built from the place of this copy, not read from the pack, and a link stays only
  // if its source page has arrived.
  const link = cleanTranslationLink({
    version: 1,
    of: { id, title, language: asText(language) || 'en', folder: join(copy, META_DIR, ORIGINAL_HOME) },
    language: sent.language,
    madeAt: sent.madeAt,
    pages: linksTo(sent.pages, new Set(packed.map(({ name }) => name).filter(isPageEntry))),
  })
  // Pages without a usable link or book record would be of no use to the copy, so it is all or
  // nothing.
  if (!book || !link) return []
  return [
    ...packed
      .filter(({ name }) => name !== TRANSLATION_FILE)
      .map(({ name, data }) => ({ name: `${META_DIR}/${ORIGINAL_HOME}/${name}`, data })),
    { name: `${META_DIR}/${TRANSLATION_FILE}`, data: Buffer.from(recordText(link)) },
  ]
}
