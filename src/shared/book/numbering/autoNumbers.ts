// Going over from numbers that the author typed to numbers that the book works out.

import { chapterLabel, type Numbering, numbersOn } from '../../bookStyle/chapterNumbers'
import { firstH1 } from '../text/headings'
import {
  type NumberForm,
  type TextNumberRemoval,
  type TypedForm,
  withoutNameNumber,
  withoutTextNumber,
} from './typedNumbers'

/** When this share of the chapters begins with a number, "3 Wishes" is taken for chapter three too. */
const HABIT = 0.6

/** Only texts change: names keep what the author typed. */
export interface AutoNumberChange {
  file: string
  /** The chapter's shown name. */
  from: string
  text: string
  /** One line that tells the author the change. */
  said: string
}

export interface AutoNumberPlan extends TypedForm {
  changes: AutoNumberChange[]
  /** The files of the chapters that will take no number. */
  unnumbered: string[]
  numbered: number
  /** How many chapters carry a typed number that counts. */
  typed: number
}

/** How most of these numbers were typed. */
export function usualForm(forms: readonly TypedForm[]): TypedForm {
  const lead = (is: keyof TypedForm) => 2 * forms.filter((form) => form[is]).length - forms.length
  return { roman: lead('roman') > 0, word: lead('word') >= 0, spelled: lead('spelled') > 0 }
}

/** A book that does not number its chapters yet will write the numbers as they were typed. */
export function numberingAfter({ roman, word, spelled }: TypedForm, now: Numbering): Numbering {
  if (numbersOn(now)) return now
  return {
    chapterNumbers: roman ? 'roman' : 'number',
    chapterNumberLabel: word,
    chapterNumberWords: spelled || now.chapterNumberWords,
  }
}

function removalSaid({ alone, text }: TextNumberRemoval): string {
  return alone ? 'its number line is taken out of the text' : `its heading becomes “${firstH1(text)?.heading ?? ''}”`
}

export function planAutoNumbers(chapters: readonly { file: string; name: string; text: string }[]): AutoNumberPlan {
  const found = chapters.map(({ file, name, text }) => ({
    file,
    name,
    inName: withoutNameNumber(name),
    inText: withoutTextNumber(text),
  }))
  const numbersAreHabit = found.filter(({ inName, inText }) => inName || inText).length / found.length >= HABIT
  // Where the texts carry the numbers, a number in a name only keeps the files in order.
  const textsDecide = found.filter(({ inText }) => inText).length / found.length >= HABIT
  // A chapter may be called "Seven", whatever orders the files.
  const counts = ({ sure, spelled }: NumberForm) => sure || (spelled ? textsDecide : numbersAreHabit)

  const changes: AutoNumberChange[] = []
  const forms: NumberForm[] = []
  const without: string[] = []
  for (const { file, name, inName, inText } of found) {
    if (inText && counts(inText)) {
      forms.push(inText)
      changes.push({ file, from: name, text: inText.text, said: `${name}: ${removalSaid(inText)}` })
    } else if (inName && counts(inName) && !textsDecide) forms.push(inName)
    else without.push(file)
  }

  const unnumbered = forms.length > 0 ? without : []
  return {
    changes,
    unnumbered,
    numbered: chapters.length - unnumbered.length,
    typed: forms.length,
    ...usualForm(forms),
  }
}

export function numberingSaid(numbering: Numbering): string {
  if (!numbersOn(numbering)) return 'Chapter numbers: none of the app’s own (the chapters carry what is typed in them)'
  const labels = [1, 2, 3].map((n) => chapterLabel(n, numbering))
  return `Chapter numbers: the app’s own, by each chapter’s place in the book (${labels.join(', ')}…)`
}
