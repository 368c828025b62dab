// Who is on a house's team, and which of them work on a book.

import { refuse } from '../../../shared/errors'
import type { BookPerson } from '../../../shared/house/records'
import { HOUSE_PARTS, partsCovered, ROLE_PARTS, type StaffRole } from '../../../shared/house/vocabulary'
import {
  type Assignment,
  assertOpen,
  type Book,
  type Call,
  covers,
  endCheckout,
  findBook,
  findHouse,
  holdsRole,
  isOn,
  isStaffOn,
  log,
  managedBook,
  manages,
  mayEditPart,
  openCheckout,
  type Rules,
  rolesIn,
} from './state'

const ONLY_MANAGER_ASSIGNS = 'Only a project manager can choose who works on a house book.'

/**
 * Asked only when someone is put on a book. `unassign` and `unassignPart` do without it, so a
 * person can still be taken off after losing the role or after the book was closed.
 */
function assertAssignable(call: Call, book: Book, person: string, role: StaffRole): void {
  if (!holdsRole(call, book, person, role)) refuse('They are not on the team as that.')
  assertOpen(book)
}

/**
 * Returns the stored object itself, not a copy: `reassign` removes it by identity.
 */
function assignmentOf({ state }: Call, book: Book, person: string, role: StaffRole): Assignment | undefined {
  return state.assignments.find((a) => a.book === book.id && a.user === person && a.role === role)
}

/** Replaces a person's assignment in a role, or removes it, and takes back what they may then no longer edit. */
function reassign(call: Call, book: Book, user: string, role: StaffRole, to?: Pick<Assignment, 'direct' | 'parts'>) {
  // Without an old assignment this is undefined, and the filter below keeps the whole list.
  const old = assignmentOf(call, book, user, role)
  call.state.assignments = call.state.assignments.filter((assignment) => assignment !== old)
  if (to) call.state.assignments.push({ book: book.id, user, role, ...to })
  // This has to follow the change of the list, since `mayEditPart` reads the new assignments. A
  // checkout survives when the person may still edit the part through another role or as a
  // manager. It is ended without a `by`, which marks it as ended by a change of assignment.
  for (const part of HOUSE_PARTS) {
    const checkout = openCheckout(call, book.id, part)
    if (checkout?.user === user && !mayEditPart(call, book, part, user)) endCheckout(call, checkout, 'taken_back')
  }
}

export const teamRules = {
  me: ({ me }) => ({ id: me, email: me }),
  myRoles: (call) => rolesIn(findHouse(call)?.team, call.me),

  myHouses: ({ state, me }) =>
    state.houses.flatMap(({ id, name, team }) => {
      // Someone who has only the support role in a house does not get that house in the list.
      const roles = rolesIn(team, me).filter((role) => role !== 'support')
      return roles.length > 0 ? { id, name, roles, owner: id === '' } : []
    }),

  invitations: ({ state, me }) =>
    state.houses
      .filter(({ invited }) => invited[me])
      .map(({ id, name, invited }) => ({ house: id, name, roles: rolesIn(invited, me) })),

  answerInvitation(call, id, yes) {
    const { me } = call
    const house = findHouse(call, id)
    if (!house?.invited[me]) refuse('There is no invitation to answer.')
    // Read before the invitation is deleted, or there would be nothing left to take over. A
    // refusal by the invited person also deletes the invitation, and returns an empty list.
    const taken = yes ? rolesIn(house.invited, me) : []
    delete house.invited[me]
    // The new roles join those already held, each once: a proofreader invited as proofreader and
    // graphic designer ends up with just these two.
    if (yes) house.team[me] = [...new Set([...rolesIn(house.team, me), ...taken])]
    return taken
  },

  team(call, id) {
    const team = findHouse(call, id)?.team ?? {}
    return Object.keys(team).map((email) => ({
      userId: email,
      name: call.nameOf(email),
      email,
      roles: rolesIn(team, email),
      waiting: false,
    }))
  },

  people(call, id) {
    const book = findBook(call, id)
    // Someone who is not on the book, or asks for an unknown one, gets an empty list instead of a
    // refusal.
    if (!isOn(call, book)) return []
    const { author, authorEmail } = book
    const authors: BookPerson[] = authorEmail
      ? [{ userId: authorEmail, name: author, email: authorEmail, role: 'author', proofDirect: false }]
      : []
    // The author learns of no one on the staff, and sees only their own entry.
    if (!isStaffOn(call, book)) return authors
    const staff = call.state.assignments
      .filter((assignment) => assignment.book === id)
      .map(({ user, role, direct }) => {
        const email = user === call.me || manages(call, book) ? user : ''
        return { userId: user, name: call.nameOf(user), email, role, proofDirect: direct }
      })
    return [...authors, ...staff]
  },

  assign(call, id, person, role, wantsDirect) {
    const book = managedBook(call, id, ONLY_MANAGER_ASSIGNS)
    assertAssignable(call, book, person, role)
    // Direct editing is kept for proofreaders only; for another role the wish is dropped without a
    // refusal.
    const direct = wantsDirect && role === 'proofreader'
    // Leaving out `parts` gives the whole role, so this widens an earlier assignment to single
    // parts.
    reassign(call, book, person, role, { direct })
    log(call, id, null, 'assign_part', { person, now: { role, direct } })
  },

  unassign(call, id, person, role) {
    const book = managedBook(call, id, ONLY_MANAGER_ASSIGNS)
    // Asked before the removal, which would leave nothing to find. Taking off someone who was not
    // on the book passes quietly and is not logged.
    if (assignmentOf(call, book, person, role)) log(call, id, null, 'unassign_part', { person, was: { role } })
    reassign(call, book, person, role)
  },

  assignPart(call, id, person, role, part, wantsDirect) {
    const book = managedBook(call, id, ONLY_MANAGER_ASSIGNS)
    if (!ROLE_PARTS[role].includes(part)) refuse('That role does not work on that part.')
    assertAssignable(call, book, person, role)
    const direct = wantsDirect && role === 'proofreader'
    const old = assignmentOf(call, book, person, role)
    // No parts, or an empty list, means the whole role. Such an assignment stays whole: adding a
    // part to it must not narrow it to that one part.
    const isWhole = old && !old.parts?.length
    // Adding the cover to an assignment of the text gives cover and text; adding the text again
    // changes nothing. The spread makes a new array, so sorting does not touch the stored one.
    const parts = [...new Set([...(old?.parts ?? []), part])].sort()
    reassign(call, book, person, role, isWhole ? { direct } : { direct, parts })
    log(call, id, part, 'assign_part', { person, now: { role, direct } })
  },

  unassignPart(call, id, person, role, part) {
    const book = managedBook(call, id, ONLY_MANAGER_ASSIGNS)
    const old = assignmentOf(call, book, person, role)
    if (!old || !covers(old, part)) refuse('They are not on that part.')
    // `partsCovered` spells out the parts of a whole-role assignment, so that one can be dropped
    // from it: a role of three parts becomes a list of two. When none is left, the assignment is
    // removed, because an empty list would mean the whole role again.
    const parts = partsCovered(role, old.parts).filter((other) => other !== part)
    reassign(call, book, person, role, parts.length > 0 ? { direct: old.direct, parts: parts.sort() } : undefined)
    log(call, id, part, 'unassign_part', { person, was: { role } })
  },
} satisfies Partial<Rules>
