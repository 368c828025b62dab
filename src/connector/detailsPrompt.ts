/*
 * Builds the text that asks an AI app to propose a book's details. The arguments name the book
 * and, if wanted, the fields; the book is opened, the fields are settled, and the shared prompt
 * builder turns them into text, with the original's details added for a translation. A refusal on
 * the way rejects the promise, which the connector's prompt method turns into an error reply.
 */
import { originalDetails } from '../core/book/translationOriginal'
import { detailsPrompt, emptyFields, untranslatedFields } from '../shared/ai/detailsPrompt'
import { type DetailsKey, fieldsFor } from '../shared/ai/detailsSuggestion'
import { titleOf } from '../shared/book/project'
import { refuse } from '../shared/errors'
import { plainText } from '../shared/values'
import { type Books, languageOf, refOf, sameName } from './books'
import type { Params } from './jsonRpc'
import { noteOf, type Prompt } from './tool'

/**
 * Goes through the known fields and not through the given names, so the result has the order of
 * `fieldsFor`, names a field once even if it was given twice, and drops unknown words. For
 * example, 'keywords; foo, keywords' yields `keywords` alone.
 */
function namedFields(given: unknown, isTranslation: boolean): DetailsKey[] {
  const names = plainText(given).split(/[,;\s]+/)
  return fieldsFor(isTranslation).flatMap(({ key }) => (names.some((name) => sameName(name, key)) ? key : []))
}

async function detailsPromptFor(books: Books, args: Params): Promise<string> {
  const book = await books.open(args.book)
  const { meta, translation } = book
  const title = titleOf(book)
  const ofOriginal = await originalDetails(book)
  const named = namedFields(args.fields, !!translation)
  // Named fields win even when they are filled in, which is how the author asks for them again. If
  // none of the names is known, the choice falls back to what is still missing, as if nothing had
  // been named.
  const fields = named.length > 0 ? named : translation ? untranslatedFields(meta, ofOriginal) : emptyFields(meta)
  // Reached with an empty list only if no known field was named and the book lacks none.
  if (fields.length === 0)
    refuse(
      'Every Book Details field of this book is filled in already. Name the fields to ask for again (fields: description, keywords…).',
    )
  return detailsPrompt({
    title,
    author: meta.author,
    fields,
    connector: true,
    note: noteOf(args),
    ref: await refOf(books, book),
    translation: translation && {
      into: languageOf(meta),
      from: languageOf(translation),
      original: translation.title,
      originalDetails: ofOriginal,
    },
  })
}

export const DETAILS_PROMPT: Prompt = {
  listed: {
    name: 'book_details',
    title: 'Folvane: Book Details for a book',
    description: 'Reads a book on your Folvane Bookshelf and proposes its Book Details, for you to use or dismiss.',
    arguments: [
      { name: 'book', description: 'The book’s title, as on your Bookshelf', required: true },
      {
        name: 'fields',
        description:
          'Which details, separated by commas: subtitle, description, keywords, categories, tagline, backLine, audience, authorBio. Left empty: the ones still empty, and in a translation also the ones still in the original’s words, the title too.',
        required: false,
      },
      { name: 'note', description: 'Anything to add: tone, audience, what to keep', required: false },
    ],
  },
  summary: 'Book Details for a book, from what is in it',
  build: detailsPromptFor,
}
