// What comes in for a house book as suggestions, and what goes out to its author.

import { useState } from 'react'
import { localShortDate } from '../../shared/days'
import { refuse } from '../../shared/errors'
import type { BookPerson, HouseBook, HouseSend, HouseSuggestion } from '../../shared/house/records'
import { type Decision, SEND_HOW_LABELS, type SendHow } from '../../shared/house/vocabulary'
import { roleListText } from '../../shared/house/wording'
import { countText } from '../../shared/values'
import { Button } from '../design/Button'
import { Field, Input, optionsOf, Select } from '../design/fields'
import { loadIntake } from '../reviews/start'
import type { Root } from '../root/store'
import { Form, TableHead } from './parts'
import { type Run, useArea } from './useArea'

/**
 * One row per suggestion. While it has no decision it offers three actions; once it has one, the
 * row turns quiet and says which, and the buttons are gone.
 */
export function Suggestions({ suggestions, act }: { suggestions: HouseSuggestion[]; act: Run }) {
  function line({ id, fromName, fromRole, changes, remarks, sentAt, decision }: HouseSuggestion) {
    const day = localShortDate(sentAt)
    // Goes into the buttons' accessible names. Each open row has the same three captions, and a
    // screen reader could not tell them apart without sender and day.
    const it = `${fromName}’s suggestion of ${day}`
    // The key carries the suggestion's id, as in 'done-' or 'aside-' followed by it, so actions on
    // two rows do not share a key.
    const decide = (key: string, what: Decision) => act(`${key}-${id}`, ({ api }) => api.houseDecide(id, what))
    // The code for reviews is awaited on the click, before anything is opened. `openReview` is
    // given a function and not a result, so fetching the suggestion is started from there.
    const open = async (root: Root) => (await loadIntake()).openReview(root, () => root.api.houseOpenSuggestion(id))
    return (
      <tr key={id} className={decision ? 'quiet' : undefined}>
        <td>
          {fromName}, {roleListText([fromRole])}
        </td>
        <td>
          {countText(changes, 'change')}, {countText(remarks, 'Note')}
        </td>
        <td>{day}</td>
        <td className="end">
          {decision && (decision === 'worked_through' ? 'Worked through' : 'Set aside')}
          {!decision && (
            <>
              <Button
                aria-label={`Open ${it}`}
                title="Opens on your copy: press Start Editing on the Text first, to accept changes"
                onClick={() => act(`open-${id}`, open)}
              >
                Open
              </Button>
              <Button aria-label={`Mark ${it} worked through`} onClick={() => decide('done', 'worked_through')}>
                Worked Through
              </Button>
              <Button aria-label={`Set ${it} aside`} onClick={() => decide('aside', 'set_aside')}>
                Set Aside
              </Button>
            </>
          )}
        </td>
      </tr>
    )
  }

  return (
    <div>
      <h3 className="heading">Suggestions</h3>
      {suggestions.length === 0 ? (
        <p className="quiet">None yet.</p>
      ) : (
        <table className="table" aria-label="Suggestions">
          <TableHead columns={[['From'], ['Holds', 180], ['Sent', 120], ['Actions', 280]]} />
          <tbody>{suggestions.map(line)}</tbody>
        </table>
      )}
    </div>
  )
}

/**
 * Used for the list of past sends and for the good news, so both say it alike. The Record type
 * makes the compiler ask for a wording when a new way of sending is added.
 */
const HOW_SAID: Record<SendHow, string> = { suggestions: 'as suggestions', built_in: 'with the changes built in' }

/**
 * The comparison is imported when a send needs it, so a send with the changes built in does not
 * load it here. It gives null before the first send, and `refuse` then answers with a sentence
 * that names the other way.
 */
async function changesToSend({ api }: Root, bookId: string, houseName: string) {
  const { houseChangesAsReview } = await import('./changesAsReview')
  return (
    (await houseChangesAsReview(api, bookId, houseName)) ??
    refuse('There is no earlier version to compare with: send this one with the changes built in.')
  )
}

/**
 * `author` may be missing, and the confirmation then leaves the name and its comma out.
 */
interface SendProps {
  book: HouseBook
  author?: BookPerson
  sends: HouseSend[]
  act: Run
}

/**
 * Sending takes two steps: the first button opens a confirmation, and the form in there sends. The
 * first button is hidden meanwhile, but the choice of how to send stays usable, and the sentence
 * in the confirmation follows it.
 */
export function ToTheAuthor({ book: { id, title }, author, sends, act }: SendProps) {
  const { house } = useArea()
  // Starts with the way that is open from the beginning: suggestions need an earlier send to
  // compare with, so that option is disabled while `sends` is empty.
  const [how, setHow] = useState<SendHow>('built_in')
  const [confirming, setConfirming] = useState(false)
  const [note, setNote] = useState('')
  // Name and email joined by a comma. A missing one is filtered out first, so an author with just
  // an email gives no stray comma, and no author gives ''.
  const who = [author?.name, author?.email].filter(Boolean).join(', ')

  function send(): void {
    act('send', async (root) => {
      // Worked out before the send, because the comparison is with the last send and this one is
      // about to become that. A send with the changes built in passes null.
      const changes = how === 'suggestions' ? await changesToSend(root, id, house.name) : null
      await root.api.houseSend(id, how, changes, note.trim())
      // Reached once the server has accepted the send. After a failure the confirmation stays open
      // with the note still in it, ready for another try.
      setConfirming(false)
      setNote('')
      root.showGoodNews(`“${title}” went to its author ${HOW_SAID[how]}.`)
    })
  }

  return (
    <>
      <div>
        <h3 className="heading">To the author</h3>
        <ul>
          {sends.map(({ id, parts, sentAt, how, openedAt }) => (
            <li key={id}>
              Text version {parts.text}, sent {localShortDate(sentAt)} {HOW_SAID[how]}
              <span className="quiet"> · {openedAt ? `opened ${localShortDate(openedAt)}` : 'not opened yet'}</span>
            </li>
          ))}
        </ul>
      </div>
      <div className="fields-inline">
        <Field label="How to send it">
          <Select
            value={how}
            options={optionsOf(SEND_HOW_LABELS, ['built_in', 'suggestions']).map((option) => ({
              ...option,
              disabled: option.value === 'suggestions' && sends.length === 0,
            }))}
            onChange={setHow}
          />
        </Field>
        {!confirming && <Button onClick={() => setConfirming(true)}>Send to Author…</Button>}
      </div>
      {confirming && (
        <fieldset className="card stack" aria-label={`Send “${title}” to its author`}>
          <p>
            Send “{title}” to its author{who && ', '}
            <b>{who}</b>,{' '}
            {how === 'suggestions'
              ? 'as suggestions they accept or reject'
              : 'with the changes built in: their copy is replaced with this one'}
            ? It is not taken back once sent.
          </p>
          <Form className="inline" onSubmit={send}>
            <Input
              label={`A line for the author of “${title}”`}
              placeholder="A line for the author (optional)"
              maxLength={300}
              autoFocus
              value={note}
              onChange={setNote}
            />
            <Button type="submit" look="primary">
              Send Now
            </Button>
            <Button onClick={() => setConfirming(false)}>Cancel</Button>
          </Form>
        </fieldset>
      )}
    </>
  )
}
