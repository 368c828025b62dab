/*
 * Shows an editor what a finished review holds and returns it, through the server when that is
 * possible and as a saved file otherwise. The handoff says where the review goes, the draft says
 * what is in it, and `signedReview` joins the two with the name and the letter; `send` and `save`
 * both start from its result. Name and letter are kept in local storage between openings, and the
 * letter is cleared once the review has gone out or been saved. When a house wants only Notes, the
 * counts and lists on screen are narrowed, while the whole draft is still what gets signed.
 */
import { useState } from 'react'
import { editColorOf, normalAddress } from '../../shared/account/profile'
import { baseName } from '../../shared/book/folders'
import { numberingSaid } from '../../shared/book/numbering/autoNumbers'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import type { ReturnedToHouse } from '../../shared/channels/house'
import type { Handoff } from '../../shared/exchange/handoff'
import { returnLabel, returnsToWhom, senderSaid } from '../../shared/exchange/reviewCopy'
import {
  type Review,
  type ReviewDraft,
  type ReviewStructure,
  rearranges,
  reviewOfDraft,
} from '../../shared/reviews/review'
import { capitalized, clipText, countText } from '../../shared/values'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Field, Input, TextArea } from '../design/fields'
import { readLocal, writeLocal } from '../design/localStorage'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot, useRoot } from '../root/useRoot'
import { useServerStep } from './useServerStep'
import './exchange.css'

const MOST_LISTED = 6
/**
 * Clips the things to be done by hand, and just on screen: the review itself carries the unclipped
 * draft.
 */
const MOST_CHARACTERS = 160

/** Stored until it has gone out, so that a long letter outlasts its dialog, another book and a restart. */
const letterKey = (folder = '') => `review.unsentLetter:${folder}`

/**
 * Each address has its own remembered name, so two accounts on one computer do not take over each
 * other's. Without an address there is one common key.
 */
const nameKey = (address: string) => (address.trim() ? `editor.name:${normalAddress(address)}` : 'editor.name')
/**
 * An address standing in for a missing name does not count as a name. The name is lower-cased
 * first, so capitals in it do not let an address pass.
 */
const isOwnName = (name: string, address: string) => !!name && name.toLowerCase() !== normalAddress(address)

/**
 * The profile wins, then the name remembered for this address, then the address itself. `||` lets
 * an empty string fall through to the next, which is how a forgotten name is skipped.
 */
function editorNameFor(profileName: string, address: string): string {
  return profileName || readLocal(nameKey(address)) || address
}

/**
 * Writes an empty string when the field held just the address or nothing, so that `editorNameFor`
 * falls back again next time instead of bringing up an old name.
 */
function rememberEditorName(name: string, address: string): void {
  writeLocal(nameKey(address), isOwnName(name, address) ? name : '')
}

/**
 * An undefined `toHouse` means the review went to an author. For a house, the words depend on what
 * it actually took, and the sentence about changes left behind appears when `dropped` is above
 * zero.
 */
function returnedSays(handoff: Handoff, toHouse: ReturnedToHouse | undefined): string {
  const whom = returnsToWhom(handoff)
  if (!toHouse) return `Your review of version ${handoff.version} is with ${whom}: it is waiting on their dashboard.`
  const { notesOnly, dropped } = toHouse
  const what = notesOnly ? 'Your Notes' : 'Your changes and Notes'
  const rest = dropped > 0 ? ` ${countText(dropped, 'change')} to the words stayed on your computer.` : ''
  return `${what} are with ${whom}, as suggestions for the project manager.${rest}`
}

/** The part of the draft that a house takes which wants only Notes. */
function onlyNotes({ edits }: ReviewDraft): ReviewDraft {
  return { edits: edits.filter(({ comment }) => comment), notPlaceable: [], pages: [], renamed: [] }
}

interface Props {
  handoff: Handoff
  draft: ReviewDraft
  onAnswer(answer: null): void
}

export default function ReturnToAuthorDialog({ handoff, draft, onAnswer }: Props) {
  const root = useGetRoot()
  // Fixed when the dialog opens. If another book became the open one meanwhile, the review and its
  // letter would still belong to the session and folder they were started in.
  const [{ api, key }] = useState(() => ({ api: root().bookSession.api, key: letterKey(root().project?.folder) }))
  const { email, signedIn } = useRoot((root) => root.account)
  // Worked out once, on opening: a later change of account or profile does not overwrite what has
  // been typed.
  const [name, setName] = useState(() => editorNameFor(root().profile.name, email))
  const [letter, setLetter] = useState(readLocal(key) ?? '')
  const nameOf = shownNames(useRoot((root) => root.project))
  const close = () => onAnswer(null)
  const { busy, problem, run, finish } = useServerStep(close)
  // False until the server has answered, so the main button starts as the one that saves a file.
  // Signing in asks again, because `signedIn` is among the dependencies.
  const canSend = !!useAwaited(() => signedIn && api.exchangeCanReturn(), [api, signedIn]).value

  // Without a house this settles on false and the server is not asked. It stays undefined while
  // waiting, and until it is true the whole draft is shown.
  const { value: notesOnly, problem: notAsked } = useAwaited(() => !!handoff.house && api.houseTakesOnlyNotes(), [api])

  // For display and for `isEmpty`. Signing uses `draft`, so nothing is lost from the review by
  // what is hidden here.
  const going = notesOnly ? onlyNotes(draft) : draft
  const { edits, notPlaceable, pages, renamed, structure } = going
  // A letter alone is enough to send, but one of blanks is not. Since this counts `going`, three
  // changed passages without a remark count as zero edits for a house that takes only Notes.
  const isEmpty = !rearranges(going) && edits.length === 0 && notPlaceable.length === 0 && !letter.trim()

  // Run afresh for each attempt, so it takes the name, letter and profile as they are when the
  // button is pressed. The name is remembered before anything goes out, so it survives a failed
  // return.
  async function signedReview(): Promise<Review> {
    const { profile, saveProfile } = root()
    const editor = name.trim()
    rememberEditorName(editor, email)
    // Fills in an empty profile and leaves an existing name alone. A failure here is swallowed on
    // purpose: the name is already in the review, and a profile that cannot be saved must not hold
    // the review back.
    if (!profile.name && isOwnName(editor, email)) await saveProfile({ ...profile, name: editor }).catch(() => {})
    return reviewOfDraft(draft, {
      handoffId: handoff.id,
      bookVersion: handoff.version,
      title: handoff.title,
      editor,
      editorColor: editColorOf(profile),
      letter: letter.trim(),
    })
  }

  // The clearing hangs on the request itself, so a rejected return leaves the letter stored for
  // the next attempt. The answer is passed through because the closing message needs it.
  async function send(): Promise<void> {
    // Not after `finish`, which also ends quietly when a change of account has stopped the return.
    const returned = api.exchangeReturn(await signedReview()).then((toHouse) => {
      writeLocal(key, '')
      return toHouse
    })
    await finish(returned, (toHouse) => returnedSays(handoff, toHouse))
  }

  async function save(): Promise<void> {
    const path = await api.saveReview(await signedReview())
    // No path means no file was written, so the dialog stays open with its letter still stored.
    if (!path) return
    writeLocal(key, '')
    close()
    root().showGoodNews(
      `Saved “${baseName(path)}”. Send that file back to the author; they open it with Editing > Open an Editor’s Review.`,
    )
  }

  const label = returnLabel(handoff)
  const they = senderSaid(handoff)
  const theirs = `${they}’s`
  // When the server cannot take the return, the main button saves a file, for a house as well. The
  // second, file button is offered just for authors and just beside a working return, so there are
  // never two buttons that save.
  const footer = (
    <>
      <Button onClick={close}>Cancel</Button>
      {canSend && !handoff.house && (
        <Button disabled={busy || isEmpty} onClick={() => run('save', save)}>
          Save as a File Instead…
        </Button>
      )}
      <Button look="primary" disabled={busy || isEmpty} onClick={() => run('return', canSend ? send : save)}>
        {canSend ? (busy ? 'Sending…' : label) : busy ? 'Saving…' : 'Save Review…'}
      </Button>
    </>
  )
  // One of the two fields asks for the cursor on opening: the name while it is empty, otherwise
  // the letter. The lists draw nothing when they have no lines, so none needs a condition here.
  return (
    <ModalDialog title={label} width={540} tall footer={footer} onClose={close}>
      <Summary handoff={handoff} edits={edits} notesOnly={notesOnly} />
      {notAsked && (
        <p className="note">{returnsToWhom(handoff)} could not be asked whether it takes changes or only Notes.</p>
      )}
      {canSend && !handoff.house && <Addressee />}
      <Listed
        title={`${countText(pages.length, 'new page')} for ${theirs} book`}
        says={`A page you made goes whole, and is in ${theirs} book as your review opens, where you had it:`}
        lines={firstLines(
          pages.map(({ name, section }) => (section === 'notes' ? `${name} (a production note)` : nameOf({ name }))),
        )}
      />
      <Listed
        title={`${countText(renamed.length, 'page')} renamed`}
        says={`${capitalized(theirs)} pages are renamed the same way as the review opens; a changed heading goes as a tracked change:`}
        lines={firstLines(renamed.map(({ from, to }) => `${from} → ${to}`))}
      />
      <Listed
        title="The chapters, as you arranged them"
        says={`${capitalized(they)} is told as your review opens, and the same is done in their book when they say so:`}
        lines={arrangementLines(structure)}
      />
      <Listed
        title={`${countText(notPlaceable.length, 'thing')} ${they} will do by hand`}
        says={`New paragraphs, pages removed or renamed, and formatting cannot be shown as tracked changes. They go to ${they} in words:`}
        lines={firstLines(notPlaceable.map((line) => clipText(line, MOST_CHARACTERS)))}
      />
      <Field
        label="Your name"
        note={
          signedIn &&
          `Signed in as ${email}. ${capitalized(they)} sees this name on the review; set it once under Your Profile (click your name at the top of the sidebar) and it is here every time.`
        }
      >
        <Input autoFocus={!name} placeholder={`as ${they} knows you`} value={name} onChange={setName} />
      </Field>
      <Field
        label={`A letter to ${they}`}
        hint="(optional)"
        note="To remark on a passage without changing it, add a Note after it (the note button in the toolbar) before you return the book."
      >
        <TextArea
          rows={7}
          autoFocus={!!name}
          placeholder="What is working, what you changed and why, what to look at next…"
          value={letter}
          onChange={(text) => {
            // Written on every keystroke, so Cancel has no unsaved text to lose.
            writeLocal(key, text)
            setLetter(text)
          }}
        />
      </Field>
      <Problem says={problem} ref={bringIntoView} />
    </ModalDialog>
  )
}

interface SummaryProps {
  handoff: Handoff
  edits: ReviewDraft['edits']
  /** Undefined until the house has answered. */
  notesOnly: boolean | undefined
}

function Summary({ handoff, edits, notesOnly }: SummaryProps) {
  // An edit with a comment is a remark, the others are changes. Five edits, two of them with
  // comments, give three changes and two remarks. With `notesOnly` the list was filtered before it
  // came here, so every edit is a remark.
  const remarks = edits.filter(({ comment }) => comment).length
  const changes = countText(edits.length - remarks, 'change')
  const what = notesOnly
    ? countText(remarks, 'remark')
    : changes + (remarks > 0 ? ` and ${countText(remarks, 'remark')}` : '')
  // Counts different pages: three edits on one page count as one.
  const pages = new Set(edits.map(({ page }) => page)).size
  const counts = `${what} on ${countText(pages, 'page')}`
  // The sentence about suggestions waits for a plain false. While the house has not answered,
  // `notesOnly` is undefined and neither house sentence is shown, so nothing is promised that the
  // answer could contradict.
  return (
    <p>
      For <b>{returnsToWhom(handoff)}</b>, on “{handoff.title}”, <b>version {handoff.version}</b>: <b>{counts}</b>.{' '}
      {!handoff.house &&
        'The author sees each one on their own page and accepts or rejects it; nothing in their book changes until they do.'}
      {notesOnly && 'On this book your Notes go to the house; changes to the words stay on your computer.'}
      {handoff.house &&
        notesOnly === false &&
        'They go to the house as suggestions: the project manager accepts or rejects each one, and nothing in the house’s book changes until then.'}
    </p>
  )
}

/**
 * Shows who will receive the review before it is sent. Nothing is drawn while waiting, so the
 * warning about an unknown account does not flash up first. A name that merely repeats the address
 * is left out.
 */
function Addressee() {
  const api = useRoot((root) => root.api)
  const { value: person, waiting } = useAwaited(() => api.exchangeReturnTo(), [api])
  if (waiting) return null
  if (!person)
    return (
      <p>
        The server did not say which account this goes to. It goes to the account the book was sent from; if you are
        unsure, save it as a file and send that yourself.
      </p>
    )
  return (
    <p>
      Return to Author sends it to{' '}
      <b>{isOwnName(person.name, person.email) ? `${person.name}, ${person.email}` : person.email}</b>, the account this
      book was sent from.
    </p>
  )
}

/**
 * Eight lines become the first six and “…and 2 more”. Exactly six leave a rest of zero and are
 * returned as they are.
 */
function firstLines(lines: string[], more = 'more'): string[] {
  const rest = lines.length - MOST_LISTED
  return rest > 0 ? [...lines.slice(0, MOST_LISTED), `…and ${rest} ${more}`] : lines
}

/**
 * Moves and numbers are cut separately, so a long run of moves cannot push the numbers out: at
 * most seven lines of each, then one for the numbering. A draft without a structure gives no
 * lines, and its section disappears.
 */
function arrangementLines({ moved = [], numbered = [], numbering }: ReviewStructure = {}): string[] {
  const moves = moved.map((sentence) => `Moved: ${sentence}`)
  const numbers = numbered.map((page) => `“${page.name}” ${page.numbered ? 'takes a number' : 'takes no number'}`)
  return [...firstLines(moves, 'more moved'), ...firstLines(numbers), ...(numbering ? [numberingSaid(numbering)] : [])]
}

/**
 * Returning null for no lines also keeps headings that count zero things off the screen. The index
 * serves as key because two lines may read the same.
 */
function Listed({ title, says, lines }: { title: string; says: string; lines: string[] }) {
  if (lines.length === 0) return null
  return (
    <div>
      <p>
        <b>{title}</b>
      </p>
      <p className="note">{says}</p>
      <ul className="returned-list">
        {lines.map((line, index) => (
          <li key={index}>{line}</li>
        ))}
      </ul>
    </div>
  )
}
