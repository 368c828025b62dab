// What the window is told of an editor's copies on this computer, and of books that an editor gives away.

import type { PageMove } from '../book/pages/pages'
import type { ProjectRecord } from '../book/project'
import { fileSizeSaid, listText } from '../values'
import type { AddressKind } from './people'

/** An editor's copy of one version. */
export interface VersionCopy {
  version: number
  folder: string
}

export interface CopiesSize {
  count: number
  bytes: number
}

export interface CopiesSummary extends CopiesSize {
  versions: number[]
  /** The versions with work that the author has not been sent. */
  unreturned: number[]
  /** The folder that holds them all. Null when they lie in several. */
  where: string | null
}

/** What the author changed between an earlier version and the open copy. */
export interface AuthorChanges {
  since: number
  /** The earlier copy's texts by file. Null when there is no earlier copy here. */
  pages: Record<string, string> | null
  seen: string[]
}

/** What Send to Author may offer for an address. */
export interface SendCheck {
  kind: AddressKind
  /** The owner's address, when the book cannot be handed over to this one. */
  ownedBy: string | null
  canCopy: boolean
}

export function ownedBySays(title: string, owner: string): string {
  return `“${title}” is ${owner}’s book now: it became theirs when they opened it, with you as its editor. An editor can send an author’s book back to that author only.`
}

/** The author has this book already, and must agree before the given one is laid over it. */
export interface BookAlreadyHere {
  have: true
  title: string
  folder: string
  copyVersion: number
  /** Names of the pages changed since the last version was sent. Null when that says too little. */
  changed: string[] | null
  sentVersion: number
}

export interface BookTaken {
  project: ProjectRecord
  how: 'new' | 'replaced'
  pages: number
  /** Pages of the author's own that got the names of the copy. */
  moved?: PageMove[]
}

export type TakingAnswer = BookAlreadyHere | BookTaken

/** "version 2", "versions 1, 2 and 4". */
export function versionsPhrase(versions: readonly number[]): string {
  return `${versions.length === 1 ? 'version' : 'versions'} ${listText(versions)}`
}

export function formatBytes(bytes: number): string {
  const megabytes = bytes / 1024 ** 2
  if (megabytes >= 1024) return `${(megabytes / 1024).toFixed(1)} GB`
  return megabytes >= 10 ? `${Math.round(megabytes)} MB` : fileSizeSaid(bytes)
}
