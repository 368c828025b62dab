// Who may store and fetch which file of the bucket. The state has only the paths; the caller holds the bytes.

import { refuse } from '../../../shared/errors'
import { FILE_NAME, type HousePart, isHousePart } from '../../../shared/house/vocabulary'
import { ALREADY_STORED, notAllowed, partPath } from '../backend'
import { newestParts } from './books'
import {
  assertSignedIn,
  type Call,
  findBook,
  type HouseState,
  isClosed,
  isStaffOn,
  manages,
  openCheckout,
} from './state'

/** No step can climb out of the folder in which the development server keeps the files. */
const BUCKET_PATH = /^([\w-]+)\/([\w-]+)\/(\w[\w.-]*)$/

function mayStore(call: Call, path: string): boolean {
  const [, id = '', kind, name = ''] = BUCKET_PATH.exec(path) ?? []
  const book = findBook(call, id)
  if (!book) return false
  const myCheckout = (part: HousePart) => {
    const held = openCheckout(call, id, part)
    return held?.user === call.me ? held.id : ''
  }
  if (isHousePart(kind)) return path === partPath(id, kind, myCheckout(kind))
  if (kind === 'files') return FILE_NAME.test(name) && !!(myCheckout('text') || myCheckout('cover'))
  return kind === 'to-author' && manages(call, book) && !isClosed(book)
}

/** Returns the next state. */
export function storeFile(call: Call, path: string, existingIsFine = false): HouseState {
  const { state } = call
  assertSignedIn(call)
  if (!mayStore(call, path)) refuse(notAllowed('sending the file'))
  if (!state.files.includes(path)) return { ...state, files: [...state.files, path] }
  return existingIsFine ? state : refuse(ALREADY_STORED)
}

export function mayFetch(call: Call, path: string): boolean {
  assertSignedIn(call)
  const book = findBook(call, BUCKET_PATH.exec(path)?.[1] ?? '')
  if (!book || !call.state.files.includes(path)) return false
  if (isStaffOn(call, book)) return true
  if (book.authorEmail !== call.me) return false
  const handed = book.handedBack && book.received ? newestParts(call, book.id) : []
  return (
    handed.some((part) => part.path === path || part.files.includes(path)) ||
    call.state.sends.some((send) => send.path === path)
  )
}
