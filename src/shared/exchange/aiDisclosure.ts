// How many of a book's words came from an AI, and what to answer when the bookstore asks.
import { languageLabel } from '../book/languages'

interface TranslationCounts {
  /** Language codes. */
  into: string
  from: string
  /** Pages that a reviewer checked against the original. */
  checked: number
  pages: number
}

/**
 * Whether translation is set picks the wording; within each wording, generated decides between the
 * No and the Yes answer.
 */
export interface AiDisclosure {
  /**
   * May be larger than total, so the percent made from the two is capped.
   */
  generated: number
  total: number
  /** Most words first. */
  byPage: { page: string; words: number }[]
  /** How many suggestions were counted. */
  entries: number
  /** When the first of them was accepted. */
  since?: number | null
  /**
   * When set, byPage and entries play no part in the text.
   */
  translation?: TranslationCounts
}

/**
 * The headline gives the figures, the answer is for the bookstore's question, and the note says
 * what was counted.
 */
interface DisclosureText {
  headline: string
  answer: string
  note: string
}

const COUNTED =
  'Counted here: every new word you accepted from an AI’s suggestions (your own AI app through the Folvane connector, or a review another program put in the book’s inbox), and words the assistant built into earlier versions of Folvane wrote.'
/**
 * Has no full stop, unlike COUNTED, because each note that uses it finishes the sentence in its
 * own way.
 */
const COUNTED_IN_TRANSLATION =
  'Counted here: every word of the translation you accepted from an AI’s suggestions (your own AI app through the Folvane connector)'
const AS_FOR_ORIGINAL = 'For the text and images, answer as for the original. Check KDP’s form when you publish.'

/**
 * Groups digits by the default locale of the runtime, so 12000 reads 12,000 in an English one.
 */
const figure = (count: number) => count.toLocaleString()
const pagesSaid = (count: number) => `${figure(count)} ${count === 1 ? 'page' : 'pages'}`

/** A whole percent. */
function aiWordShare({ generated, total }: AiDisclosure): number {
  // Must come before the test of total: an empty book without AI words is 0%, not 100%.
  if (generated <= 0) return 0
  // With no words in total the share is 100% instead of a division by zero. Otherwise 4 of 800 is
  // 0.5 and rounds up to 1%, while 3 of 800 rounds down to 0%.
  return total <= 0 ? 100 : Math.min(100, Math.round((generated * 100) / total))
}

function translationDisclosure(disclosure: AiDisclosure, translation: TranslationCounts): DisclosureText {
  const { generated, total } = disclosure
  const { checked, pages } = translation
  const from = languageLabel(translation.from)
  // Starts with a space because it is joined straight onto the headline's last full stop. With no
  // page checked it is empty, and the headline ends there.
  const reviewed = checked
    ? ` A reviewer has checked ${figure(checked)} of its ${pagesSaid(pages)} against the ${from}.`
    : ''
  // The answer is No only on condition that a person translated the book, since these counts
  // cannot tell who did.
  if (generated <= 0)
    return {
      headline: `A translation into ${languageLabel(translation.into)} of a book in ${from}. No words an AI suggested were taken into it.${reviewed}`,
      answer: `Amazon’s AI question, for translations: No, if a person translated it (AI used only to check or refine a person’s translation is AI-assisted, which Amazon does not ask you to declare). ${AS_FOR_ORIGINAL}`,
      note: `${COUNTED_IN_TRANSLATION}. Your reviewer’s corrections are a person’s, and not counted.`,
    }
  return {
    headline: `AI drafted ${figure(generated)} of this translation’s ${figure(total)} words (${aiWordShare(disclosure)}%), from the ${from}.${reviewed}`,
    answer: `Amazon’s AI question, for translations: Yes, AI-generated. Amazon counts a translation an AI made as AI-generated even when a person edits it heavily afterwards${checked ? ', as your reviewer has' : ''}; tell Amazon how much was edited where it asks. ${AS_FOR_ORIGINAL}`,
    note: `${COUNTED_IN_TRANSLATION}: its first draft. Your reviewer’s corrections are a person’s, and not counted; the count never goes down.`,
  }
}

export function aiDisclosureText(disclosure: AiDisclosure): DisclosureText {
  const { generated, total, byPage, entries, translation } = disclosure
  // Comes before the word counts are looked at, so a translation never gets the wording for an
  // author's own text.
  if (translation) return translationDisclosure(disclosure, translation)
  const words = `this book's ${figure(total)} words`
  // Here entries changes the headline alone: suggestions were counted but left no AI words, so it
  // drops the claim that none were taken. The answer stays No either way.
  if (generated <= 0)
    return {
      headline: entries
        ? `AI wrote none of ${words}.`
        : `Every one of ${words} is yours: no words an AI suggested were taken into it.`,
      answer:
        'Amazon’s AI question, for the text: No. Advice, marks, reviews, cuts and rearrangements of your own words are AI-assisted, which Amazon does not ask you to declare.',
      note: `${COUNTED} An editor’s words in a review of a book you sent are a person’s, and not counted.`,
    }
  // The rounded share decides the wording too, so 49.5% already counts as most of the work. It can
  // be 0 here, and the answer is still Yes because at least some words were generated.
  const share = aiWordShare(disclosure)
  return {
    headline: `AI wrote ${figure(generated)} of ${words} (${share}%), on ${pagesSaid(byPage.length)}.`,
    answer: `Amazon’s AI question, for the text: Yes, AI-generated text in ${share >= 50 ? 'most of the work' : 'some sections'}. Amazon then asks how much you edited it; that is yours to say. Amazon counts text an AI created even when you edited it heavily afterwards, so the count never goes down.`,
    note: `${COUNTED} Not counted: cuts and rearrangements of your own words, advice, marks, reviews and production notes.`,
  }
}
