// The maker's editing services, and an author's requests for them: the records, their cleaners and the estimate.
import { daysBetween, isDay } from '../days'
import { refuse } from '../errors'
import { cleanUuid } from '../ids'
import {
  asDateText,
  asList,
  asRecord,
  asText,
  cleanLine,
  cleanText,
  isNumber,
  isRecord,
  isWhole,
  oneOf,
  uniqueBy,
} from '../values'
import { compareVersions, VERSION } from '../versions'

export const WANTS_MAX = 4000
export const WANTS_TOO_LONG = 'Keep it under 4,000 characters.'
/**
 * A larger count is lowered to this, not refused.
 */
const MAX_WORDS = 5_000_000
/**
 * An amount above this counts as unreadable and is not lowered to the limit.
 */
const QUOTE_MAX_CENTS = 2_500_000
const QUOTE_SCOPE_MAX = 2000
const QUOTE_TERMS_MAX = 20_000
/**
 * From 2 to 41 characters, beginning with a lower-case letter. Rows from the server and the
 * author's choice are held to the same pattern.
 */
const SERVICE_ID = /^[a-z][a-z0-9_]{1,40}$/
/** The server also lists services that are paid at once. This application has no screen for them. */
const APP_KINDS = ['request']

export const OPEN_EDITING_STATUSES = [
  'new',
  'answered',
  'contract_sent',
  'quoted',
  'accepted',
  'deposit_paid',
  'balance_due',
  'paid',
  'with_editor',
] as const
/**
 * A status that is not listed here makes `requestOf` drop the whole request, so a new one must be
 * added before its requests can appear.
 */
const REQUEST_STATUSES = [...OPEN_EDITING_STATUSES, 'returned', 'closed', 'withdrawn'] as const
export type EditingStatus = (typeof REQUEST_STATUSES)[number]

const DUE_PARTS = ['deposit', 'balance', 'full'] as const
export type DuePart = (typeof DUE_PARTS)[number]

export interface EditingService {
  id: string
  kind: 'pay' | 'request'
  name: string
  description: string
  priceText: string
  turnaround: string
  returns: string
  /**
   * Null sets no limit: the service is offered whatever the application's version.
   */
  minAppVersion: string | null
  /**
   * May be a fraction of a cent, such as 2.4. Null means that no estimate can be given, while 0
   * still leads to one.
   */
  ratePerWordCents: number | null
  minimumCents: number | null
}

export interface EditingQuote {
  cents: number
  depositCents: number
  scope: string
  terms: string
  /** Sent back with the acceptance, so the server can refuse a quote that changed after the author read it. */
  version: number
  quotedAt: string
  acceptedAt: string | null
}

export interface EditingRequest {
  id: string
  serviceName: string
  /**
   * Empty when the row names no valid book; the request is kept all the same.
   */
  bookId: string
  title: string
  words: number
  wants: string
  deadline: string | null
  status: EditingStatus
  createdAt: string
  estimateCents: number | null
  seenAt: string | null
  quote: EditingQuote | null
  paidCents: number
  /** What can be paid now. */
  due: { part: DuePart; cents: number } | null
}

/** All that leaves the computer with a request. */
export interface EditingRequestAsk {
  serviceId: string
  bookId: string
  title: string
  author: string
  words: number
  wants: string
  deadline: string | null
}

/** Whether editing can be requested for the open book, and if not, `why`. */
export interface ReviewBookState {
  ok: boolean
  why: string
  title: string
  words: number
  email: string
}

/**
 * Drops the fraction and lifts negatives to 0, so 12.9 gives 12, and -3 or a text gives 0.
 */
const wholePart = (value: unknown) => (isNumber(value) ? Math.max(0, Math.trunc(value)) : 0)
/**
 * Null, not 0, for what is out of range, so that each caller decides what a missing amount means.
 */
const centsIn = (value: unknown) => (isWhole(value, 0, QUOTE_MAX_CENTS) ? value : null)

/**
 * Gives a list of one service or none, so that `flatMap` drops unusable rows. A bad id, kind or
 * name loses the row; a bad rate or minimum only becomes null.
 */
function serviceOf(row: Record<string, unknown>): EditingService[] {
  const id = asText(row.id)
  const kind = oneOf(['pay', 'request'] as const, row.kind)
  const name = cleanLine(row.name, 80)
  if (!SERVICE_ID.test(id) || !kind || !name) return []
  const rate = row.rate_per_word_cents
  return [
    {
      id,
      kind,
      name,
      description: cleanText(row.description, 1000),
      priceText: cleanLine(row.price_text, 200),
      turnaround: cleanLine(row.turnaround, 200),
      returns: cleanLine(row.returns, 300),
      minAppVersion: VERSION.exec(asText(row.min_app_version))?.[0] ?? null,
      ratePerWordCents: isNumber(rate) && rate >= 0 && rate <= 1000 ? rate : null,
      minimumCents: isWhole(row.minimum_cents, 0, 10_000_000) ? row.minimum_cents : null,
    },
  ]
}

export function cleanServices(rows: unknown): EditingService[] {
  // Cleaned before duplicates are removed, so an unusable row cannot displace a good one with the
  // same id. Of the good ones, the first stays.
  return uniqueBy(asList(rows).slice(0, 100).map(asRecord).flatMap(serviceOf), ({ id }) => id)
}

export function servicesForApp(services: EditingService[], appVersion: string): EditingService[] {
  // Versions that cannot be compared count as too new, through the 1, and hide the service. A
  // service without a minimum skips the comparison.
  return services.filter(
    ({ kind, minAppVersion }) =>
      APP_KINDS.includes(kind) && (!minAppVersion || (compareVersions(minAppVersion, appVersion) ?? 1) <= 0),
  )
}

function quoteOf(row: Record<string, unknown>): EditingQuote | null {
  // Unreadable amounts become 0 here. A missing price therefore fails the check below, while a
  // missing deposit means that none is asked for.
  const cents = centsIn(row.quote_cents) ?? 0
  const depositCents = centsIn(row.deposit_cents) ?? 0
  const quotedAt = asDateText(row.quoted_at)
  // At least a dollar must be left for the last payment.
  if (cents - depositCents < 100 || !isWhole(row.quote_version, 1) || !quotedAt) return null
  return {
    cents,
    depositCents,
    scope: cleanText(row.quote_scope, QUOTE_SCOPE_MAX),
    terms: cleanText(row.quote_terms, QUOTE_TERMS_MAX),
    version: row.quote_version,
    quotedAt,
    acceptedAt: asDateText(row.accepted_at),
  }
}

/**
 * Only the id, status and creation date are essential. A faulty quote, payment or deadline is
 * blanked on its own, and the request still shows.
 */
function requestOf(row: Record<string, unknown>): EditingRequest[] {
  const id = cleanUuid(row.id)
  const status = oneOf(REQUEST_STATUSES, row.status)
  const createdAt = asDateText(row.created_at)
  if (!id || !status || !createdAt) return []
  const part = oneOf(DUE_PARTS, row.due_part)
  // Zero passes `centsIn` but is falsy below, so `due` is set only with a known part and an amount
  // above 0.
  const cents = centsIn(row.due_cents)
  return [
    {
      id,
      serviceName: cleanLine(row.service_name, 80),
      bookId: cleanUuid(row.book_id) ?? '',
      title: cleanLine(row.title, 300),
      words: wholePart(row.words),
      wants: cleanText(row.wants, WANTS_MAX),
      deadline: isDay(row.deadline) ? row.deadline : null,
      status,
      createdAt,
      estimateCents: isWhole(row.estimate_cents, 0) ? row.estimate_cents : null,
      seenAt: asDateText(row.seen_at),
      quote: quoteOf(row),
      paidCents: centsIn(row.paid_cents) ?? 0,
      due: part && cents ? { part, cents } : null,
    },
  ]
}

export function cleanRequests(rows: unknown): EditingRequest[] {
  return asList(rows).slice(0, 200).map(asRecord).flatMap(requestOf)
}

/** The rate is made a whole number first: 41,250 × 2.4 in floating point is not 99,000. */
export function estimateCents(service: Pick<EditingService, 'ratePerWordCents' | 'minimumCents'>, words: number) {
  // Only a missing rate gives no estimate. A rate of 0 goes on and yields the minimum.
  if (service.ratePerWordCents === null) return null
  // In ten-thousandths of a cent: 2.4 becomes 24,000.
  const rate = Math.round(service.ratePerWordCents * 10_000)
  // Adding 5000, half the divisor, before truncating rounds to the nearest cent. 41,250 words ×
  // 24,000 is 990,000,000; with 5000 added and divided by 10,000 it is 99,000.5, cut to 99,000.
  // The service's minimum then applies if it is higher.
  return Math.max(Math.trunc((wholePart(words) * rate + 5000) / 10_000), service.minimumCents ?? 0)
}

function cleanDeadline(deadline: unknown, today: string): string | null {
  // A deadline is optional, and an empty form field counts as none.
  if (deadline === undefined || deadline === null || deadline === '') return null
  if (!isDay(deadline)) refuse('The deadline is not a day.')
  // Counted from today, so a day that has passed is negative.
  const days = daysBetween(today, deadline)
  // Yesterday passes: the form may have stood open over midnight.
  if (days < -1) refuse('The deadline has passed.')
  // 3 × 366 is 1098 days, so a date exactly three years ahead fits whatever leap years lie
  // between.
  if (days > 3 * 366) refuse('The deadline is more than three years away.')
  return deadline
}

/**
 * Checks in a fixed order and stops at the first fault, since `refuse` throws. The author
 * therefore sees one sentence at a time, with the deadline judged last.
 */
export function cleanRequestAsk(ask: unknown, today: string): EditingRequestAsk {
  if (!isRecord(ask)) refuse('Nothing was asked for.')
  const serviceId = asText(ask.serviceId)
  if (!SERVICE_ID.test(serviceId)) refuse('Choose a service first.')
  const bookId = cleanUuid(ask.bookId) ?? refuse('Open the book first.')
  // One character more than allowed is kept, so that text which is too long can still be told
  // apart. Cut at 4000, it would pass the check below and be sent shortened without a word.
  const wants = cleanText(ask.wants, WANTS_MAX + 1)
  if (!wants) refuse('Say what you would like from the editor.')
  if (wants.length > WANTS_MAX) refuse(WANTS_TOO_LONG)
  return {
    serviceId,
    bookId,
    title: cleanLine(ask.title, 300),
    author: cleanLine(ask.author, 300),
    words: Math.min(wholePart(ask.words), MAX_WORDS),
    wants,
    deadline: cleanDeadline(ask.deadline, today),
  }
}
