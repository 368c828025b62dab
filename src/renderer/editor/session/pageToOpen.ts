import { hasPage, type ProjectRecord } from '../../../shared/book/project'

/** The page that is wanted when the book has it, else the most likely place to begin. */
export function pageToOpen(project: ProjectRecord, wanted: string | null | undefined): string | null {
  if (wanted && hasPage(project, wanted)) return wanted
  const first = project.chapters.find((page) => page.kind === 'chapter') ?? project.chapters[0] ?? project.journal[0]
  return first?.file ?? null
}
