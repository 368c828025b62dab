// The server's rules, written once: the development server and the tests' stub of the hosted one both run on them.

import { aiRules } from './ai'
import { bookRules } from './books'
import { checkoutRules } from './checkouts'
import { planRules } from './plans'
import { sendRules } from './sends'
import { assertSignedIn, type Call, type HouseState, type Operation, type Outcome, type Rules } from './state'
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

/** `me` is empty when nobody is signed in. The clock and chance enter here, and nowhere in the rules. */
export function makeCall(state: HouseState, me: string, nameOf = nameInAddress): Call {
  return { state, me, now: Date.now(), newId: () => crypto.randomUUID(), nameOf }
}

/** Returns the next state and leaves the call's own untouched: the rule works on a draft, which a refusal discards. */
export function applyRule(call: Call, name: Operation, args: unknown[]): Outcome {
  if (!call.me && name in SIGNED_OUT) return { state: call.state, result: structuredClone(SIGNED_OUT[name]) }
  assertSignedIn(call)
  const rule = RULES[name] as (call: Call, ...args: unknown[]) => unknown
  const state = structuredClone(call.state)
  return { state, result: rule({ ...call, state }, ...args) }
}
