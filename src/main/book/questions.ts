// What the author is asked before a command changes many pages or takes one away.

import type { RenumberPlan } from '../../core/book/pages/renumbering'
import { pageNameOf } from '../../shared/book/names'
import { type AutoNumberPlan, numberingAfter } from '../../shared/book/numbering/autoNumbers'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { chapterLabel, numbersOn } from '../../shared/bookStyle/chapterNumbers'
import type { ChangesFrom } from '../../shared/exchange/reviewCopy'
import { countText } from '../../shared/values'
import type { Question } from './dialogs'

const MAX_LISTED = 12

/**
 * With the usual limit, 15 lines become the first 12 and `…and 3 more`, while exactly 12 are shown
 * whole.
 */
function listed(lines: string[], most = MAX_LISTED): string {
  const more = lines.length - most
  return (more > 0 ? [...lines.slice(0, most), `…and ${more} more`] : lines).join('\n')
}

/**
 * False and empty texts drop out, so a caller may write `condition && text`, and an empty list
 * leaves no blank gap.
 */
function paragraphs(...texts: (string | false)[]): string {
  return texts.filter(Boolean).join('\n\n')
}

export function renumberQuestion({ changes, numbered, unnumbered }: RenumberPlan): Question {
  // A chapter can keep its name and still need a new heading. Then `from` equals `to`, and an
  // arrow between equal names would say nothing, so the line gives the new number instead.
  const lines = changes.map(({ from, to, number }) =>
    from === to ? `${from}: heading becomes ${number}` : `${from} → ${to}`,
  )
  // Starts with a space because it is joined straight onto the sentence before it. With no
  // unnumbered chapters it is built but not used, so zero needs no wording of its own.
  const leftAlone =
    unnumbered === 1
      ? ' 1 chapter has no number and is left alone.'
      : ` ${unnumbered} chapters have no number and are left alone.`
  return {
    message: `Renumber ${changes.length} of the ${numbered} numbered chapters, in the order of the sidebar?`,
    detail: paragraphs(
      listed(lines),
      `Names and the headings inside the pages both change; the old headings can be brought back from History.${unnumbered > 0 ? leftAlone : ''}`,
    ),
    buttons: ['Renumber', 'Cancel'],
  }
}

export function titleQuestion(names: string[]): Question {
  // Decides between singular and plural in the message, the detail and the buttons alike, which
  // must agree.
  const one = names.length === 1
  return {
    message: one
      ? 'One chapter has no title on the page. Write its name in as its title?'
      : `${names.length} chapters have no title on the page. Write each one’s name in as its title?`,
    detail: paragraphs(
      `With chapter numbers on, the book drew ${one ? 'its number' : 'their numbers'} where a title would be. Turned off, ${one ? 'it' : 'these'} would open with no title:`,
      listed(names),
      'Each page goes to History first. Rename a chapter in the sidebar later and its title follows.',
    ),
    buttons: one ? ['Write Its Name In', 'Leave It Untitled'] : ['Write Their Names In', 'Leave Them Untitled'],
  }
}

export function autoNumberQuestion(plan: AutoNumberPlan, project: ProjectRecord): Question {
  const { changes, numbered, unnumbered } = plan
  const byPlace = `the ${numbered} chapters by their place in the book?`
  const withoutNumber = unnumbered.length === 1 ? 'One chapter carries' : `${unnumbered.length} chapters carry`
  // A file that `bookPage` does not find is listed by its path.
  const names = unnumbered.map((file) => bookPage(project, file)?.name ?? file).join(', ')
  // The first two labels in the style as it will be after the plan, not as it is now. They are
  // shown only if the book has its numbers turned off at present.
  const sample = [1, 2].map((n) => chapterLabel(n, numberingAfter(plan, project.style)))
  const willRead = numbersOn(project.style)
    ? ''
    : ` The numbers will read ${sample.join(', ')}…; Book Settings > Titles changes how.`
  // Without typed numbers to take out, the question is only about numbering, and both the list and
  // the line about History fall away through `paragraphs`.
  return {
    message:
      changes.length > 0
        ? `Take the typed numbers out of ${countText(changes.length, 'chapter')}, and number ${byPlace}`
        : `Number ${byPlace}`,
    detail: paragraphs(
      listed(changes.map(({ said }) => said)),
      unnumbered.length > 0 &&
        `${withoutNumber} no number now and will take none: ${names}. (A chapter’s … menu changes that.)`,
      `From now on the app works out each chapter’s number: move a chapter and the numbers follow. The titles stay as you typed them.${willRead}`,
      changes.length > 0 && 'Each page that changes goes to History first.',
    ),
    buttons: ['Number Automatically', 'Cancel'],
  }
}

export function structureQuestion(editor: string, changes: string[], from: ChangesFrom): Question {
  // An empty editor name becomes `Your editor`. The list may run longer here than elsewhere: 16
  // changes show 14 and `…and 2 more`.
  return {
    message: `${editor || 'Your editor'} changed how the chapters are arranged. Make the same changes in your book?`,
    detail: paragraphs(
      listed(changes, 14),
      `Not a word of any page changes: only where the chapters stand and how they are numbered. “Not Now” leaves your book as it is; the ${from.noun}’s letter lists these changes, and opening the review again asks again.`,
    ),
    buttons: ['Make These Changes', 'Not Now'],
  }
}

/** Names the page as its file, which is what she will look for in the Trash, and not by the number it has now. */
export function trashQuestion(file: string): Question {
  // The one question here that presets a button: index 1 is Cancel, so accepting the preset leaves
  // the page where it is.
  return {
    kind: 'warning',
    message: `Move “${pageNameOf(file)}” to the Trash?`,
    detail: 'You can get it back from the Trash. Its snapshot history stays in the book folder.',
    buttons: ['Move to Trash', 'Cancel'],
    defaultButton: 1,
  }
}
