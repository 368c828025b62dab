// What an author sees of a house: the versions that it sent, and the books that it handed back.

import { localShortDate } from '../../shared/days'
import { houseBadge } from '../../shared/house/houseName'
import type { HouseBook, HouseSend } from '../../shared/house/records'
import { stageSaid } from '../../shared/house/wording'
import { Button } from '../design/Button'
import { Empty } from '../design/messages'
import { ConfirmQuestion } from '../design/questions'
import { isAllOnPages } from '../reviews/arrivalTexts'
import { loadIntake } from '../reviews/start'
import { houseAccessOf } from '../root/houseAccess'
import type { Root } from '../root/store'
import { useRoot } from '../root/useRoot'
import { openHouseBook, takeHandBack } from './openCopy'
import { Controls, NotRead } from './parts'
import { useArea } from './useArea'
import { useReading } from './useLoaded'

interface Props {
  book: HouseBook
  reload(): Promise<void>
}

/**
 * Keeps the books of this house on which the reader is an author, then reads the sends of each.
 * The house check matters because the list can span several houses.
 */
async function readMyBooks({ api }: Root, houseId: string) {
  const { books } = await api.houseBooks()
  const mine = books.filter(({ house, myRoles }) => house === houseId && myRoles.includes('author'))
  // The books are read side by side and stay in the order of the list. If one of them fails, the
  // whole reading fails.
  return Promise.all(mine.map(async (book) => ({ book, sends: (await api.houseBook(book.id)).sends })))
}

/**
 * Joins the author's books to their sends and draws a card for each book. The first send in a list
 * is taken as the newest, so this relies on `sends` arriving newest first.
 */
export function HouseSendsToMe() {
  const { house } = useArea()
  // `books` is missing until a reading succeeds, which is different from an empty list: the first
  // shows the progress or the problem, the second says that there is no book.
  const { value: books, problem, reload } = useReading((root) => readMyBooks(root, house.id))
  if (!books) return <NotRead says={`Reading what ${house.name} sent you…`} problem={problem} reload={reload} />
  if (books.length === 0) return <Empty icon="house" says={`No book of yours is managed by ${house.name}.`} />

  return (
    <section className="house-sends" aria-label={`From ${house.name}`}>
      <Controls>
        {books.map(({ book, sends }) => (
          <article key={book.id} className="stack">
            <header className="inline">
              <h2 className="heading">“{book.title}”</h2>
              <span className="note">
                {houseBadge(book.houseName, !!book.handedBackAt)} · {stageSaid(book.stage)}
              </span>
            </header>
            {book.handedBackAt ? (
              <HandedBackNote book={book} reload={reload} />
            ) : (
              <p className="note">
                {book.authorMode === 'notes'
                  ? 'On this book you leave Notes for the house; changes to the words stay on your computer.'
                  : `Change your copy as you see fit: everything you change goes back to the house as a suggestion, with Return to ${house.name}, at the top of the sidebar.`}
              </p>
            )}
            {sends.length === 0 ? (
              <p>No version sent to you yet.</p>
            ) : (
              <ul className="entries">
                {sends.map((send, index) => (
                  <SendLine key={send.id} book={book} send={send} newest={index === 0} reload={reload} />
                ))}
              </ul>
            )}
          </article>
        ))}
      </Controls>
    </section>
  )
}

/**
 * One version that was sent. Older ones are listed for the record, and only the newest has a
 * button to open it.
 */
function SendLine({ book, send, newest, reload }: Props & { send: HouseSend; newest: boolean }) {
  const { house, run } = useArea()
  // The number that the texts call the version is that of the Text.
  const version = send.parts.text

  /** Asks before pages that the house has not had back give way to its own. */
  async function mayReplace(root: Root): Promise<boolean> {
    // Comes before the check, so that the check judges the state this leaves behind.
    await root.beforeLeave()
    if (!(await root.api.houseSendReplacesWork(send.id, book.id))) return true
    // In notes mode the changes to words are not returned to the house, so advice to return them
    // first would mislead.
    const toBeSeen =
      book.authorMode === 'notes' ? '' : ` For ${house.name} to see your changes, open your copy and return it first.`
    // Closing the question without an answer counts as a no, and nothing is opened.
    const answer = await root.ask(ConfirmQuestion, {
      title: `Put version ${version} in the place of your pages?`,
      says: `Your copy of “${book.title}” has pages that ${house.name} has not had back from you. The new version takes their place, and History keeps yours (a page’s … menu).${toBeSeen}`,
      yes: 'Open the New Version',
      cautious: true,
    })
    return !!answer
  }

  // Opens the author's copy once any replacement is agreed to, then brings in the changes if the
  // send has a review. Without a review it just leaves this area. Both ways end in `reload`, so
  // that the line can show the send as opened.
  function open(): void {
    run(`send-${send.id}`, async (root) => {
      if (!(await mayReplace(root))) return
      const { review, how, isNew, isFirst } = await openHouseBook(root, () => root.api.houseOpenSend(send.id, book.id))
      if (review) {
        // The review is applied to the pages on screen, so it has to wait until they are shown.
        await root.pageSession.shown
        await (await loadIntake()).applyArrivedReview(root, review)
        // The notice of its arrival tells which of its changes are not.
        if (!isAllOnPages(review)) return reload()
      } else root.leaveArea()
      // The order of the cases matters. A copy that already had this version says so, whatever
      // `how` is. For a new one, suggestions come first; then `isFirst` tells a first copy from
      // one whose earlier pages went into History.
      root.showGoodNews(
        !isNew
          ? `This is your copy as you left it: it has version ${version} from ${house.name} already.`
          : how === 'suggestions'
            ? `${house.name}’s changes are on your pages as suggestions: accept or reject each.`
            : isFirst
              ? `This is your own copy of version ${version} from ${house.name}.`
              : `Your copy has ${house.name}’s new version; your pages as they were are in History.`,
      )
      await reload()
    })
  }

  return (
    <li>
      <p className="say">
        Version {version}, {localShortDate(send.sentAt)},{' '}
        {send.how === 'suggestions' ? 'as suggestions to accept or reject' : 'with the changes built in'}
        {send.note && `: “${send.note}”`}
      </p>
      {newest && (
        <Button
          look="primary"
          aria-label={`${send.openedAt ? 'Open again' : 'Open'} version ${version} of “${book.title}”`}
          onClick={open}
        >
          {send.openedAt ? 'Open Again' : 'Open'}
        </Button>
      )}
    </li>
  )
}

/**
 * Offers a handed-back book for the author's own Bookshelf, as often as they like. The books are
 * read again even if taking it fails, so that `receivedAt` is up to date.
 */
function HandedBackNote({ book, reload }: Props) {
  const { id, title, houseName, handedBackAt, receivedAt } = book
  const { run } = useArea()
  // Comes from the shared store and not from `book`, as the house's record cannot tell whether the
  // copy is on this computer.
  const here = useRoot((root) => houseAccessOf(root).handedBack.find(({ bookId }) => bookId === id)?.here)
  // Either sign is enough: `receivedAt` alone means that it was taken at some time, perhaps on
  // another computer.
  const taken = !!(here || receivedAt)
  // The second pair is also picked when the book was never taken, but then neither text is shown,
  // so the missing date does no harm.
  const [again, whereItIs] = here
    ? ['Put Another Copy on This Computer', 'It is on your Bookshelf already.']
    : [
        'Put It on This Computer',
        `You took it on ${localShortDate(receivedAt)}. If it is not on this computer, this puts it here.`,
      ]

  return (
    <div className="card stack">
      <p>
        {houseName} handed this book back to you on {localShortDate(handedBackAt)}. It is yours: an ordinary book of
        your own, with the newest text, look, cover and details the house had. {houseName} no longer manages it, and
        nothing more goes to them from here.
      </p>
      <div className="inline">
        <Button
          look={taken ? undefined : 'primary'}
          aria-label={taken ? `Put another copy of “${title}” on this computer` : `Add “${title}” to my Bookshelf`}
          onClick={() =>
            run(`take-${id}`, (root) => takeHandBack(root, { bookId: id, title, houseName }).finally(reload))
          }
        >
          {taken ? again : 'Add to My Bookshelf'}
        </Button>
        {taken && <span className="note">{whereItIs}</span>}
      </div>
    </div>
  )
}
