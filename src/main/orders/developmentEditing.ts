// The editing services of a development account. The server's rules, on rows in memory.
import { randomUUID } from 'node:crypto'
import { DAY_MS } from '../../shared/days'
import { refuse } from '../../shared/errors'
import { cleanServices, estimateCents } from '../../shared/orders/editingRequests'
import { SUPPORT_EMAIL } from '../../shared/shell/site'
import { parseJson } from '../../shared/values'
import type { Environment } from '../environment'
import type { EditingBackend } from './editingBackend'

/**
 * Used when `MRVA_REVIEW_FAKE_SERVICES` holds no array. Rates and minimums are in cents and must
 * be kept in step with `price_text` by hand: 40_000 is the $400.
 */
const SERVICES = [
  {
    id: 'manuscript_critique',
    kind: 'request',
    name: 'Manuscript critique',
    description: 'An editor reads the whole book and tells you what works, what does not, and where to begin.',
    price_text: '2¢ a word, at least $400',
    returns: 'An editorial letter',
    turnaround: 'About four weeks',
    rate_per_word_cents: 2,
    minimum_cents: 40_000,
  },
  {
    id: 'proofread',
    kind: 'request',
    name: 'Proofread',
    description: 'The last reading before print: spelling, grammar, punctuation and consistency.',
    price_text: '2.4¢ a word, at least $275',
    returns: 'Tracked changes on your pages',
    turnaround: 'About three weeks',
    rate_per_word_cents: 2.4,
    minimum_cents: 27_500,
  },
  { id: 'ai_review', kind: 'pay', name: 'AI review' },
  { id: 'future_edit', kind: 'request', name: 'Future edit', min_app_version: '99.0.0' },
]

/**
 * Names the columns that the code below reads or changes. The index signature lets the others,
 * such as `words` or `quoted_at`, be stored as they come.
 */
interface Row {
  id: string
  service_id: string
  book_id: string
  status: string
  created_at: string
  paid_cents: number
  quote_cents?: number
  deposit_cents?: number
  quote_version?: number
  due_part?: string
  due_cents?: number
  [column: string]: unknown
}

/**
 * These times all have the same ISO form in UTC, so comparing them as text compares them in time.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString()

/**
 * The figures fit the proofreading service above: 41,250 words at 2.4 cents make the estimate of
 * 99,000. The quote is a separate, lower figure.
 */
function quotedRow(): Row {
  return {
    id: randomUUID(),
    service_id: 'proofread',
    service_name: 'Proofread',
    book_id: randomUUID(),
    title: 'The Salt Orchard',
    words: 41_250,
    wants: 'A last careful reading before it goes to print.',
    status: 'quoted',
    created_at: daysAgo(3),
    seen_at: daysAgo(2),
    quoted_at: daysAgo(1),
    estimate_cents: 99_000,
    paid_cents: 0,
    quote_cents: 50_000,
    deposit_cents: 20_000,
    quote_version: 1,
    quote_scope: 'One proofread of the whole manuscript.\nIt comes back as tracked changes within three weeks.',
    quote_terms:
      '1. The deposit is due before the work starts.\n2. The balance is due when the work is done.\n3. The book and every right in it stay yours.',
  }
}

/** "21 Dec 2026 19:16" */
const utcMinute = (time: string) => new Date(time).toUTCString().slice(5, 22)

/**
 * The rows live as long as the returned object and are changed in place, so a later `requests`
 * shows what `send`, `accept` and `pay` did. A quoted row must be accepted before anything is due
 * on it.
 */
export function developmentEditing({ switches }: Pick<Environment, 'switches'>): EditingBackend {
  const given = parseJson(switches.MRVA_REVIEW_FAKE_SERVICES ?? '')
  // An empty array counts as given, and leaves no service to ask for.
  const services = Array.isArray(given) ? given : SERVICES
  const rows = switches.MRVA_REVIEW_FAKE_QUOTED === '1' ? [quotedRow()] : []

  return {
    services: async () => services,
    requests: async () => rows,
    standing: async () => switches.MRVA_REVIEW_FAKE_STANDING,

    async send({ serviceId, bookId, ...ask }) {
      const service =
        cleanServices(services).find(({ id, kind }) => id === serviceId && kind === 'request') ??
        refuse('That service is not offered just now.')
      // New rows go in at the front, so this finds the latest request for the pair. One made 23
      // hours ago blocks another; one made 25 hours ago does not.
      const earlier = rows.find((row) => row.book_id === bookId && row.service_id === serviceId)
      if (earlier && earlier.created_at > daysAgo(1))
        refuse(
          `You asked for ${service.name} on this book already (${utcMinute(earlier.created_at)} UTC). Pellow Press has it and will reply by email; to add anything, write to ${SUPPORT_EMAIL}.`,
        )
      // Stands before the row is added, so that a refused request really leaves nothing behind.
      if (switches.MRVA_REVIEW_FAKE_FAIL === '1')
        refuse(
          `Your request could not be sent just now, so nothing was sent. Try again in a few minutes, or write to ${SUPPORT_EMAIL}.`,
        )
      const id = randomUUID()
      // `ask` is spread first, so the columns set here win over any of the same name.
      rows.unshift({
        ...ask,
        id,
        service_id: serviceId,
        service_name: service.name,
        book_id: bookId,
        status: 'new',
        created_at: daysAgo(0),
        estimate_cents: estimateCents(service, ask.words),
        paid_cents: 0,
      })
      return id
    },

    async accept(id, version) {
      // Once accepted, a row is no longer `quoted`, so accepting it twice is refused.
      const row =
        rows.find((row) => row.id === id && row.status === 'quoted') ??
        refuse('This request is not waiting for your approval.')
      // Tested before the row is touched: a refusal leaves the quote open for another try.
      if (row.quote_version !== version)
        refuse('Pellow Press has changed this quote since you read it. Read it again before you accept.')
      row.status = 'accepted'
      row.accepted_at = daysAgo(0)
      // A deposit that is absent or 0 makes the whole quote due. The sample row has one, so 20,000
      // of its 50,000 cents become due.
      row.due_part = row.deposit_cents ? 'deposit' : 'full'
      row.due_cents = row.deposit_cents || row.quote_cents
    },

    async pay(id) {
      const row = rows.find((row) => row.id === id)
      // Covers an unknown id, a quote not yet accepted and a sum already paid, since all three
      // leave `due_cents` without an amount.
      if (!row?.due_cents) refuse('Nothing is due on this request just now.')
      row.status = row.due_part === 'deposit' ? 'deposit_paid' : 'paid'
      row.paid_cents += row.due_cents
      // Cleared last, because the two lines above still read both. The sample row ends as
      // `deposit_paid` with 20,000 paid, and paying again is refused.
      row.due_part = row.due_cents = undefined
    },
  }
}
