// The Details tab: what a bookstore asks of a book, in the order of KDP's form.

import { useEffect, useId, useState } from 'react'
import { MAX_LENGTHS, MAX_LIST_ITEM } from '../../shared/book/details/cleanMeta'
import { BOOK_TYPES, kindleDescription } from '../../shared/book/details/details'
import { KEYWORD_LIMITS, keywordProblem } from '../../shared/book/details/keywords'
import { titleOffer } from '../../shared/book/details/titleOffer'
import type { BookFormat } from '../../shared/book/formats'
import { languageLabel } from '../../shared/book/languages'
import type { ProjectRecord } from '../../shared/book/project'
import { isReadOnly } from '../../shared/house/houseCopy'
import { shelfAuthorNames } from '../../shared/shelf/authorNames'
import { Button, LinkButton } from '../design/Button'
import { Input, Select } from '../design/fields'
import { Problem } from '../design/Problem'
import { forPlatform } from '../design/platform'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { ReadOnlyBar } from '../root/readOnly'
import { useGetRoot, useRoot } from '../root/useRoot'
import { AiDetailsRequestDialog } from './AiDetailsRequestDialog'
import { LanguageRows } from './LanguageRows'
import { ProposedDetails } from './ProposedDetails'
import { PublishingRows } from './PublishingRows'
import { BookWatermarkControl, DisclosureRow, SharedWithGroup } from './ReviewRows'
import { CopyForKdpButton, DetailsRow, Group, NARROW, SaveProblem, TextRow } from './rows'
import { detailsOf, useDetails } from './state'
import './details.css'

/**
 * `as const` keeps the empty value a literal; as a plain string it would widen the type of all the
 * values, and `onChange` could no longer hand its value on as a book type.
 */
const TYPES = [{ value: '' as const, label: 'Not set' }, ...BOOK_TYPES.map(({ id, label }) => ({ value: id, label }))]

const FORMATS = [
  { value: 'markdown', label: 'Standard Markdown' },
  { value: 'classic', label: 'Classic (one paragraph per line)' },
] as const

/**
 * The record's type asks for a text for each `BookFormat`, so a new format does not compile until
 * it is described here. `FileRows` relies on that and looks up without a fallback.
 */
const FORMAT_HELP: Record<BookFormat, string> = {
  markdown: 'Standard Markdown opens in any text editor and keeps every formatting option.',
  classic:
    'Classic is the format of books started in the earlier Lettrow app. It keeps bold, italic, underline, strikethrough, alignment, quotes, notes, pictures and page breaks.',
}

interface Props {
  project: ProjectRecord
}

/**
 * Rows that need the folder, the translation or the settings are handed the project. The fields
 * themselves go through `useDetails`, which is why `AuthorRow`, `DescriptionRows` and `ListRow`
 * take no project.
 */
export default function BookDetailsSheet() {
  const project = useRoot((root) => root.project)
  // Needed by the cleanup below, which writes out what was typed last when the sheet goes away.
  // The cleanup cannot wait for the promise, so a rejection is caught there.
  const flush = useRoot((root) => detailsOf(root).flush)
  const [meta, updateDetails] = useDetails()
  const [asking, setAsking] = useState(false)
  // The autosave tells of a failure.
  useEffect(() => () => void flush().catch(() => {}), [flush])
  // Comes after the hooks, which React needs in the same order on each render, whether or not a
  // book is open.
  if (!project) return null

  return (
    <>
      <ReadOnlyBar part="details" />
      <SaveProblem />
      <section className="screen book-details" aria-label="Book Details">
        <div className="pad">
          <header className="stack">
            <h1 className="title">Book Details</h1>
            <TranslationBlock project={project} />
            <p className="note">
              Used on the title and copyright pages and in the Kindle file. Laid out like KDP’s form; use the copy
              buttons to fill it in.
            </p>
            <Button onClick={() => setAsking(true)}>Get Book Details from Your AI…</Button>
            <ProposedDetails folder={project.folder} />
          </header>
          <Group name="Language and title">
            <LanguageRows project={project} />
            <TextRow field="title" label="Book title">
              <TitleOffer project={project} />
            </TextRow>
            <TextRow field="subtitle" label="Subtitle" hint="optional" />
          </Group>
          <Group name="About the book">
            <DetailsRow label="Type of book">
              <Select
                label="Type of book"
                options={TYPES}
                value={meta.bookType}
                onChange={(bookType) => updateDetails({ bookType })}
              />
            </DetailsRow>
            <TextRow field="audience" label="Readers" hint="who it is for" />
          </Group>
          <Group name="Series and edition">
            <TextRow field="seriesName" label="Series name" hint="optional" />
            <TextRow field="seriesNumber" label="Series number" width={NARROW} />
            <TextRow field="edition" label="Edition number" hint="optional" width={NARROW} />
          </Group>
          <Group name="Author and description">
            <AuthorRow />
            <DescriptionRows />
          </Group>
          <Group name="Keywords and categories">
            <ListRow field="keywords" label="Keywords" item="Keyword" check={(word) => keywordProblem(word, meta)} />
            <ListRow field="categories" label="Categories" item="Category" />
          </Group>
          <Group name="Publishing">
            <PublishingRows project={project} />
          </Group>
          <Group name="Copies sent for review">
            <BookWatermarkControl />
          </Group>
          <Group name="Your words and AI’s">
            <DisclosureRow project={project} />
          </Group>
          <Group name="Book files">
            <FileRows project={project} />
          </Group>
          <SharedWithGroup project={project} />
        </div>
      </section>
      {asking && <AiDetailsRequestDialog project={project} onClose={() => setAsking(false)} />}
    </>
  )
}

/**
 * Two languages meet here: `meta.language` is the one this book is in, `translation.language` that
 * of its original. A translation without a `checked` list counts as 0 pages, so with 12 chapters
 * it reads “0 of 12 pages checked”. `handoff` decides whether the note speaks to a reviewer or to
 * the one who made the translation.
 */
function TranslationBlock({ project: { translation, meta, chapters, handoff } }: Props) {
  if (!translation) return null
  return (
    <div>
      <p>
        <span className="tag">Translation</span> {languageLabel(meta.language)} translation of “{translation.title}”,
        from the {languageLabel(translation.language)} original · {translation.checked?.length ?? 0} of{' '}
        {chapters.length} pages checked
      </p>
      <p className="note">
        {handoff
          ? 'Sent to you to review against its original: Compare with Original shows the original beside each page, and Mark Checked marks a page you have read against it.'
          : 'Made from the original (File > Make a Translation). Folvane keeps this mark: Compare with Original shows the original beside each page. The original itself is never changed.'}
      </p>
    </div>
  )
}

/**
 * Makes one of two offers when the title and what the book was named by differ: to take over the
 * draft's title, or to rename the folder after the title. The choice lies with `titleOffer`, which
 * is given the live title, so the offer can come and go as the author types.
 */
function TitleOffer({ project }: Props) {
  const root = useGetRoot()
  const [{ title }, updateDetails] = useDetails()
  const { busy, problem, attempt } = useAttempt()
  const { bookSession } = root()
  const { named } = project
  const offer = titleOffer(project, title)
  // `named` is checked here and not just in the offer, because the draft branch writes its folder
  // back.
  if (!named || !offer) return null

  // Tells the two kinds of offer apart. This branch returns, so TypeScript knows below that the
  // offer has a `folderName`.
  if ('draftTitle' in offer) {
    // Writes the record back with the folder alone, without a draft title. Both buttons end here:
    // one after taking the title, the other at once.
    const forgetDraft = () => bookSession.setBookNamed({ folder: named.folder })
    // The order matters: the title is set, then saved, and only then is the draft's title given
    // up. If `flush` rejects, the last step is not reached and the draft's title is not lost.
    const takeTitle = async () => {
      const { flush } = detailsOf(root())
      updateDetails({ title: offer.draftTitle })
      await flush()
      // Another book may have been opened while the save was awaited. The state is therefore read
      // afresh and compared by folder; if it differs, this book's folder is not written into the
      // other one's session.
      if (root().project?.folder === project.folder) await forgetDraft()
    }
    return (
      <>
        <p>The draft calls this book “{offer.draftTitle}”.</p>
        <div className="actions">
          <Button onClick={() => attempt(takeTitle)}>Use This Title</Button>
          <Button onClick={() => attempt(forgetDraft)}>Keep “{title.trim() || 'untitled'}”</Button>
        </div>
        <Problem says={problem} />
      </>
    )
  }
  // Both buttons are disabled while the folder is being renamed, so that keeping the name cannot
  // be chosen halfway through.
  return (
    <>
      <p>
        The book’s folder is still named “{project.title}”. Rename it “{offer.folderName}”, to match the title?
      </p>
      <Problem says={problem} />
      <div className="actions">
        <Button disabled={busy} onClick={() => attempt(() => bookSession.renameBookFolder(offer.folderName))}>
          {busy ? 'Renaming…' : 'Rename Folder'}
        </Button>
        <Button disabled={busy} onClick={() => bookSession.setBookNamed(null)}>
          Keep the Folder Name
        </Button>
      </div>
    </>
  )
}

/** Suggests the names on the shelf and in the account's houses, so that one author is spelled one way. */
function AuthorRow() {
  // Ties the input to its `datalist`. It comes from `useId` because an id must be unique in the
  // whole page.
  const id = useId()
  const api = useRoot((root) => root.api)
  const { value: names = [] } = useAwaited(async () => {
    // `allSettled` keeps one failing list from costing the other. If the houses cannot be reached
    // and the shelf holds three books, the suggestions come from those three; if both fail, there
    // are none and the field works as plain text. The `then` unwraps the houses' answer so that
    // both results are arrays of books.
    const lists = await Promise.allSettled([api.shelfList(), api.houseBooks().then(({ books }) => books)])
    return shelfAuthorNames(
      lists.flatMap<{ author: string }>((list) => (list.status === 'fulfilled' ? list.value : [])),
    )
  }, [])
  return (
    <TextRow field="author" label="Author" placeholder="As it should appear on the book" list={id}>
      <datalist id={id}>
        {names.map((name) => (
          <option key={name} value={name} />
        ))}
      </datalist>
    </TextRow>
  )
}

function DescriptionRows() {
  const [meta, updateDetails] = useDetails()
  // Trimmed, so a description of nothing but spaces counts as empty. With it the Kindle field's
  // placeholder says what is used in its stead, and the button to start from the back cover can
  // appear.
  const hasBackCover = !!meta.description.trim()
  // Gives the length and the limit with thousands separators: 1234 characters begin with “1,234 /
  // ”. The length is that of the string in UTF-16 units, so an emoji counts as two or more.
  const count = (field: 'description' | 'kindleDescription') =>
    [meta[field].length, MAX_LENGTHS[field]].map((length) => length.toLocaleString('en-US')).join(' / ')
  // The Kindle row copies what `kindleDescription` returns and not the bare field, so the button
  // can give a text while the box is empty. “Start from the Back Cover” shows just while the
  // Kindle text is blank, so it cannot overwrite words that are there.
  return (
    <>
      <TextRow
        field="authorBio"
        label="About the author"
        hint="for the back cover"
        rows={3}
        placeholder="Two or three sentences, as they should read on the back cover. Only what you write here is used."
      />
      <TextRow
        field="description"
        label="Back cover description"
        hint={count('description')}
        rows={6}
        placeholder="What the back cover says about the book. Keep it short enough to sit there with About the author."
      />
      <TextRow
        field="kindleDescription"
        label="Kindle description"
        hint={`${count('kindleDescription')} · Amazon’s book page`}
        rows={8}
        copy={kindleDescription(meta)}
        placeholder={
          hasBackCover
            ? 'Empty: Amazon and the Kindle file are given the back cover description.'
            : 'What Amazon’s page says about the book: the first lines show before Read more.'
        }
      >
        {hasBackCover && !meta.kindleDescription.trim() && (
          <Button onClick={() => updateDetails({ kindleDescription: meta.description })}>
            Start from the Back Cover
          </Button>
        )}
      </TextRow>
    </>
  )
}

interface ListRowProps {
  /**
   * Picks both the list in the details and its entry in `KEYWORD_LIMITS`, so the name must exist
   * in both.
   */
  field: 'keywords' | 'categories'
  label: string
  /** What one box is called. */
  item: string
  /**
   * Returns what is wrong with a text, or undefined if nothing is. Categories are given no check
   * and so show no warnings.
   */
  check?(text: string): string | undefined
}

/**
 * Shows a list of texts as a fixed number of numbered boxes. A box's place is its identity: the
 * same index serves the text, its problem, the React key and the id of the warning.
 */
function ListRow({ field, label, item, check }: ListRowProps) {
  const id = useId()
  const [meta, updateDetails] = useDetails()
  const readOnly = useRoot(({ project }) => isReadOnly(project, 'details'))
  const list = meta[field]
  // A shorter list is filled up with empty texts, so `change` can write to any box, also one past
  // the end of the list.
  const boxes = Array.from({ length: KEYWORD_LIMITS[field] }, (_, at) => list[at] ?? '')
  const problems = boxes.map((text) => check?.(text))
  // Stores the boxes up to the changed one, or up to the old length if that is greater, and leaves
  // off the unused rest. With ['a', 'b'], typing 'x' into the fourth box stores ['a', 'b', '',
  // 'x']: the gap stays, so the text does not jump to the third box. Emptying a box keeps its
  // place too. `with` returns a copy, so the boxes of this render stay as they are.
  const change = (at: number, text: string) =>
    updateDetails({ [field]: boxes.with(at, text).slice(0, Math.max(list.length, at + 1)) })
  // A box with a problem is marked invalid and points to its warning through `id + at`; the
  // warnings stand together under the list and name their box by its number, counted from 1.
  return (
    <DetailsRow label={label} hint={`up to ${boxes.length}`}>
      <ol className="stack numbered">
        {boxes.map((text, at) => (
          <li key={at} className="inline">
            <span className="count">{at + 1}</span>
            <Input
              label={`${item} ${at + 1}`}
              value={text}
              readOnly={readOnly}
              maxLength={MAX_LIST_ITEM}
              aria-invalid={!!problems[at]}
              aria-describedby={problems[at] && id + at}
              onChange={(text) => change(at, text)}
            />
            <CopyForKdpButton value={text} />
          </li>
        ))}
      </ol>
      {problems.map((problem, at) => (
        <Problem key={at} id={id + at} tone="warning" says={problem && `Box ${at + 1}: ${problem}`} />
      ))}
    </DetailsRow>
  )
}

/**
 * These values belong to the project and not to the details: a new format goes through
 * `bookSession`, not `updateDetails`. An empty `chapters` path means that the chapters lie in the
 * book folder itself, which is spelled out so that the line has no gap.
 */
function FileRows({ project: { folder, folders, format } }: Props) {
  const { api, bookSession } = useGetRoot()()
  return (
    <>
      <DetailsRow label="Chapter files">
        <Select
          label="Chapter files"
          options={FORMATS}
          value={format}
          onChange={(format) => bookSession.setFormat(format)}
        />
        <p className="note">{FORMAT_HELP[format]} Only change this if the chapters look wrong.</p>
      </DetailsRow>
      <DetailsRow label="Where it is kept">
        <p>
          {folder} <LinkButton onClick={() => api.showInFolder(folder)}>{forPlatform('Show in Finder')}</LinkButton>
        </p>
      </DetailsRow>
      <DetailsRow label="Folders">
        <p>
          Chapters: {folders.chapters || '(the book folder)'} · Journal: {folders.journal} · Pictures:{' '}
          {folders.illustrations}
        </p>
      </DetailsRow>
    </>
  )
}
