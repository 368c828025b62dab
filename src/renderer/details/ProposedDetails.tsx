// What the author's AI app proposes, beside what the book has now.
import { useEffect } from 'react'
import { shownValue } from '../../shared/ai/detailsPrompt'
import { coverKey, DETAILS_FIELDS, type DetailsSuggestion, withoutProposals } from '../../shared/ai/detailsSuggestion'
import { MAX_LENGTHS } from '../../shared/book/details/cleanMeta'
import type { BookMeta } from '../../shared/book/details/details'
import type { Api } from '../../shared/channels/mainWindow'
import { coverWords } from '../../shared/cover/words'
import { errorText, refuse } from '../../shared/errors'
import { Button } from '../design/Button'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import type { Root } from '../root/store'
import { useGetRoot } from '../root/useRoot'
import { detailsOf, useDetails } from './state'

/**
 * Reads the saved design, swaps the text of the matching layers and saves the whole design back.
 * Without a design it refuses before anything is written, and takeProposed turns that into one of
 * its problems.
 */
async function putProposedCoverWords(api: Api, folder: string, proposed: Map<string, string>): Promise<void> {
  const { design } = await api.coverLoad()
  if (!design) refuse('This book has no cover design to put the words on.')
  const present = coverWords(design).map(({ id }) => id)
  const layers = design.layers.map((layer) => {
    // A layer changes only if coverWords lists it and its proposed text is not empty; otherwise
    // `text` is falsy and the same layer goes back. With a proposal for t1 alone, t2 keeps its
    // words.
    const text = present.includes(layer.id) && proposed.get(layer.id)
    return text ? { ...layer, text } : layer
  })
  await api.forBook(folder).coverSave({ ...design, layers })
}

/** Dismisses only what is saved. Rejects with what could not be used, after using the rest. */
async function takeProposed(root: Root, folder: string, { fields, cover = {} }: DetailsSuggestion): Promise<void> {
  const { updateDetails, flush } = detailsOf(root)
  const dismiss = root.api.forBook(folder).dismissDetailsSuggested
  // Collected instead of thrown at once, so that a biography that is too long does not hold up the
  // other fields or the cover.
  const problems: string[] = []

  // The one field that may be proposed longer than it is stored.
  const { authorBio = '', ...others } = fields
  // A biography of exactly the limit still fits: with a limit of 1,200, one of 1,201 is the first
  // to be turned down.
  const tooLong = authorBio.length > MAX_LENGTHS.authorBio
  if (tooLong)
    problems.push(
      `About the author holds ${MAX_LENGTHS.authorBio.toLocaleString('en-US')} characters and this proposal has ${authorBio.length.toLocaleString('en-US')}, so it was not used. It stays here: copy what you want of it into the box below.`,
    )
  // The dismissal below takes its keys from this patch, so a biography left out here also stays
  // among the proposals.
  const patch = tooLong ? others : fields
  if (Object.keys(patch).length > 0) {
    updateDetails(patch as Partial<BookMeta>)
    // The save must be through before the dismissal: if flush rejects, the function ends here, the
    // proposal is kept and the cover is not touched.
    await flush()
    await dismiss(Object.keys(patch))
  }

  // The failure handler is the second argument of `then`, so it hears of a failed cover save but
  // not of a failed dismissal, which rejects takeProposed itself.
  if (Object.keys(cover).length > 0)
    await putProposedCoverWords(root.api, folder, new Map(Object.entries(cover))).then(
      () => dismiss(Object.keys(cover).map(coverKey)),
      (failure) => problems.push(`The cover’s words were not changed: ${errorText(failure)}`),
    )
  if (problems.length > 0) refuse(problems.join(' '))
}

export function ProposedDetails({ folder }: { folder: string }) {
  const root = useGetRoot()
  const { api } = root()
  const [meta] = useDetails()
  const { busy, problem, attempt } = useAttempt()
  const { value: proposal, reload } = useAwaited(() => api.detailsSuggested(), [folder])
  const cover = Object.entries(proposal?.cover ?? {})
  // The design is needed for the “Now” texts alone, so it is not loaded when no cover words are
  // proposed. The ids are joined into one string, such as “t1,t2”, because a fresh array would
  // count as a change at each render.
  const { value: design } = useAwaited(
    async () => (cover.length > 0 ? (await api.coverLoad()).design : null),
    [cover.map(([id]) => id).join()],
  )
  // What onDetailsArrived returns goes back to React as the effect’s cleanup.
  useEffect(() => api.onDetailsArrived(reload), [api, reload])
  // Stands below the hooks, which React needs called in the same order at each render.
  if (!proposal) return null

  const onCover = design ? coverWords(design) : []
  // The fields come in the order of DETAILS_FIELDS, whatever order the proposal has, and the
  // cover’s words after them. Cover keys go through coverKey, the form in which dismissals name
  // them too. Where no box has the id, `now` is undefined and the row leaves it out.
  const rows = [
    ...DETAILS_FIELDS.filter(({ key }) => key in proposal.fields).map(({ key, label }) => ({
      key,
      label,
      value: shownValue(proposal.fields[key], ' · '),
      now: shownValue(meta[key], ' · '),
    })),
    ...cover.map(([id, value]) => ({
      key: coverKey(id),
      label: 'On the cover',
      value,
      now: onCover.find((box) => box.id === id)?.text,
    })),
  ]
  // Reloads after a failure as well, since takeProposed may have used and dismissed a part before
  // it rejected.
  const take = (part: DetailsSuggestion | null) =>
    attempt(async () => part && takeProposed(root(), folder, part).finally(reload))
  // withoutProposals takes the keys to leave out, so using one row means naming the others: with
  // rows keywords and tagline, allBut('keywords') gives ['tagline'].
  const allBut = (wanted: string) => rows.map(({ key }) => key).filter((key) => key !== wanted)
  const dismiss = (keys: string[] | 'all') =>
    attempt(() => api.forBook(folder).dismissDetailsSuggested(keys).then(reload))

  return (
    <section className="card stack proposals" aria-label="Proposed details">
      <div className="inline">
        <h2 className="heading">Proposed by {proposal.from}</h2>
        <span className="spacer" />
        <Button disabled={busy} onClick={() => dismiss('all')}>
          Dismiss All
        </Button>
        <Button look="primary" disabled={busy} onClick={() => take(proposal)}>
          Use All
        </Button>
      </div>
      {proposal.note && <p className="note">{proposal.note}</p>}
      <Problem says={problem} />
      <ul className="entries">
        {rows.map(({ key, label, value, now }) => (
          <li key={key} aria-label={label}>
            <span className="strong">{label}</span>
            <p className="say" dir="auto">
              {value}
              {now && <span className="note">Now: {now}</span>}
            </p>
            <Button disabled={busy} onClick={() => take(withoutProposals(proposal, allBut(key)))}>
              Use
            </Button>
            <Button look="quiet" disabled={busy} onClick={() => dismiss([key])}>
              Dismiss
            </Button>
          </li>
        ))}
      </ul>
    </section>
  )
}
