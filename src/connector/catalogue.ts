// What the connector offers, in the order in which it is listed.

import type { Books } from './books'
import { DETAILS_PROMPT } from './detailsPrompt'
import { BOOK_OUTLINE, LIST_BOOKS, READ_PAGE, SEARCH_BOOK } from './readingTools'
import { SUGGEST_BOOK_DETAILS, SUGGEST_EDITS } from './suggestionTools'
import type { Prompt, Tool } from './tool'
import { TRANSLATE_INTO_PROMPTS, TRANSLATE_PROMPT } from './translationPrompts'
import { MAKE_TOOL, TRANSLATION_TOOLS } from './translationTools'

export const TOOLS: Tool[] = [
  LIST_BOOKS,
  BOOK_OUTLINE,
  READ_PAGE,
  SEARCH_BOOK,
  SUGGEST_EDITS,
  SUGGEST_BOOK_DETAILS,
  MAKE_TOOL,
  ...TRANSLATION_TOOLS,
]

export const PROMPTS: Prompt[] = [DETAILS_PROMPT, TRANSLATE_PROMPT, ...TRANSLATE_INTO_PROMPTS]

/**
 * An entry without `needs` passes at once; one with it passes only while the preference of that
 * name is truthy in the books' `prefs`. `filter` keeps the order of the list, so what remains is
 * still listed in the order given above.
 */
export function offered<Entry extends Tool | Prompt>(entries: Entry[], { prefs }: Books): Entry[] {
  return entries.filter(({ needs }) => !needs || prefs[needs])
}
