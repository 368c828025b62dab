import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { loadProject } from '../../src/core/book/loadProject'
import { listSnapshots, readSnapshot } from '../../src/core/book/pages/snapshots'
import { NEW_BOOK_FOLDERS } from '../../src/shared/book/folders'
import type { ProjectRecord } from '../../src/shared/book/project'
import { type FileTree, tempFolder, writeFiles } from './tempFolder'

export interface TempBook {
  root: string
  /** As it was when the test began. */
  project: ProjectRecord
  read(file: string): string
  /** As another program would. */
  write(files: FileTree): void
  /** book.json as it is on the disk. */
  stored(): Record<string, unknown>
}

/** A Markdown book that is set up, with these files and these keys in its book.json. It has a parent of its own. */
export async function tempBook(files: FileTree = {}, keys: object = {}): Promise<TempBook> {
  const root = join(tempFolder(), 'Book')
  const write = (files: FileTree) => writeFiles(root, files)
  const read = (file: string) => readFileSync(join(root, file), 'utf8')
  write({ 'book.json': JSON.stringify({ format: 'markdown', folders: NEW_BOOK_FOLDERS, ...keys }), ...files })
  return { root, project: await loadProject(root), read, write, stored: () => JSON.parse(read('book.json')) }
}

/** Files for pages of these names in the chapters folder, each with a text that tells which it was. */
export function chapterFiles(...names: string[]): FileTree {
  return Object.fromEntries(names.map((name) => [`Chapters/${name}.md`, `text of ${name}`]))
}

export function pageNames(project: ProjectRecord): string[] {
  return project.chapters.map((page) => page.name)
}

/** The texts of a page's snapshots, newest first. */
export async function historyOf(root: string, file: string): Promise<string[]> {
  return Promise.all((await listSnapshots(root, file)).map(({ id }) => readSnapshot(root, file, id)))
}
