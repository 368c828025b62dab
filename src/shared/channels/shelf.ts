import type { ProjectRecord } from '../book/project'
import type { BookShelf } from '../book/shelves'
import type { Progress } from '../shelf/progress'
import { message, request, type Unbuilt } from './kinds'

export const requests = {
  'shelf-list': request<Unbuilt>(),
  'shelf-info': request<Unbuilt>(),
  'shelf-open': request<Unbuilt>(),
  'shelf-remove': request<Unbuilt>(),
  'shelf-trash': request<Unbuilt>(),
  'shelf-book-menu': request<Unbuilt>(),
  'shelf-standing': request<Unbuilt>(),
  /** These two return the book when it is the open one. */
  'set-book-shelf': request<(folder: string, shelf: BookShelf) => ProjectRecord | null>(),
  'set-book-series': request<(folder: string, name: string, number: string) => ProjectRecord | null>(),
  'set-book-author-name': request<Unbuilt>(),
  'book-folders': request<Unbuilt>(),
  'book-folders-add': request<Unbuilt>(),
  'book-folders-remove': request<Unbuilt>(),
  'book-folders-find': request<Unbuilt>(),
  'get-progress': request<() => Progress | null>(),
  'writing-logs': request<Unbuilt>(),
  'club-prompts': request<Unbuilt>(),
  'club-answer': request<Unbuilt>(),
  'ebooks-list': request<Unbuilt>(),
  'ebook-download': request<Unbuilt>(),
  'ebook-open': request<Unbuilt>(),
  'ebook-reveal': request<Unbuilt>(),
  'templates-list': request<Unbuilt>(),
  'templates-start': request<Unbuilt>(),
  'templates-name-check': request<Unbuilt>(),
  'templates-publish': request<Unbuilt>(),
}

export const messages = {
  'open-club-link': message<Unbuilt>(),
}
