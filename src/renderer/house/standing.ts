// Where the account stands with the open house copy: what the book's bar says and offers follows from this.

import type { SavedPart } from '../../shared/channels/house'
import { type HouseCopy, heldParts } from '../../shared/house/houseCopy'
import { type MyBookRecord, myDue, myRequestOpen, type PartAccess } from '../../shared/house/myWork'
import type { HouseAiPermission } from '../../shared/house/records'
import { PART_LABELS } from '../../shared/house/vocabulary'

export type Standing = ReturnType<typeof standingOf>

const partsOf = (entries: PartAccess[]) => entries.map(({ part }) => part)

export const namesSaid = (names: string[]) => [...new Set(names)].join(' and ')

export function versionsSaid(saved: SavedPart[]): string {
  return saved.map(({ part, version }) => `${PART_LABELS[part]} version ${version}`).join(', ')
}

/** What Request Access says and asks for, given the parts that others hold. */
export function accessRequestOf(heldByOthers: PartAccess[]) {
  const asked = heldByOthers.filter(myRequestOpen)
  const answered = asked.some(({ myRequest }) => myRequest?.answered)
  const pending = !answered && asked.length === heldByOthers.length
  return {
    names: namesSaid(heldByOthers.map(({ by }) => by || 'them')),
    parts: partsOf(heldByOthers),
    pending,
    label: answered ? 'Ask Again' : pending ? 'Asked' : 'Request Access',
  }
}

/**
 * Until the server's record has come, only the copy says what is held. `offBook` is for somebody who has no record of
 * this book, which a server that plans part by part gives everyone who works on it.
 */
export function standingOf(copy: HouseCopy, record: MyBookRecord | undefined, offBook: boolean) {
  const { access = [], parts: assigned = [], onlySuggests = false } = record?.mine ?? {}
  const named = heldParts(copy)
  const mine = access.filter(({ part, holder }) => holder === 'here' && named.includes(part))
  const holding = record || offBook ? partsOf(mine) : named
  const closed = !!(record?.archivedAt || record?.handedBackAt)
  const relevant = access.filter(({ part, holder }) =>
    assigned.length > 0 ? assigned.some((my) => my.part === part) : holder === 'other',
  )
  const heldBy = (who: PartAccess['holder']) => relevant.filter(({ holder }) => holder === who)
  const asking = mine.flatMap(({ requests }) => requests.filter(({ answered }) => !answered))
  return {
    offBook,
    holding,
    since: mine[0]?.since ?? null,
    isAssigned: assigned.length > 0,
    roles: [...new Set(assigned.flatMap(({ roles }) => roles))],
    due: record ? myDue(record, record.mine) : null,
    closed,
    onlySuggests,
    heldByOthers: heldBy('other'),
    heldElsewhere: partsOf(heldBy('elsewhere')),
    free: closed || onlySuggests ? [] : partsOf(heldBy('free')),
    locked: closed || onlySuggests ? [] : partsOf(heldBy('locked')),
    asking,
    askers: namesSaid(asking.map(({ byEmail, by }) => byEmail || by)),
    // A checkout that the server has ended still counts here: the copy may hold work that no version has.
    newer: named.length > 0 ? [] : (record?.parts ?? []).filter(({ part, version }) => version > copy.versions[part]),
  }
}

/** `action` is the label of the button that asks for the permission. */
export function houseAiLine(ai: HouseAiPermission | null, isHolding: boolean): { line?: string; action?: string } {
  if (!ai || ai.closed) return {}
  if (!ai.authorOk) return { line: 'AI: waits for the author’s OK (a project manager ticks it in Folvane Typhane).' }
  if (ai.allowed)
    return {
      line: isHolding
        ? 'AI: your AI app may work on this book. Its changes go straight into the parts you have checked out.'
        : 'AI: your AI app may read this book. Check out a part for it to change that part.',
    }
  if (ai.myRequest && !ai.myRequest.answer) return { line: 'AI: asked for. A project manager answers.' }
  if (ai.myRequest?.answer === 'declined')
    return { line: 'AI: a project manager declined AI help on this book.', action: 'Ask Again for AI Help' }
  return { line: 'AI: not allowed for you on this book yet.', action: 'Request AI Help' }
}
