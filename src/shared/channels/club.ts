import type { BookFormat } from '../book/formats'
import type { ClubEbook } from '../club/ebooks'
import type { ClubPrompt } from '../club/prompts'
import type { PlacedPage } from './book'
import { message, request } from './kinds'

export const requests = {
  /** Newest month first. `offline` says that these are the cached ones. */
  clubPrompts: request<() => { prompts: ClubPrompt[]; at: number | null; offline: boolean }>(),
  /** Opens the club journal. The page comes in both formats, since the window does not know that journal's. */
  clubAnswer: request<(promptId: string, page: Record<BookFormat, string>) => PlacedPage>(),
  ebooksList: request<() => { ebooks: ClubEbook[]; offline: boolean }>(),
  ebookDownload: request<(id: string) => { title: string; folder: string }>(),
  ebookOpen: request<(id: string) => void>(),
  ebookReveal: request<(id: string) => void>(),
}

export const messages = {
  /** Only a link of a listed prompt is opened. */
  openClubLink: message<(link: string) => void>(),
}
