// Going over from numbers that the author typed to numbers that the book works out.

import { chapterLabel, type Numbering, numbersOn } from '../../bookStyle/chapterNumbers'
import { firstH1 } from '../text/headings'
import { type NumberForm, type TextNumberRemoval, withoutNameNumber, withoutTextNumber } from './typedNumbers'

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

export interface AutoNumberPlan {
  changes: AutoNumberChange[]
  /** The files of the chapters that will take no number. */
  unnumbered: string[]
  numbered: number
  /** How many chapters carry a typed number that counts. */
  typed: number
  roman: boolean
  /** The numbers will carry the label "Chapter". */
  word: boolean
  /** They will be spelled out. */
  spelled?: true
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
  const counts = (form?: NumberForm) => form?.sure || numbersAreHabit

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
    roman: forms.filter(({ roman }) => roman).length > forms.length / 2,
    word: forms.filter(({ word }) => word).length >= forms.length / 2,
    ...(forms.filter(({ spelled }) => spelled).length > forms.length / 2 && { spelled: true }),
  }
}

export function numberingSaid(numbering: Numbering): string {
  if (!numbersOn(numbering)) return 'Chapter numbers: none of the app’s own (the chapters carry what is typed in them)'
  const labels = [1, 2, 3].map((n) => chapterLabel(n, numbering))
  return `Chapter numbers: the app’s own, by each chapter’s place in the book (${labels.join(', ')}…)`
}
