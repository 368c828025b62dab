// The rows about other people's part in the book: the watermark of copies sent for review, who it is shared with, and
// the words of an AI.

import type { ProjectRecord } from '../../shared/book/project'
import { aiDisclosureText } from '../../shared/exchange/aiDisclosure'
import {
  DEFAULT_WATERMARK,
  STYLE_NAMES,
  WATERMARK_STYLES,
  type WatermarkStyle,
  WORDS_MAX,
  watermarkFor,
  wordsFor,
} from '../../shared/exchange/watermark'
import { countText } from '../../shared/values'
import { Input, Select } from '../design/fields'
import { useAwaited } from '../design/useAwaited'
import { useRoot } from '../root/useRoot'
import { DetailsRow, Group } from './rows'
import { SharedWithList } from './SharedWithList'
import { useDetails } from './state'

/**
 * Pages named before the rest are summed up: of 11 pages, 8 are listed and the last line counts 3
 * more.
 */
const MAX_PAGES_LISTED = 8

/**
 * Puts the sentence together from what is shown and how. With “repeat” and the words “Draft” it
 * says the copy shows “Draft” faintly across every page; a picture stands once on the page, as
 * “once” does.
 */
function markSaid(style: WatermarkStyle, words: string): string {
  if (style === 'off') return 'Copies of this book go without a watermark.'
  const what = style === 'picture' ? 'your picture' : `“${words}”`
  const how = style === 'repeat' ? 'faintly across' : 'once on'
  return `Their copy shows ${what} ${how} every page, with the reviewer’s own name, so a copy passed on says whose it is.`
}

/**
 * Chooses between the watermark of App Settings and one of the book’s own. The select’s value ''
 * stands for the first, and storing it removes `watermarkOwn`.
 */
export function BookWatermarkControl() {
  const [meta, updateDetails] = useDetails()
  const general = useRoot((root) => root.settings.watermark ?? DEFAULT_WATERMARK)
  // The mark in force, from the book or from App Settings; `own` tells which. The select, the
  // words box and the note all go by it.
  const mark = watermarkFor(meta, general)
  // The box shows the stored words themselves, even when they are empty, so it can be cleared.
  // watermarkText counts only while the book has no watermarkOwn.
  const typed = meta.watermarkOwn?.words ?? meta.watermarkText
  // “My picture” is offered only when App Settings holds a picture, because the book has none of
  // its own to fall back on.
  const options = [
    { value: '' as const, label: `As in App Settings (${STYLE_NAMES[general.style].toLowerCase()})` },
    ...WATERMARK_STYLES.filter((style) => style !== 'picture' || general.picture).map((value) => ({
      value,
      label: value === 'picture' ? 'My picture (from App Settings)' : STYLE_NAMES[value],
    })),
  ]
  // Style and words are written together, so a change of one must pass the other along: going from
  // “once” to “repeat” keeps the words. Emptying watermarkText leaves watermarkOwn as the one
  // place that holds them.
  const store = (style: WatermarkStyle | '', words: string) =>
    updateDetails({ reviewWatermark: true, watermarkText: '', watermarkOwn: style ? { style, words } : undefined })

  return (
    <DetailsRow label="Watermark" hint="on every page of their copy">
      <Select
        label="This book’s watermark"
        options={options}
        value={mark.own ? mark.style : ''}
        onChange={(style) => store(style, mark.words)}
      />
      {mark.own && (mark.style === 'once' || mark.style === 'repeat') && (
        <Input
          label="The watermark’s words"
          placeholder={meta.author.trim() || 'Your name, as the author'}
          maxLength={WORDS_MAX}
          value={typed}
          onChange={(words) => store(mark.style, words)}
        />
      )}
      <p className="note">
        {markSaid(mark.style, wordsFor(mark, meta))} App Settings has the watermark for every book. Copies already sent
        keep what they had; the next one you send carries this.
      </p>
    </DetailsRow>
  )
}

export function SharedWithGroup({
  project: { folder, sentVersion, journalOnly, handoff, house },
}: {
  project: ProjectRecord
}) {
  const api = useRoot((root) => root.api)
  // For a journal-only book, a handoff or a house book nobody is asked for and the group stays
  // away. A new `sentVersion` asks again, so the list follows a sending.
  const people = useAwaited(
    () => (journalOnly || handoff || house ? undefined : api.exchangePeople()),
    [folder, sentVersion],
  ).value
  // Undefined means not asked or not answered yet. An empty list passes, and shows the “Nobody
  // yet” text.
  if (!people) return null
  return (
    <Group name="Shared with">
      <SharedWithList
        people={people}
        empty="Nobody yet. Editing > Send to Editor… shares it with an editor or a fellow author."
      />
    </Group>
  )
}

export function DisclosureRow({ project: { folder, chapters } }: { project: ProjectRecord }) {
  const api = useRoot((root) => root.api)
  // Asked again when another book opens or the number of chapters changes. Until the answer comes,
  // `text` is undefined and the row says “Counting…”.
  const { value: disclosure } = useAwaited(() => api.aiDisclosure(), [folder, chapters.length])
  const text = disclosure && aiDisclosureText(disclosure)
  const pages = disclosure?.byPage ?? []
  // Negative for a short list, 3 pages giving -5, so the closing line is drawn only above zero.
  const more = pages.length - MAX_PAGES_LISTED
  return (
    <DetailsRow label="AI disclosure" hint="for Amazon’s question">
      <p className={text ? 'strong' : 'quiet'}>{text?.headline ?? 'Counting…'}</p>
      {text && <p>{text.answer}</p>}
      {pages.length > 0 && (
        <ul>
          {pages.slice(0, MAX_PAGES_LISTED).map(({ page, words }) => (
            <li key={page}>
              {page}: {countText(words, 'word')}
            </li>
          ))}
          {more > 0 && <li className="quiet">and {countText(more, 'more page')}</li>}
        </ul>
      )}
      {text && <p className="note">{text.note}</p>}
    </DetailsRow>
  )
}
