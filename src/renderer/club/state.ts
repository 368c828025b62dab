// The club's months and ebooks, their place in the navigation, and what the author can do with one.
import { CLUB_BOOKS_PLACE, type ClubEbook } from '../../shared/club/ebooks'
import { CLUB_NAME, type ClubPrompt, clubMonthLabel } from '../../shared/club/prompts'
import { forPlatform } from '../design/platform'
import { caretToLastLine } from '../editor/session/caret'
import { clubPromptPage } from '../editor/templates'
import { areaState, perAccount } from '../root/areaState'
import { keepLoaded, loadedState } from '../root/keepLoaded'
import type { AreaNav } from '../root/navigation'
import { latest, type Root, type RootStore } from '../root/store'

export const clubPromptsOf = loadedState(({ api }) => api.clubPrompts())
export const clubEbooksOf = loadedState(({ api }) => api.ebooksList(), perAccount)

/** The earlier month that is unfolded, in the table and in the sidebar. */
export const clubOpenMonthOf = areaState<{ id: string | null; open(id: string | null): void }>(({ set }) => ({
  id: null,
  open: (id) => set({ id }),
}))

export function startClub(store: RootStore) {
  const schedule = { when: ({ accountKnown, account, today }: Root) => accountKnown && [account.signedIn, today] }
  return [keepLoaded(store, clubPromptsOf, schedule), keepLoaded(store, clubEbooksOf, schedule)]
}

/** Newest first. None while the author has hidden the club. */
export function shownPrompts(root: Root): ClubPrompt[] {
  return root.settings.clubHidden ? [] : (clubPromptsOf(root).value?.prompts ?? [])
}

/** Why there is no month. Nothing while the first answer is on its way. */
export function noMonthSays(root: Root): string | undefined {
  const { value, problem } = clubPromptsOf(root)
  if (value?.offline || problem) return 'No internet just now: the club’s months will be here when there is.'
  return value && 'No month to show: none has been published yet.'
}

/** The newest month, until the author has seen it in the club's area. */
export function newClubMonth(root: Root): ClubPrompt | undefined {
  const [newest] = shownPrompts(root)
  return newest?.month === root.settings.clubSeen ? undefined : newest
}

export async function answerClubPrompt(root: Root, prompt: ClubPrompt): Promise<void> {
  const page = { markdown: clubPromptPage(prompt, 'markdown'), classic: clubPromptPage(prompt, 'classic') }
  const { lastPage: file } = await root.bookSession.open(async () => {
    const { project, file } = await root.api.clubAnswer(prompt.id, page)
    return { ...project, lastPage: file }
  })
  // A journal that was open already has stayed on its page.
  await root.selectPage(file)
  await root.pageSession.shown
  const { editor, current } = latest(root)
  if (current === file && editor.isEditable) caretToLastLine(editor)
}

export async function downloadClubEbook(root: Root, { id, keptVersion }: ClubEbook): Promise<void> {
  const { title } = await root.api.ebookDownload(id)
  await clubEbooksOf(root).reload()
  const howToRead = 'Open it from the club card to read it in your ebook app, or Show in Finder to see the file.'
  root.showGoodNews(
    keptVersion === null
      ? `${title} is in Club Books (${CLUB_BOOKS_PLACE}). ${forPlatform(howToRead)}`
      : `The new version of ${title} is in Club Books.`,
  )
}

const TITLE = forPlatform(`${CLUB_NAME}: the month’s woman and her work, the question, the earlier months (⌘⇧C)`)

export const clubNav: AreaNav = {
  tab: (root) => ({ label: 'Club', title: TITLE, badge: newClubMonth(root) && 'New' }),
  offered: ({ account }) => account.on,
  rows: () => [
    { id: 'month', label: 'This Month' },
    { id: 'earlier', label: 'Earlier Months' },
    { id: 'meetings', label: 'Meetings' },
  ],
  children: {
    list(root, row) {
      const prompts = shownPrompts(root)
      const months = { month: prompts.slice(0, 1), earlier: prompts.slice(1) }[row]
      return months?.map(({ id, month, woman }) => ({
        id,
        label: `${clubMonthLabel(month)} · ${woman}`,
        current: row === 'month' || id === clubOpenMonthOf(root).id,
      }))
    },
    pick: (root, row, id) => row === 'earlier' && clubOpenMonthOf(root).open(id),
  },
}
