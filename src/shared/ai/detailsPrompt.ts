// The request for Book Details that the author gives her own AI app.
import { DETAILS_FIELDS, type DetailsKey, type DetailsValues, fieldsFor } from './detailsSuggestion'

const WHAT: Record<DetailsKey, string> = {
  title: 'the title, in the book’s own language (a translation’s title: its original’s, translated)',
  subtitle: 'a subtitle (a short line under the title; say "none" if the book needs none)',
  description:
    'the back cover description: what the printed back cover says, short enough to sit there with the author’s bio (about 150 to 250 words), true to the book and without spoilers',
  kindleDescription:
    'the Kindle description: Amazon’s book page, up to 4,000 characters, in short paragraphs (the first lines are what shows before Read more), true to the book and without spoilers',
  keywords:
    'up to 7 keywords or short phrases readers would search for (not words already in the title, no other authors’ names or trademarks)',
  categories: 'up to 3 store categories (BISAC-style, such as "Fiction / Literary")',
  tagline: 'a tagline for the front cover: one short line',
  backLine: 'a last line for the back cover: a question or a short line that stays with the reader',
  audience: 'the audience: who the book is for, in a few words',
  authorBio:
    'About the author: two or three sentences, only from what the book and the author’s details say; never invent facts',
}

interface Translation {
  /** The names of the two languages. */
  into: string
  from: string
  /** The original's title. */
  original: string
  /** Missing when the original could not be read. */
  originalDetails?: DetailsValues | null
}

interface DetailsRequest {
  title: string
  author: string
  fields: readonly DetailsKey[]
  /** The AI reads the book and answers through the connector, not in the chat. */
  connector: boolean
  note: string
  /** How the connector's calls are to name the book. */
  ref?: string
  translation?: Translation
}

export function shownValue(value: string | string[] = '', joiner = '; '): string {
  return [value]
    .flat()
    .filter((text) => text.trim())
    .join(joiner)
}

export function emptyFields(details: DetailsValues): DetailsKey[] {
  return fieldsFor(false).flatMap(({ key }) => (shownValue(details[key]) ? [] : key))
}

/** What a translation lacks, or still has in the original's words. */
export function untranslatedFields(details: DetailsValues, original?: DetailsValues | null): DetailsKey[] {
  const empty = emptyFields(details)
  const isOriginal = (key: DetailsKey) =>
    original?.[key] && JSON.stringify(original[key]) === JSON.stringify(details[key])
  return DETAILS_FIELDS.flatMap(({ key }) => (empty.includes(key) || isOriginal(key) ? key : []))
}

function translationParagraphs({ into, from, original, originalDetails }: Translation, keys: DetailsKey[]): string[] {
  const translated = keys.filter((key) => shownValue(originalDetails?.[key]))
  const fresh = keys.filter((key) => !translated.includes(key))
  const paragraphs = [`This book is a ${into} translation of “${original}” (${from}). Write every detail in ${into}.`]
  if (translated.length > 0) {
    const values = translated.map((key) => `\n- ${key}: ${shownValue(originalDetails?.[key])}`).join('')
    paragraphs.push(
      `The ${from} original already has these. Translate them into ${into} rather than writing new ones: translated, not rewritten. Keywords are the exception: choose ones a reader of ${into} would search for.${values}`,
    )
  }
  if (fresh.length > 0) {
    const missing = originalDetails
      ? `Say in the note that the ${from} original (“${original}”) is still missing them, so I can fill them there too.`
      : `(The ${from} original could not be read to look.)`
    paragraphs.push(
      `${translated.length > 0 ? 'The others' : 'These'} the original does not have (${fresh.join(', ')}): write them in ${into} from the translation’s own pages. ${missing}`,
    )
  }
  return paragraphs
}

function opening({ title, author, connector, ref, translation }: DetailsRequest): string {
  const book = `“${title.trim() || 'my book'}”${author.trim() && ` by ${author.trim()}`}`
  const ask = `Please write Book Details for my book ${book}${connector ? ', using the Folvane connector' : ''}.`
  if (!connector || !ref) return ask
  const why = translation
    ? ` (its folder: its ${translation.from} original has the same title and must not be changed)`
    : ''
  return `${ask}\nIn every call, name the book as book: “${ref}”${why}.`
}

function howToAnswer({ connector, translation }: DetailsRequest): string {
  if (!connector)
    return 'Give each one under its name, ready to copy, so I can put them in Folvane’s Book Details myself.'
  const outcome = translation
    ? 'Folvane puts a translated detail into this translation at once where it is still the original’s words; the rest wait for me in Book Details.'
    : 'Nothing changes until I use them in Folvane’s Book Details.'
  return `Then send them with suggest_book_details, with a line or two in the note about your choices. ${outcome}`
}

export function detailsPrompt(request: DetailsRequest): string {
  const { fields, connector, note, translation } = request
  const keys = DETAILS_FIELDS.map(({ key }) => key).filter((key) => fields.includes(key))
  return [
    opening(request),
    ...(translation ? translationParagraphs(translation, keys) : []),
    connector
      ? 'First read the book: get its outline with book_outline, then read enough of its pages with read_page to know it well (the opening, the middle, the ending).'
      : 'I will paste the book (or its opening and a summary) below. Read it first.',
    ['Write only these:', ...keys.map((key) => `- ${WHAT[key]}`)].join('\n'),
    'Leave every other field alone. Write from what is in the book; do not invent facts about it or about me.',
    ...(note.trim() ? [`A note from me: ${note.trim()}`] : []),
    howToAnswer(request),
  ].join('\n\n')
}
