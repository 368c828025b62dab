import { asId } from '../ids'
import { asRecord, cleanLine, compact, keyOf, oneOf } from '../values'
import type { AccountStatus } from './status'
import { ACCOUNT_KINDS, type AccountKind } from './status'

export const MAX_EMAIL = 254

export const PROFILE_ROLES: readonly { id: AccountKind; label: string }[] = [
  { id: 'author', label: 'Author' },
  { id: 'editor', label: 'Editor' },
  { id: 'publisher', label: 'Publisher' },
]

export const PROFILE_ICONS = [
  'feather',
  'pen',
  'book',
  'library',
  'glasses',
  'coffee',
  'leaf',
  'flower',
  'sun',
  'moon',
  'star',
  'heart',
  'bird',
  'cat',
  'dog',
  'compass',
] as const

/** Behind a white icon. */
export const PROFILE_COLORS = {
  ink: '#3f4a5a',
  plum: '#6b4a6e',
  sea: '#2f6f7e',
  moss: '#4f6b3a',
  rust: '#a4532f',
  gold: '#b08a2e',
}

/** Of a person's changes and notes; blue until they choose. */
export const EDIT_COLORS = {
  blue: '#5b9bd5',
  green: '#6aa84f',
  orange: '#e69138',
  purple: '#8e63c9',
  rose: '#c27ba0',
  teal: '#45a29e',
}

export type ProfileIcon = (typeof PROFILE_ICONS)[number]
export type ProfileColor = keyof typeof PROFILE_COLORS
export type EditColor = keyof typeof EDIT_COLORS
export type ProfilePicture = { kind: 'photo'; id: string } | { kind: 'icon'; icon: ProfileIcon; color: ProfileColor }

/** What this computer knows of the person who uses an account. */
export interface Profile {
  name: string
  /** For contact; it may differ from the account's. */
  email: string
  company: string
  role: AccountKind | ''
  picture?: ProfilePicture
  editColor?: EditColor
}

/** Part of no profile until one that names it is saved. */
export interface ChosenPhoto {
  id: string
  /** A data URL. */
  url: string
}

export const EMPTY_PROFILE: Profile = { name: '', email: '', company: '', role: '' }

export const DEFAULT_EDIT_COLOR: EditColor = 'blue'

export function editColorOf({ editColor = DEFAULT_EDIT_COLOR }: Profile): string {
  return EDIT_COLORS[editColor]
}

export function profileRoleLabel(role: Profile['role']): string {
  return PROFILE_ROLES.find(({ id }) => id === role)?.label ?? ''
}

/** Of the first and the last name, else of the e-mail address. */
export function initialsOf({ name, email }: Pick<Profile, 'name' | 'email'>): string {
  const [first = email, ...others] = name.split(' ').filter(Boolean)
  const initial = (word = '') => [...word][0] ?? ''
  return (initial(first) + initial(others.at(-1))).toUpperCase()
}

export function isEmail(text: string): boolean {
  return text.length <= MAX_EMAIL && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)
}

/** The form in which addresses are compared. Unlike `cleanEmail`, it does not check them. */
export function normalAddress(address: string): string {
  return address.trim().toLowerCase()
}

/** In lower case; empty when it is no e-mail address. */
export function cleanEmail(value: unknown): string {
  const email = cleanLine(value, MAX_EMAIL).toLowerCase()
  return isEmail(email) ? email : ''
}

export function cleanPicture(value: unknown): ProfilePicture | undefined {
  const { kind, id, icon, color } = asRecord(value)
  const photo = asId(id)
  if (kind === 'photo' && photo) return { kind, id: photo }
  const known = oneOf(PROFILE_ICONS, icon)
  if (kind === 'icon' && known) return { kind, icon: known, color: keyOf(PROFILE_COLORS, color) ?? 'ink' }
  return undefined
}

export function cleanProfile(value: unknown): Profile {
  const given = asRecord(value)
  return compact({
    name: cleanLine(given.name, 120),
    email: cleanEmail(given.email),
    company: cleanLine(given.company, 120),
    role: oneOf(ACCOUNT_KINDS, given.role) ?? '',
    picture: cleanPicture(given.picture),
    editColor: keyOf(EDIT_COLORS, given.editColor),
  })
}

/** Whether there is anything in it to store. */
export function hasProfile(profile: Profile): boolean {
  return Object.values(profile).some(Boolean)
}

/** An account that stays signed in on this computer while another is in use. */
export interface KeptAccount {
  email: string
  name: string
  /** Only an icon: the photo of another account is never shown. */
  picture: ProfilePicture | null
}

export function mayKeepSeveral({ on, signedIn, kind }: AccountStatus): boolean {
  return on && signedIn && kind === 'publisher'
}
