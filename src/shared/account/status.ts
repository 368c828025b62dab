import { oneOf } from '../values'

export const ACCOUNT_KINDS = ['author', 'editor', 'publisher'] as const

export type AccountKind = (typeof ACCOUNT_KINDS)[number]

export interface AccountStatus {
  /** This copy of the application has accounts at all. */
  on: boolean
  signedIn: boolean
  /** Empty when nobody is signed in. */
  email: string
  /** The backend's user id. */
  id?: string
  kind: AccountKind
  /** Only for the maker's own house account. */
  owner?: true
}

/** Of a copy without accounts, and of every window until it knows better. */
export const SIGNED_OUT_STATUS: AccountStatus = { on: false, signedIn: false, email: '', kind: 'author' }
export const NOBODY_SIGNED_IN: AccountStatus = { ...SIGNED_OUT_STATUS, on: true }

export function cleanKind(value: unknown): AccountKind {
  return oneOf(ACCOUNT_KINDS, value) ?? 'author'
}

/** A publisher can do whatever an editor can. */
export function isEditorKind(kind: AccountKind): boolean {
  return kind !== 'author'
}
