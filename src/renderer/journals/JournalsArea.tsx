/*
 * Draws the Journals screen: a button that starts a journal, one line for problems, and below it a
 * waiting note, an empty note or the list of covers. The list comes from `journalsOf`, and clicks
 * go to the functions in `actions` and `state`. A single `useAttempt` is shared by the screen and
 * its slots, so while it is busy the start button, the covers and the options buttons are all
 * disabled. A failure in a slot therefore shows in the problem line at the top.
 */
import { localShortDate } from '../../shared/days'
import type { JournalSummary } from '../../shared/shelf/journals'
import { countText } from '../../shared/values'
import { longestWord } from '../design/BookCover'
import { Button, IconButton } from '../design/Button'
import { Icon } from '../design/Icon'
import { Empty, Waiting } from '../design/messages'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useGetRoot, useRoot } from '../root/useRoot'
import { entriesSaid, runJournalMenu, startJournal } from './actions'
import { journalsOf, openJournal } from './state'
import './journals.css'

/** A cover is a thing of its own colour, the same in every look of the window. */
const JOURNAL_COLORS = [
  ['#2f4538', '#f2ebdd', '#d8a75b'],
  ['#6b2733', '#f6ece2', '#e2b98b'],
  ['#1e3a4c', '#f2ebdd', '#9fc3c9'],
  ['#d9c7a0', '#33291c', '#8a3b2a'],
].map(([ground, ink, accent]) => ({ '--cover-ground': ground, '--cover-ink': ink, '--cover-accent': accent }))

export default function JournalsArea() {
  // A getter, not the root itself: the handlers call it on the click, so they work with the root
  // of that moment.
  const root = useGetRoot()
  // `journals` has no value until a load succeeds. That differs from an empty list, which is why
  // the waiting note and the empty note have separate conditions.
  const { value: journals, problem: notLoaded } = useRoot(journalsOf)
  const actions = useAttempt()
  return (
    <section className="screen journals" aria-label="Journals" data-area="journals" data-row="journals">
      <div className="pad stack">
        <header>
          <div>
            <h2 className="heading">Journals</h2>
            <p className="note">your own free writing, apart from every book · as many as you like</p>
          </div>
          <Button look="primary" disabled={actions.busy} onClick={() => actions.attempt(() => startJournal(root()))}>
            <Icon name="plus" />
            New Journal…
          </Button>
        </header>
        <p className="inline note">
          <Icon name="lock" />
          Nothing in a journal is published or sent.
        </p>
        <Problem says={actions.problem ?? notLoaded} />
        {!journals && !notLoaded && <Waiting says="Loading your journals…" />}
        {journals?.length === 0 && (
          <Empty
            icon="journals"
            says="No journals yet. Press New Journal… to start one: a gratitude journal, morning pages, a travel diary."
          />
        )}
        {!!journals?.length && (
          <ul className="covers" aria-label="Your journals">
            {journals.map((journal, place) => (
              <JournalSlot key={journal.folder} journal={journal} place={place} actions={actions} />
            ))}
          </ul>
        )}
      </div>
    </section>
  )
}

/**
 * Facts that do not apply are `false` and drop out in the `flatMap`, such as the date when
 * `changedAt` is 0. With no entries the words and the date are left out too: an open, empty
 * journal reads “No entries yet · open”. The spaces around the dots stay ordinary ones, which is
 * where the line can wrap.
 */
function stateLine({ entries, words, changedAt }: JournalSummary, isOpen: boolean): string {
  const changed = changedAt > 0 && `changed ${localShortDate(changedAt)}`
  const facts = entries > 0 ? [entriesSaid(entries), countText(words, 'word'), changed] : ['No entries yet']
  // The line wraps between its facts, never inside one.
  return [...facts, isOpen && 'open'].flatMap((fact) => (fact ? fact.replaceAll(' ', '\u00a0') : [])).join(' · ')
}

interface SlotProps {
  journal: JournalSummary
  /**
   * Index in the list, counted from 0. It only picks the colours.
   */
  place: number
  actions: ReturnType<typeof useAttempt>
}

/**
 * Opening passes the folder to `attempt` as a key, and `running` is compared with it, so
 * “Opening…” appears on the one cover that was pressed. The menu passes no key.
 */
function JournalSlot({ journal, place, actions: { busy, running, attempt } }: SlotProps) {
  const root = useGetRoot()
  const { folder, title, entries } = journal
  // The colours repeat after the fourth cover: place 4 gives 4 % 4 = 0, the first set again. They
  // belong to the place, so a journal changes colour when it moves in the list.
  const colors = JOURNAL_COLORS[place % JOURNAL_COLORS.length]
  // Compared by folder, since the title is only what is shown.
  const isOpen = useRoot(({ project }) => project?.folder === folder)
  return (
    <li className="slot" aria-current={isOpen || undefined}>
      <button
        type="button"
        className="open"
        title={isOpen ? `“${title}” is open` : `Open “${title}”`}
        disabled={busy || isOpen}
        onClick={() => attempt(() => openJournal(root(), folder), folder)}
      >
        <span className="cover made" style={{ ...colors, ...longestWord(title) }} aria-hidden>
          <span>{title}</span>
          <small>
            <Icon name="journals" />
            {entries > 0 ? entriesSaid(entries) : 'no entries yet'}
          </small>
        </span>
        <span className="words">
          <span className="strong">{title}</span>{' '}
          <span className="note">{running === folder ? 'Opening…' : stateLine(journal, isOpen)}</span>
        </span>
      </button>
      <IconButton
        icon="dots"
        look="more"
        title="Rename, Make It a Book, or Move to Trash"
        label={`Options for ${title}`}
        aria-haspopup="menu"
        disabled={busy}
        onClick={() => attempt(() => runJournalMenu(root(), journal))}
      />
    </li>
  )
}
