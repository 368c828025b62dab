// Writes a draft's Word files as Markdown chapters into a temporary folder, so that the rest of the import sees only
// text files.

import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { IMAGES_FOLDER } from '../../shared/book/pictures/pictures'
import { isDedicationPage, isTitlePage } from '../../shared/draft/details'
import { type DraftFile, frontKindOf, stemOf } from '../../shared/draft/draft'
import { countWords } from '../../shared/draft/lines'
import { errorText, refuse } from '../../shared/errors'
import { freeName } from '../files/freeName'
import { readPlainFile } from '../files/readPlainFile'
import { CHANGES, type Change, OMISSIONS, type Omission } from '../word/paragraphs'
import { readDocx, type WordDraft } from '../word/readDocx'

export type SourceFile = Pick<DraftFile, 'path' | 'from' | 'pictures' | 'hasTable' | 'titlePage' | 'part'>

export interface DocxConversion {
  /** The temporary folder, for `removeConversion`. There is none without a Word file. */
  folder?: string
  /** The chapters of each Word file, by its path. */
  chapters: Map<string, SourceFile[]>
  /** In the properties of the first Word file. It is often that of an older one. */
  title?: string
  notBroughtIn?: string
}

export function isDocx(path: string): boolean {
  return /\.docx$/i.test(path)
}

export async function removeConversion(folder: string | undefined): Promise<void> {
  if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {})
}

async function writeChapters(
  folder: string,
  from: string,
  { title, chapters, media }: WordDraft,
): Promise<SourceFile[]> {
  await mkdir(join(folder, IMAGES_FOLDER))
  for (const { file, data } of media) await writeFile(join(folder, IMAGES_FOLDER, file), data, { flag: 'wx' })
  const names: string[] = []
  const files: SourceFile[] = []
  // Only its file's name says that such a page is the dedication, or what a chapter without a heading is called.
  const [{ text: whole = '' } = {}, another] = chapters
  const isNamed = !another && (frontKindOf(from, countWords(whole)) !== undefined || !/^# /m.test(whole))
  for (const [at, { name, text, pictures, hasTable, kind }] of chapters.entries()) {
    const isTitle = at === 0 && chapters.length > 1 && isTitlePage(text, title)
    const isDedication = at === 1 && files[0]?.titlePage && isDedicationPage(text)
    const titlePage = kind === 'front' || isTitle || isDedication
    // A poem may have the name of its collection, and keeps it: the title page is no page of the book.
    const below = titlePage ? chapters.slice(at + 1).map((chapter) => `${chapter.name}.md`) : []
    const free = freeName([...names, ...below], isNamed ? stemOf(from) : name, '.md')
    names.push(free)
    await writeFile(join(folder, free), text, { flag: 'wx' })
    files.push({
      path: join(folder, free),
      from,
      ...(pictures.count > 0 && { pictures }),
      ...(hasTable && { hasTable }),
      ...(titlePage && { titlePage }),
      ...(kind === 'part' && { part: true }),
    })
  }
  return files
}

/** "2 footnotes", in the order of `kinds`. */
function counted<Kind extends string>(kinds: readonly Kind[], found: readonly Kind[]): string[] {
  return kinds.flatMap((kind) => {
    const count = found.filter((each) => each === kind).length
    return count === 0 ? [] : `${count} ${kind}${count === 1 ? '' : kind.endsWith('x') ? 'es' : 's'}`
  })
}

function notBroughtIn(
  omitted: readonly Omission[],
  changed: readonly Change[],
  unread: readonly string[],
): string | undefined {
  const left = [...counted(OMISSIONS, omitted), ...unread.map((name) => `${name} (no chapter was found in it)`)]
  const turned = CHANGES.flatMap(({ from, to }) => counted([from], changed).map((items) => `${items} as ${to}`))
  const said = [
    left.length > 0 ? `Not brought in: ${left.join(', ')}.` : '',
    turned.length > 0 ? `Brought in changed: ${turned.join(', ')}.` : '',
  ]
  return said.filter(Boolean).join(' ') || undefined
}

/** Files of other kinds are passed over. When it fails, nothing is left behind. */
export async function convertDocx(files: readonly string[]): Promise<DocxConversion> {
  const chapters = new Map<string, SourceFile[]>()
  if (!files.some(isDocx)) return { chapters }
  const folder = await mkdtemp(join(tmpdir(), 'mrva-docx-'))
  const prefixes: string[] = []
  const omitted: Omission[][] = []
  const changed: Change[][] = []
  const unread: string[] = []
  let title: string | undefined
  try {
    for (const file of files.filter(isDocx)) {
      // The pictures of all files end up in one folder, and every document has an "image1".
      const stem = stemOf(file)
        .toLowerCase()
        .replace(/[^\w.-]+/g, '-')
        .replace(/^[.-]+|-+$/g, '')
      const prefix = freeName(prefixes, stem.slice(0, 100) || 'draft', '-', '-')
      prefixes.push(prefix)
      const isAlone = files.length === 1
      const draft = await readDocx(await readPlainFile(file), prefix, isAlone).catch((failure) =>
        refuse(isAlone ? errorText(failure) : `“${basename(file)}”: ${errorText(failure)}`),
      )
      chapters.set(file, await writeChapters(await mkdtemp(join(folder, 'doc-')), basename(file), draft))
      title ??= draft.title
      omitted.push(draft.omitted)
      changed.push(draft.changed)
      if (draft.chapters.length === 0) unread.push(basename(file))
    }
  } catch (failure) {
    await removeConversion(folder)
    throw failure
  }
  return { folder, chapters, title, notBroughtIn: notBroughtIn(omitted.flat(), changed.flat(), unread) }
}
