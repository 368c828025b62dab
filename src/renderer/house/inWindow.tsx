// The house's share of the window that loads at the start: it decides whether the bar or a question is needed.
import { lazy } from '../design/lazy'
import { isBlocked } from '../root/account'
import { areaState, perAccount } from '../root/areaState'
import { dialogOpen } from '../root/dialog'
import { houseAccessOf } from '../root/houseAccess'
import type { Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'

const HouseBookBar = lazy(() => import('./HouseBookBar'))
const JoinHouseDialog = lazy(() => import('./JoinHouseDialog'))
const HandedBackDialog = lazy(() => import('./HandedBackDialog'))

export function HouseBar() {
  const project = useRoot(({ project }) => project?.house && { folder: project.folder, copy: project.house })
  return project && <HouseBookBar key={project.folder} {...project} />
}

/** The houses and books whose question was answered, or put off until the next start. */
const askedOf = areaState<{ ids: string[]; add(id: string): void }>(
  ({ get, set }) => ({ ids: [], add: (id) => set({ ids: [...get().ids, id] }) }),
  perAccount,
)

function questionOf(root: Root) {
  if (!root.account.signedIn || dialogOpen(root) || isBlocked(root)) return {}
  const { invited, handedBack } = houseAccessOf(root)
  const { ids } = askedOf(root)
  return {
    invitation: invited.find(({ house }) => !ids.includes(house)),
    book: handedBack.find(({ bookId, receivedAt, here }) => !receivedAt && !here && !ids.includes(bookId)),
  }
}

export function houseQuestionShown(root: Root): boolean {
  const { invitation, book } = questionOf(root)
  return !!(invitation || book)
}

/** An invitation to a house's team, else a book that a house has handed back. */
export function HouseQuestion() {
  const { invitation, book } = useRoot(questionOf)
  const { add } = askedOf(useGetRoot()())
  if (invitation)
    return <JoinHouseDialog key={invitation.house} invitation={invitation} onClose={() => add(invitation.house)} />
  return book && <HandedBackDialog key={book.bookId} book={book} onClose={() => add(book.bookId)} />
}
