import type { AccountStatus } from './status'

const VIEWS = ['author', 'editor', 'publisher'] as const
export type View = (typeof VIEWS)[number]

export const VIEW_LABELS: Readonly<Record<View, string>> = {
  author: 'Author',
  editor: 'Editor',
  publisher: 'Publisher',
}

export const VIEW_TITLES: Readonly<Record<View, string>> = {
  author: 'Author view: what an author sees, for writing (⌘⇧E)',
  editor: 'Editor view: what an editor sees: the book’s settings, Editing, and the house books you are on (⌘⇧E)',
  publisher: 'Publisher view: everything, with the features still kept from authors (⌘⇧E)',
}

export function signedOutWithAccounts(account: AccountStatus): boolean {
  return account.on && !account.signedIn
}

/** An account of the maker's own house. */
export function isOwnerAccount(account: AccountStatus): boolean {
  return account.on && account.signedIn && account.owner === true
}

export function mayChooseView(account: AccountStatus): boolean {
  return !account.on || (account.signedIn && account.kind === 'publisher') || isOwnerAccount(account)
}

export function fixedView(account: AccountStatus): boolean {
  return !mayChooseView(account)
}

export function viewsOffered(managesHouses = false, owner = false): readonly View[] {
  return managesHouses || owner ? VIEWS : ['author', 'editor']
}

export function staffView(managesHouses = false): View {
  return managesHouses ? 'publisher' : 'editor'
}

export function isStaffView(view: View, managesHouses = false): boolean {
  return managesHouses ? view === 'publisher' : view !== 'author'
}

export function currentView(account: AccountStatus, chosen: View | undefined, managesHouses = false): View {
  if (fixedView(account)) return account.signedIn && account.kind === 'editor' ? 'editor' : 'author'
  const view = chosen ?? (account.on ? staffView(managesHouses) : 'author')
  return viewsOffered(managesHouses, isOwnerAccount(account)).includes(view) ? view : 'editor'
}

export function publisherOwnerView(account: AccountStatus, view: View): boolean {
  return view === 'publisher' && isOwnerAccount(account)
}

/** Staff who look through the eyes of an author or an editor see no translation features. */
export function translationRights(account: AccountStatus, view: View, managesHouses = false) {
  const offered = viewsOffered(managesHouses, isOwnerAccount(account))
  const asAuthor = account.kind === 'publisher' && view === 'author'
  const belowPublisher = mayChooseView(account) && view !== 'publisher' && offered.includes('publisher')
  const shown = !(account.on && account.signedIn && (asAuthor || belowPublisher))
  return { translate: shown, review: shown, ai: shown, tab: shown }
}
