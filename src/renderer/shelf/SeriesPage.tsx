/*
 * Shows the shelf's books gathered by series, with a search, a cards or list view, and a part for
 * archived series at the foot. The groups are worked out again from the shelf's books at each
 * render, so an edit shows once the shelf list has been reloaded. Rows and the delete dialog hand
 * their work to one function, which runs it, reloads the list and the cover looks, closes the
 * forms and then asks for the focus. That request waits in state until nothing is busy, because
 * the control that was used may be gone or disabled.
 */
import { useEffect, useRef, useState } from 'react'
import { seriesLookKey } from '../../shared/cover/lookName'
import { foldCase } from '../../shared/foldCase'
import { seriesGroups } from '../../shared/shelf/series'
import type { ShelfBook } from '../../shared/shelf/shelf'
import { Button, LinkButton } from '../design/Button'
import { SearchInput } from '../design/fields'
import { useLocal } from '../design/localStorage'
import { ModalDialog } from '../design/ModalDialog'
import { Empty, NotLoaded } from '../design/messages'
import { Choices } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { shelfListOf } from '../root/shelf'
import type { Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { SeriesDialog } from './bookDialogs'
import { NewSeriesRow, type SeriesForm, SeriesRow } from './SeriesRow'
import { deleteSeries, type Series } from './seriesChanges'
import { shelfViewOf } from './state'

/**
 * The values must stay among those given to useLocal for the view, and rowOf compares against
 * 'list' to decide whether books can fold.
 */
const VIEWS = [
  { value: 'cards', children: 'Cards' },
  { value: 'list', children: 'List' },
] as const

/**
 * Finds a card's menu button by its popup attribute, so it must stay in step with what Menu
 * renders. The focus effect falls back on it when a request names no selector.
 */
const EDIT_BUTTON = '[aria-haspopup="menu"]'

/**
 * The inner component mounts only once the list has a value, so it can take the shelf as a plain
 * array. Until then the same list state feeds the waiting or failure message.
 */
export function SeriesPage() {
  const list = useRoot(shelfListOf)
  return list.value ? <AllSeries shelf={list.value} /> : <NotLoaded says="Reading the shelf…" {...list} />
}

function AllSeries({ shelf }: { shelf: ShelfBook[] }) {
  const root = useGetRoot()
  const { archivedSeries, setSeriesArchived, seriesToShow, showSeries } = useRoot(shelfViewOf)
  // Undefined until the answer comes. Until then the template counts below are 0 and the rest of
  // the page works as usual.
  const looks = useAwaited(() => root().api.coverSeriesLooks(), [])
  const [view, setView] = useLocal('series.view', ['cards', 'list'])
  const [search, setSearch] = useState('')
  const [drafting, setDrafting] = useState(false)
  // One form for the whole page: opening one on another series closes the first. The series is
  // kept as it was when the form opened, and rows are matched to it by key, since the group
  // objects are made anew at each render.
  const [open, setOpen] = useState<{ form: SeriesForm; series: Series }>()
  const [edited, setEdited] = useState<ShelfBook>()
  // Only the list view reads these keys. The cards view passes undefined to its rows, but the keys
  // are kept for a return to the list.
  const [unfolded, setUnfolded] = useState<string[]>([])
  const [archiveShown, setArchiveShown] = useState(false)
  const [said, setSaid] = useState('')
  // A request for the focus, carried out by the effect below and then cleared. A key that matches
  // no card leads to the first menu button on the page.
  const [focus, setFocus] = useState<{ key: string; selector?: string }>()
  const { busy, problem, attempt, clearProblem } = useAttempt()
  const page = useRef<HTMLDivElement>(null)
  const newButton = useRef<HTMLButtonElement>(null)

  // A look belongs to the series it names in forSeries, or else to the one its own name gives.
  // Both go through seriesLookKey, the form the group keys are compared in. With three looks of
  // which two come to this group's key, templates is 2.
  const all = seriesGroups(shelf).map((group) => ({
    ...group,
    archived: archivedSeries.includes(group.key),
    templates: looks.value?.filter((look) => seriesLookKey(look.forSeries ?? look.name) === group.key).length ?? 0,
  }))
  // A blank search leaves an empty text, which every string includes, so all series match without
  // a special case.
  const wanted = foldCase(search.trim())
  // A series also matches through the title of one of its books, and it is then shown with all its
  // books, not just the one found.
  const matches = ({ name, books }: Series) =>
    [name, ...books.map(({ title }) => title)].some((text) => foldCase(text).includes(wanted))
  const current = all.filter(({ archived }) => !archived)
  const archived = all.filter(({ archived }) => archived)

  // The control that was used is often gone by now, and every button is disabled while a change runs.
  useEffect(() => {
    // A disabled button cannot take the focus, so the request is held until busy turns false,
    // which runs this effect again.
    if (!focus || busy) return
    // Tries the named control in the card, then the first menu button on the page, then New
    // Series, which is there even when no series is left.
    const own = cardOf(page.current, focus.key)?.querySelector<HTMLElement>(focus.selector ?? EDIT_BUTTON)
    ;(own ?? page.current?.querySelector<HTMLElement>(EDIT_BUTTON) ?? newButton.current)?.focus()
    // A request left standing would run again when the next change ended, and pull the focus away
    // from wherever it had gone.
    setFocus(undefined)
  }, [focus, busy])

  useEffect(() => {
    if (!seriesToShow) return
    // A search may be hiding it; the effect runs again without one.
    if (search) return setSearch('')
    // In the list view a folded series would scroll into view without its books.
    setUnfolded((keys) => [...keys, seriesToShow])
    cardOf(page.current, seriesToShow)?.scrollIntoView({ behavior: 'smooth', block: 'start' })
    // Marks the request as met. Left set, it would scroll back here each time a search was
    // cleared.
    showSeries(null)
  }, [seriesToShow, showSeries, search])

  // The outcome line shows a problem before a message, so an old problem would hide the new text
  // if it were not cleared first.
  function say(text: string): void {
    clearProblem()
    setSaid(text)
  }

  // Runs one edit. The reload hangs on finally, so the shelf is read again even when the step
  // fails halfway with some books already changed, and the message waits for it. The name is that
  // of the series to focus afterwards, which for a merge or rename is the new one.
  async function change(name: string, step: (root: Root) => Promise<string>): Promise<void> {
    setSaid('')
    await attempt(async () => setSaid(await step(root()).finally(shelfListOf(root()).reload)))
    looks.reload()
    setOpen(undefined)
    setDrafting(false)
    setFocus({ key: seriesLookKey(name) })
  }

  // The add form returns the focus to the button that opened it, the others to the card's menu.
  // That button is not rendered while the form is open, so this sets a request for after the next
  // render instead of focusing directly.
  function closeForm(): void {
    if (open) setFocus({ key: open.series.key, selector: open.form === 'add' ? '.add' : undefined })
    setOpen(undefined)
  }

  // Here archived is the state before the switch, and stays so through the whole function. A
  // series brought back keeps the focus on its card. One just archived leaves the main list, so
  // the focus goes to the first menu button left.
  function toggleArchived({ key, name, archived }: Series): void {
    setSeriesArchived(key, !archived)
    setFocus({ key: archived ? key : '' })
    say(
      archived
        ? `“${name}” is back with the other series.`
        : `“${name}” is archived: hidden here, its books as they were. It is under Show archived series, at the foot of the page.`,
    )
  }

  function startDraft(): void {
    say('')
    setDrafting(true)
    // For a second click while the draft is already open. On the first click the input does not
    // exist yet, and its own autoFocus does the work.
    page.current?.querySelector<HTMLElement>('.new-series input')?.focus()
  }

  function discardDraft(): void {
    setDrafting(false)
    newButton.current?.focus()
  }

  const shared = { shelf, all, busy, change }
  const rowOf = (series: Series) => {
    const { key } = series
    return (
      <SeriesRow
        key={key}
        {...shared}
        series={series}
        form={open?.series.key === key ? open.form : undefined}
        onForm={(form) => {
          say('')
          setOpen({ form, series })
          // Keeps the books in view after the form closes, since the form itself opens the row
          // only while it shows. The key may end up here twice; folding filters out every copy.
          if (form === 'add') setUnfolded([...unfolded, key])
        }}
        onCancel={closeForm}
        unfolded={view === 'list' ? unfolded.includes(key) : undefined}
        onFold={() =>
          setUnfolded(unfolded.includes(key) ? unfolded.filter((other) => other !== key) : [...unfolded, key])
        }
        onArchive={() => toggleArchived(series)}
        onEditBook={setEdited}
      />
    )
  }

  return (
    <>
      <div className="finder">
        <SearchInput
          label="Find a series by its name, or by a book in it"
          placeholder="Find a series"
          value={search}
          onChange={setSearch}
        />
        <Button
          ref={newButton}
          title="A new series: a card to name it and add its first book"
          disabled={busy || !shelf.some(({ found }) => found)}
          onClick={startDraft}
        >
          New Series…
        </Button>
        <span className="spacer" />
        <Choices label="Show the series as" options={VIEWS} value={view} onChange={setView} />
        <div className="outcome" role="status">
          <Problem says={problem ?? said} tone={problem ? undefined : 'good'} />
        </div>
      </div>
      <div ref={page} className="pad" data-view={view}>
        {drafting || current.some(matches) ? (
          <ul className="series">
            {drafting && <NewSeriesRow {...shared} onDiscard={discardDraft} />}
            {current.filter(matches).map(rowOf)}
          </ul>
        ) : (
          <Empty
            says={
              current.length > 0
                ? `No series matches “${search.trim()}”.`
                : `${archived.length > 0 ? 'Every series is archived (below).' : 'No book on the shelf is in a series yet.'} Start one with New Series… above, or from the ⋯ menu on a book’s cover (Series…). Book Details has a book’s series too.`
            }
          />
        )}
        {archived.length > 0 && (
          <section className="stack">
            <p>
              <LinkButton aria-expanded={archiveShown} onClick={() => setArchiveShown(!archiveShown)}>
                {archiveShown ? 'Hide' : 'Show'} archived series ({archived.length})
              </LinkButton>
            </p>
            {archiveShown &&
              (archived.some(matches) ? (
                <ul className="series">{archived.filter(matches).map(rowOf)}</ul>
              ) : (
                <p className="note">No archived series matches “{search.trim()}”.</p>
              ))}
          </section>
        )}
      </div>
      {edited && <SeriesDialog book={edited} shelf={shelf} onClose={() => setEdited(undefined)} />}
      {open?.form === 'delete' && (
        <DeleteDialog
          series={open.series}
          busy={busy}
          onDelete={() => change('', (root) => deleteSeries(root, open.series))}
          onKeep={closeForm}
        />
      )}
    </>
  )
}

/**
 * Compares the data attribute in code because a key comes from a series name, and a quote in it
 * would break a selector built from the text.
 */
function cardOf(page: HTMLElement | null, key: string): HTMLElement | undefined {
  return [...(page?.querySelectorAll<HTMLElement>('[data-series]') ?? [])].find((card) => card.dataset.series === key)
}

function DeleteDialog(props: { series: Series; busy: boolean; onDelete(): void; onKeep(): void }) {
  const { series, busy, onDelete, onKeep } = props
  const { name, books, templates } = series
  // The focus starts on the button that changes nothing, so pressing Enter at once keeps the
  // series.
  const footer = (
    <>
      <Button autoFocus disabled={busy} onClick={onKeep}>
        Keep the Series
      </Button>
      <Button look="danger primary" disabled={busy} onClick={onDelete}>
        {busy ? 'Deleting…' : 'Delete the Series'}
      </Button>
    </>
  )
  // Closing is ignored while the deletion runs, so the dialog stays until the change itself closes
  // it.
  return (
    <ModalDialog title={`Delete “${name}”?`} width={440} footer={footer} onClose={() => busy || onKeep()}>
      <p>
        {books.length === 1
          ? `“${name}” comes off its book. The book stays on your shelf with its pages and everything else, and no series in its Book Details.`
          : `“${name}” comes off all ${books.length} of its books. They stay on your shelf with their pages and everything else, and no series in their Book Details.`}{' '}
        <strong>No book is deleted.</strong>
        {templates > 0 && ` Its cover ${templates === 1 ? 'template is' : 'templates are'} kept in the Cover Designer.`}
      </p>
      <p>To hide it here and leave its books as they are, archive it instead.</p>
    </ModalDialog>
  )
}
