// What the screens say of an editing request's state and price.
import {
  type DuePart,
  type EditingQuote,
  type EditingService,
  type EditingStatus,
  estimateCents,
} from '../../shared/orders/editingRequests'
import { formatDollars } from '../../shared/orders/money'
import type { StateLook } from './StateTag'

/**
 * A full `Record`, so a status added to `EditingStatus` does not compile until it has a label here
 * and a note below.
 */
export const EDITING_STATUS_LABELS: Record<EditingStatus, string> = {
  new: 'Received',
  answered: 'Answered',
  contract_sent: 'Contract sent',
  quoted: 'Pending approval',
  accepted: 'Pending payment',
  deposit_paid: 'Deposit paid',
  balance_due: 'Balance due',
  paid: 'Paid in full',
  with_editor: 'With the editor',
  returned: 'Returned',
  closed: 'Closed',
  withdrawn: 'Withdrawn',
}

export const EDITING_STATUS_NOTES: Record<EditingStatus, string> = {
  new: 'Pellow Press has your request and will reply by email with a quote.',
  answered: 'Pellow Press has replied: look in your email.',
  contract_sent: 'Your contract and payment plan are in your email.',
  quoted: 'Pellow Press has sent a quote. Read it below, and accept it to go ahead.',
  accepted: 'You accepted the quote. Pay below to start the work.',
  deposit_paid: 'Deposit received. Your editor starts soon; send the book when they ask.',
  balance_due: 'The work is done or nearly done: the balance is due. Pay below.',
  paid: 'Paid in full. Thank you.',
  with_editor: 'With your editor.',
  returned: 'Your review is back: Editing > Shared by Me.',
  closed: 'Closed.',
  withdrawn: 'Withdrawn.',
}

/** Tells whose move it is. */
export function editingStatusClass(status: EditingStatus): StateLook {
  if (['quoted', 'accepted', 'balance_due'].includes(status)) return 'waiting'
  if (['returned', 'closed', 'withdrawn'].includes(status)) return 'quiet'
  // Whatever neither list names, apart from `paid`, counts as moving. A new status would land here
  // without a type error.
  return status === 'paid' ? 'done' : 'moving'
}

export const DUE_PART_WORDS: Record<DuePart, string> = {
  deposit: 'the deposit',
  balance: 'the balance',
  full: 'the whole',
}

/**
 * The locale is fixed, so 41250 reads as 41,250 whatever the computer's own settings.
 */
export const usNumber = (count: number) => count.toLocaleString('en-US')

/** The estimate and how it comes about. Empty for a service without a rate. */
export function editingPriceText(
  service: Pick<EditingService, 'ratePerWordCents' | 'minimumCents'>,
  words: number,
): string {
  const cents = estimateCents(service, words)
  // Callers test the empty text to leave out the whole line.
  if (cents === null) return ''
  // Rounds to four decimals, and `Number` then drops the trailing zeros: 2 reads as 2, not 2.0000.
  const rate = `${Number(service.ratePerWordCents?.toFixed(4))}¢ a word`
  // The same sum without the minimum tells which of the two set the price. At 2¢ with a minimum of
  // 40,000 cents, 1,000 words make only 2,000, so the minimum is named; 20,000 words make 40,000
  // either way, so the words are.
  const byWords = cents === estimateCents({ ...service, minimumCents: null }, words)
  return `${formatDollars(cents)} (${byWords ? `${usNumber(words)} words × ${rate}` : `the minimum; ${usNumber(words)} words`})`
}

export function paymentPlanText({ cents, depositCents }: EditingQuote, paidCents: number): string {
  // A deposit that is missing or 0 means one payment.
  const plan = depositCents
    ? `${formatDollars(depositCents)} deposit first, then ${formatDollars(cents - depositCents)}`
    : 'one payment'
  if (!paidCents) return plan
  // The rest is named only while something is owed, so it cannot read as zero or less. With 33,000
  // of 99,000 cents paid, it is 66,000.
  return `${plan} · paid ${formatDollars(paidCents)}${paidCents < cents ? `, ${formatDollars(cents - paidCents)} to come` : ''}`
}
