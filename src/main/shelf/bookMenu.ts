import { peekBookJson } from '../../core/book/settings/bookJsonFile'
import { storedTitle } from '../../core/shelf/summary'
import type { MenuEntry } from '../../desktop/menu'
import { normalAddress } from '../../shared/account/profile'
import { BOOK_SHELVES } from '../../shared/book/shelves'
import type { BookMenuChoice, BookMenuOffer } from '../../shared/channels/shelf'
import { asText } from '../../shared/values'
import type { Host } from '../host'
import { onShelf } from '../settings/shelfList'

type Item = MenuEntry & { id: BookMenuChoice | 'email' }

const COPY_SHELVES = [
  { id: 'draft', label: 'Shared with You' },
  { id: 'archived', label: 'Archived' },
] as const

/** Strict, since the address goes into a mailto: link. */
function ownerAddress({ owner }: BookMenuOffer): string | undefined {
  return /^[\w.+-]{1,64}@([a-z\d-]+\.)+[a-z]{2,}$/.exec(normalAddress(asText(owner)))?.[0]
}

function menuGroups(offer: BookMenuOffer, isPublisher: boolean): Item[][] {
  const copy = offer.copy === true
  const disabled = offer.canMove !== true
  const current = copy && offer.shelf !== 'archived' ? 'draft' : offer.shelf
  const own = (shown: unknown, id: Item['id'], label: string) => (shown === true && !copy ? [{ id, label }] : [])
  const shelves = copy ? COPY_SHELVES : BOOK_SHELVES
  return [
    shelves.map(({ id, label }) => ({ id, label, disabled, mark: 'radio', checked: id === current })),
    [{ id: 'series', label: 'Series…', disabled }],
    [
      ...own(isPublisher && offer.share, 'share', 'Share Book…'),
      ...own(offer.toHouse, 'house', 'Put in the House Library…'),
    ],
    offer.review === true
      ? own(true, 'review', 'Request Editing…')
      : own(ownerAddress(offer) !== undefined, 'email', 'Email the Owner…'),
    [{ id: 'remove', label: 'Remove' }],
  ]
}

async function emailOwner(host: Host, folder: string, offer: BookMenuOffer): Promise<void> {
  const title = storedTitle(folder, await peekBookJson(folder))
  // By code points: half a surrogate pair cannot be encoded.
  const short = [...title.replace(/[\p{Cc}\p{Cs}]/gu, ' ')].slice(0, 150).join('')
  const subject = encodeURIComponent(`About “${short}”`)
  await host.openInBrowser(`mailto:${ownerAddress(offer)}?subject=${subject}`, host.window.get())
}

/** Pops up the menu of a shelf book. Null when the window has nothing to do. */
export async function showBookMenu(host: Host, folder: string, offer: BookMenuOffer): Promise<BookMenuChoice | null> {
  if (!(await onShelf(host.settings, folder))) return null
  const groups = menuGroups(offer, (await host.accountStatus()).kind === 'publisher')
  const items = groups.flatMap((group) => (group.length > 0 ? ['separator' as const, ...group] : [])).slice(1)
  const chosen = await host.window.get()?.popUpMenu(items)
  const item = groups.flat().find(({ id }) => id === chosen)
  if (!item || item.checked) return null
  if (item.id !== 'email') return item.id
  await emailOwner(host, folder, offer)
  return null
}
