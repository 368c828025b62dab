import { memo, type ReactNode, useEffect, useRef, useState } from 'react'
import { isFrontKind, type PageEntry } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import type { IconName } from '../../shared/icons'
import { IconButton } from '../design/Button'
import { Icon } from '../design/Icon'
import { addChapter, addJournalEntry } from '../pages/actions'
import { pageShown } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'

export function BookPanel() {
  const project = useRoot((root) => root.project)
  return (
    <nav className="side-body" aria-label="Pages">
      {project ? <PageList project={project} /> : <p className="note">A book’s pages are listed here.</p>}
    </nav>
  )
}

function PageList({ project }: { project: ProjectRecord }) {
  const root = useGetRoot()
  const newChapter = <IconButton icon="plus" label="New chapter" onClick={() => addChapter(root())} />
  const newEntry = (
    <IconButton icon="plus" label="New private page" keys="⌘⌥N" onClick={() => addJournalEntry(root())} />
  )

  if (project.journalOnly)
    return (
      <Section
        id="entries"
        title="Entries"
        hint="yours alone"
        pages={project.journal}
        icon="page-private"
        add={newEntry}
      />
    )

  const front = project.chapters.filter((page) => isFrontKind(page.kind))
  const chapters = project.chapters.filter((page) => !isFrontKind(page.kind))
  return (
    <>
      <Section id="front" title="Front Matter" pages={front} />
      <Section id="book" title="Chapters" pages={chapters} add={newChapter} />
      <Section
        id="journal"
        title="Private Pages"
        hint="author-only"
        pages={project.journal}
        icon="page-private"
        add={newEntry}
      />
      <Section id="notes" title="Production Notes" hint="author & editor" pages={project.notes} icon="page-note" />
      {project.extras.map(({ folder, name, pages }) => (
        <Section key={folder} id={`folder:${folder}`} title={name} hint="folder" pages={pages} icon="page-plain" />
      ))}
    </>
  )
}

interface SectionProps {
  id: string
  title: string
  hint?: string
  pages: PageEntry[]
  /** Without it, each page has the icon of its kind. */
  icon?: IconName
  /** The button that adds a page. A section without one is listed only when it has pages. */
  add?: ReactNode
}

function Section({ id, title, hint, pages, icon, add }: SectionProps) {
  const [open, setOpen] = useState(true)
  const holdsCurrent = useRoot((root) => pages.some((page) => page.file === root.current))
  useEffect(() => {
    if (holdsCurrent) setOpen(true)
  }, [holdsCurrent])

  if (pages.length === 0 && !add) return null
  return (
    <section className="fold" data-section={id}>
      <div className="fold-head">
        <button type="button" aria-expanded={open} onClick={() => setOpen(!open)}>
          <span className="cut">{title}</span> {hint && <span className="hint">({hint})</span>}
        </button>
        {add}
      </div>
      <ul>
        {pages.map((page) => (
          <PageRow key={page.file} page={page} icon={icon ?? `page-${page.kind}`} />
        ))}
      </ul>
    </section>
  )
}

const PageRow = memo(function PageRow({ page, icon }: { page: PageEntry; icon: IconName }) {
  const root = useGetRoot()
  const isCurrent = useRoot((root) => pageShown(root) && root.current === page.file)
  const row = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isCurrent) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isCurrent])

  return (
    <li>
      <button
        ref={row}
        type="button"
        className={['row', page.kind === 'part' && 'part', page.leftOut && 'is-out'].filter(Boolean).join(' ')}
        aria-current={isCurrent ? 'page' : undefined}
        onClick={() => root().selectPage(page.file)}
      >
        <Icon name={icon} />
        <span className="name cut" title={page.name}>
          {page.name}
        </span>
        {page.leftOut && (
          <span className="tag" title="Left out of the book">
            out
          </span>
        )}
      </button>
    </li>
  )
})
