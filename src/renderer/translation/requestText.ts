import { languageLabel } from '../../shared/book/languages'
import { type ProjectRecord, titleOf } from '../../shared/book/project'

/** What the author pastes into her AI app to have a translation filled. */
export function translateRequestText(book: ProjectRecord): string {
  const into = languageLabel(book.meta.language)
  return `Translate my Folvane book “${titleOf(book)}” into ${into}: the translation in ${book.folder}. Use Folvane’s translation tools: translation_status first (it gives the rules). Before any page, propose its Book Details in ${into} with suggest_book_details, as the rules say. Then read_translation_page and write_translation_page for each page, until no page is left.`
}
