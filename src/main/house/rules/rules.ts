// The server's rules, written once: the development server and the tests' stub of the hosted one both run on them.

import { SIGN_IN_FIRST } from '../../../shared/account/accountError'
import { refuse } from '../../../shared/errors'
import { aiRules } from './ai'
import { bookRules } from './books'
import { checkoutRules } from './checkouts'
import { planRules } from './plans'
import { sendRules } from './sends'
import type { Call, HouseState, Operation, Rules } from './state'
import { teamRules } from './teams'

export const RULES: Rules = { ...teamRules, ...bookRules, ...checkoutRules, ...planRules, ...aiRules, ...sendRules }

/** What is returned while nobody is signed in. Every other operation is refused. */
const SIGNED_OUT: Partial<Record<Operation, unknown>> = {
  me: null,
  myRoles: [],
  myHouses: [],
  invitations: [],
  handBacks: [],
  endedSince: [],
  claimMyBooks: 0,
}

export const nameInAddress = (address: string) => address.split('@')[0] ?? ''

export function makeCall(state: HouseState, me: string, nameOf = nameInAddress): Call {
  if (!me) refuse(SIGN_IN_FIRST)
  return { state, me, now: Date.now(), newId: () => crypto.randomUUID(), nameOf }
}

/** Runs an operation for `me`, which is empty when nobody is signed in. A change is made in `state`. */
export function applyRule(state: HouseState, me: string, name: Operation, args: unknown[], nameOf?: Call['nameOf']) {
  if (!me && name in SIGNED_OUT) return structuredClone(SIGNED_OUT[name])
  const rule = RULES[name] as (call: Call, ...args: unknown[]) => unknown
  return rule(makeCall(state, me, nameOf), ...args)
}
