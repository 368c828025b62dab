// The open book in the sidebar: what stays behind the book, then what is printed.

import { type ReactNode, useEffect, useRef, useState } from 'react'
import { FRONT_MATTER_LABELS } from '../../shared/book/pages/pageLabels'
import { FRONT_ORDER, type FrontKind, isFrontKind, type PageEntry } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { Button, IconButton } from '../design/Button'
import { Fold } from '../design/Fold'
import { lazy } from '../design/lazy'
import { readLocal, writeLocal } from '../design/localStorage'
import { Menu } from '../design/Popover'
import { NOTES_TEMPLATES, type NotesTemplateId } from '../editor/templates'
import { EditorCard, editorCardHint } from '../exchange/EditorCard'
import {
  addChapter,
  addFrontPage,
  addFrontPages,
  addJournalEntry,
  addPlainPage,
  addProductionNote,
  addSection,
} from '../pages/actions'
import { ReviewCard } from '../reviews/ReviewCard'
import { setSectionsOpen, useSectionsOpen } from '../root/sidebarFolds'
import type { Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { type ListKind, PageList } from './PageList'
import './sidebar.css'

const HandoffCard = lazy(() => import('../exchange/HandoffCard'))

const FRONT_PAGES_OFFERED: FrontKind[] = ['title', 'copyright', 'epigraph', 'contents']

interface Addition {
  label: string
  title?: string
  icon?: `page-${FrontKind}`
  add(root: Root): unknown
}

interface Section {
  id: string
  /** The group that it stands in. */
  group?: 'working' | 'printed'
  title: string
  hint?: string
  list: ListKind
  pages: PageEntry[]
  empty?: string
  /** The + button: a menu with this label, or without `choices` a button that adds a private page. */
  plus?: { label: string; choices?: Addition[] }
}

const GROUPS = [
  { id: 'working', title: 'Behind the Book', hint: 'not printed' },
  { id: 'printed', title: 'Book', hint: 'printed' },
]

const CHAPTER_ADDITIONS: Addition[] = [
  { label: 'New Chapter', add: addChapter },
  {
    label: 'New Section',
    title: 'A heading between chapters, such as “Part One”. It gets a page of its own in the book.',
    add: addSection,
  },
  {
    label: 'New Page',
    title:
      'A page that is only a page: no title, no number, no running head. Leave it blank, put a picture on it, or type a half-title or an “Also by” page. It starts on a new page and is not listed in the contents.',
    add: addPlainPage,
  },
]

const NOTE_ADDITIONS: Addition[] = Object.entries(NOTES_TEMPLATES).map(([id, { label }]) => ({
  label,
  add: (root) => addProductionNote(root, id as NotesTemplateId),
}))

function frontAddition(kind: FrontKind): Addition {
  const prologue = 'Opens the book after the contents, before Chapter 1. Printed like a chapter, never numbered.'
  return {
    label: FRONT_MATTER_LABELS[kind],
    title: kind === 'prologue' ? prologue : undefined,
    icon: `page-${kind}`,
    add: (root) => addFrontPage(root, kind),
  }
}

function missingOf({ chapters }: ProjectRecord, kinds: readonly FrontKind[]): FrontKind[] {
  return kinds.filter((kind) => chapters.every((page) => page.kind !== kind))
}

function sectionsOf(project: ProjectRecord): Section[] {
  const { noun, yours, any } = changesFrom(project)
  const journal = { list: 'private', pages: project.journal, plus: { label: 'New private page' } } as const
  if (project.journalOnly) {
    const empty = 'Your own free writing, apart from every book. Press + for a new entry.'
    return [{ ...journal, id: 'entries', title: 'Entries', hint: 'yours alone', empty }]
  }
  return [
    {
      ...journal,
      id: 'journal',
      group: 'working',
      title: 'Private Pages',
      hint: 'author-only',
      empty: `Pages of your own beside the book: ideas, rough thoughts, free writing. Never published, never sent to ${any}.`,
    },
    {
      id: 'notes',
      group: 'working',
      title: 'Production Notes',
      hint: `author & ${noun}`,
      list: 'notes',
      pages: project.notes,
      empty: `Timelines, characters, storylines and themes: for you and ${yours} to refer to. Not printed.`,
      plus: { label: 'Add a production note', choices: NOTE_ADDITIONS },
    },
    ...project.extras.map(
      ({ folder, name, pages }): Section => ({
        id: `folder:${folder}`,
        group: 'working',
        title: name,
        hint: 'folder',
        list: 'extra',
        pages,
      }),
    ),
    {
      id: 'front',
      group: 'printed',
      title: 'Front Matter',
      list: 'book',
      pages: project.chapters.filter(({ kind }) => isFrontKind(kind)),
      empty: 'No front matter yet. Press + for a title page, copyright, contents or a prologue.',
      plus: { label: 'Add a front-matter page', choices: missingOf(project, FRONT_ORDER).map(frontAddition) },
    },
    {
      id: 'book',
      group: 'printed',
      title: 'Chapters',
      list: 'book',
      pages: project.chapters.filter(({ kind }) => !isFrontKind(kind)),
      empty: 'No chapters yet. Press + to start one.',
      plus: { label: 'Add a chapter or page', choices: CHAPTER_ADDITIONS },
    },
  ]
}

/** `nested` stands it inside an area's list, which scrolls for it. */
export function BookPanel({ nested = false }) {
  const project = useRoot((root) => root.project)
  return (
    <nav className={nested ? 'book-panel' : 'side-body book-panel'} aria-label="Pages">
      {project?.handoff && <HandoffCard handoff={project.handoff} />}
      {project ? (
        <Sections key={project.folder} project={project} />
      ) : (
        <p className="note">A book’s pages are listed here.</p>
      )}
    </nav>
  )
}

function Sections({ project }: { project: ProjectRecord }) {
  const root = useGetRoot()
  const isOpen = useSectionsOpen()
  const sections = sectionsOf(project)
  const editorHint = useRoot(editorCardHint)

  // A page that was added, moved or given another kind must not seem to be gone. Only other programs add to the extra
  // folders, which have no +.
  const before = useRef(project)
  useEffect(() => {
    const sizes = new Map(sectionsOf(before.current).map(({ id, pages }) => [id, pages.length]))
    for (const { id, group, pages, plus } of sectionsOf(project))
      if (plus && pages.length > (sizes.get(id) ?? Infinity)) setSectionsOpen(group ? [group, id] : [id], true)
    before.current = project
  }, [project])

  const fold = (
    { id, title, hint }: Pick<Section, 'id' | 'title' | 'hint'>,
    more: object,
    content: () => ReactNode,
  ) => (
    <Fold
      key={id}
      data-section={id}
      title={title}
      hint={hint && `(${hint})`}
      open={isOpen(id)}
      onToggle={(open) => setSectionsOpen([id], open)}
      {...more}
    >
      {isOpen(id) && content()}
    </Fold>
  )

  function drawSection(section: Section) {
    const { id, title, list, pages, empty, plus } = section
    const end = plus && <Plus {...plus} onAdd={(add) => void add(root())} />
    return fold(section, { end }, () => (
      <>
        {id === 'front' && <MissingFrontMatterCallout project={project} />}
        {pages.length > 0 && <PageList label={title} kind={list} project={project} pages={pages} />}
        {pages.length === 0 && empty && <p className="note">{empty}</p>}
      </>
    ))
  }

  if (project.journalOnly) return sections.map(drawSection)
  return GROUPS.map((group) =>
    fold(group, { major: true }, () => (
      <>
        {group.id === 'working' && (
          <>
            {editorHint && fold({ id: 'editor', title: 'Editor', hint: editorHint }, {}, () => <EditorCard />)}
            <ReviewCard />
          </>
        )}
        {sections.filter((section) => section.group === group.id).map(drawSection)}
      </>
    )),
  )
}

function Plus({ label, choices, onAdd }: NonNullable<Section['plus']> & { onAdd(action: Addition['add']): void }) {
  if (!choices) return <IconButton icon="plus" label={label} keys="⌘⌥N" onClick={() => onAdd(addJournalEntry)} />
  const items = choices.map(({ add, ...item }) => ({ ...item, run: () => onAdd(add) }))
  return items.length > 0 && <Menu icon="plus" label={label} align="end" items={items} />
}

function MissingFrontMatterCallout({ project }: { project: ProjectRecord }) {
  const root = useGetRoot()
  const key = `frontmatter.dismissed:${project.folder}`
  const [dismissed, setDismissed] = useState(() => readLocal(key) === '1')
  const [adding, setAdding] = useState(false)
  const missing = missingOf(project, FRONT_PAGES_OFFERED)
  if (dismissed || adding || missing.length === 0) return null

  const labels = missing.map((kind) => FRONT_MATTER_LABELS[kind]).join(', ')
  const [only] = missing.length === 1 ? missing : []
  const filledIn = only ? only !== 'epigraph' && 'It fills itself' : 'They fill themselves'
  function add(): Promise<void> {
    setAdding(true)
    return addFrontPages(root(), missing).finally(() => setAdding(false))
  }
  function dismiss(): void {
    setDismissed(true)
    writeLocal(key, '1')
  }
  return (
    <div className="sb-card">
      <p>
        This book has no {labels.replace(/, ([^,]*)$/, ' or $1')} page yet.
        {filledIn && ` ${filledIn} in from Book Details.`}
      </p>
      <div className="actions">
        <Button look="primary" onClick={add}>
          {only ? 'Add This Page' : 'Add These Pages'}
        </Button>
        <Button onClick={dismiss}>Not now</Button>
      </div>
    </div>
  )
}
