// The questions about a book's guide for AI apps: from App Settings, and once by itself where such an app is at work.

import {
  addAiGuide,
  aiAppTraces,
  aiGuideState,
  markOffered,
  offeredAlready,
  removeAiGuide,
} from '../../core/ai/aiGuide'
import { type ProjectRecord, titleOf } from '../../shared/book/project'
import { confirmed, tell } from '../book/dialogs'
import type { Host } from '../host'

/**
 * Counted from the last change of the open book, as each change starts the wait again.
 */
const OFFER_AFTER_MS = 1500
const OWN_GUIDE_STAYS = 'Your own guide stays.'

/** The open book as it is now. Refuses once another has taken its place. */
type PinnedBook = () => ProjectRecord

/**
 * `book()` is called anew at every step, because another book may be opened while the dialog
 * waits. It then throws, and the other book's folder is not touched.
 */
async function askToRemove(host: Host, book: PinnedBook): Promise<void> {
  const yes = await confirmed(host, {
    message: `Remove the instructions for AI apps from “${titleOf(book())}”?`,
    detail:
      'AGENTS.md and CLAUDE.md, as Folvane wrote them, go to the Trash. A file of that name you wrote yourself stays. Your pages are not touched.',
    buttons: ['Remove Guide', 'Cancel'],
  })
  if (!yes) return
  await removeAiGuide(book(), (path) => host.shell.trash(path))
  // Read after the removal, so `theirs` names just the author's files that stayed behind.
  const { theirs } = await aiGuideState(book())
  if (theirs.length === 0) return
  // For one file the sentence reads “AGENTS.md is yours, … so it was left”, for two “AGENTS.md and
  // CLAUDE.md are yours, … so they were left”.
  const [are, were] = theirs.length === 1 ? ['is', 'it was'] : ['are', 'they were']
  const detail = `${theirs.join(' and ')} ${are} yours, not Folvane's, so ${were} left in the book's folder.`
  await tell(host, OWN_GUIDE_STAYS, detail)
}

async function askToAdd(host: Host, book: PinnedBook): Promise<void> {
  const yes = await confirmed(host, {
    message: `Add instructions for AI apps to “${titleOf(book())}”?`,
    detail:
      "For an AI app that works in the book's folder (Claude Code, Codex, Cursor and the like). Folvane writes two small files into the folder, AGENTS.md and CLAUDE.md, that tell it what the folder is, to leave your private pages alone unless you ask, and to suggest changes for you to accept rather than write into your pages. That keeps every AI change visible and counted as AI-assisted. They are not pages of your book, and are never published. Settings > App Settings > AI takes them away again.",
    buttons: ['Add Guide', 'Cancel'],
  })
  if (!yes) return
  // Holds the names of the files that were written. It is empty when the author has both already,
  // and the message then says only that the own guide stays.
  const written = (await addAiGuide(book())).join(' and ')
  const { theirs } = await aiGuideState(book())
  if (theirs.length === 0) return
  const [are, them] = theirs.length === 1 ? ['is', 'it'] : ['are', 'them']
  const detail = `${theirs.join(' and ')} ${are} yours already, so Folvane did not write over ${them}.`
  if (written) await tell(host, 'The guide is added, beside your own.', `${detail} It wrote ${written}.`)
  else await tell(host, OWN_GUIDE_STAYS, detail)
}

/** Records only an answer, so that the offer can still come once traces appear. */
async function offerAiGuide(host: Host): Promise<void> {
  const project = host.book.get()
  if (!project || project.journalOnly || project.handoff || project.house) return
  const { folder } = project
  // The folder is searched for traces only while there is no recorded answer.
  const traces = (await offeredAlready(folder)) ? [] : await aiAppTraces(folder)
  if (traces.length === 0) return
  const { ours, theirs } = await aiGuideState(project)
  // The book and the window are looked at again because the disk was read in between. Leaving here
  // records nothing, so the next opening can still bring the offer.
  if (ours || theirs.length > 0 || host.book.get()?.folder !== folder || !host.window.get()) return
  const yes = await confirmed(host, {
    message: `An AI app seems to work in “${titleOf(project)}”’s folder.`,
    detail: `Folvane found ${traces.join(', ')} there. An AI app that opens the folder (Claude Code, Codex, Cursor and the like) can change your pages directly, and then Folvane cannot tell its words from yours. Folvane can add two small files, AGENTS.md and CLAUDE.md, asking it to suggest changes for you to accept instead, so every AI change stays visible and counted as AI-assisted. Asked once; Settings > App Settings > AI has it at any time.`,
    buttons: ['Add Instructions', 'Not Now'],
  })
  if (yes) await addAiGuide(project)
  // Comes last: if adding the files fails, no answer is on record and the question can return.
  await markOffered(folder, yes ? 'added' : 'not-now')
}

export function registerAiGuide(host: Host): void {
  const { book, handle } = host
  let offer: NodeJS.Timeout | undefined

  // Null stands for no open book and also for a `journalOnly` one, which has no guide to change.
  async function stateNow() {
    const project = book.get()
    return project && !project.journalOnly ? aiGuideState(project) : null
  }

  handle('aiGuideState', stateNow)

  handle('aiGuideChange', async () => {
    // Pinned before the first wait, so that the question is about the book that was open when the
    // call came.
    const pinned = book.get() && book.pin()
    const state = await stateNow()
    if (pinned && state) await (state.ours ? askToRemove : askToAdd)(host, pinned)
    // Read again whatever was answered, so the window gets the true state after a cancel too, or
    // null if the book was closed meanwhile.
    return stateNow()
  })

  // Clearing first keeps a book that was closed or replaced within the delay from being asked
  // about. On closing, `project` is empty and no new timer is set.
  book.onChange((project) => {
    clearTimeout(offer)
    // Nothing waits for the offer, so a failure has to be caught here or it would be an unhandled
    // rejection.
    const offerNow = () => offerAiGuide(host).catch((failure) => console.error('ai guide offer:', failure))
    offer = project && setTimeout(offerNow, OFFER_AFTER_MS)
  })
}
