import { allPages } from '../../shared/book/project'
import type { Root } from '../root/store'

/** Opens the first of these pages after the current one, going round at the end of the book. */
export async function goToNextOf(root: Root, files: ReadonlySet<string>): Promise<void> {
  const pages = root.project ? allPages(root.project).map(({ file }) => file) : []
  const after = pages.indexOf(root.current ?? '') + 1
  const next = [...pages.slice(after), ...pages.slice(0, after)].find((file) => files.has(file))
  if (next) await root.selectPage(next)
}
