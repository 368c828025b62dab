// What the buttons of a house book's bar do. Each returns the line that tells of its success.

import { allPages } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { partsSaid } from '../../shared/house/wording'
import type { Root } from '../root/store'
import { notTakenSaid, openHouseBook, tellSetAside } from './openCopy'
import { accessRequestOf, type Standing, versionsSaid } from './standing'

/**
 * Carries out the actions of an open house book: updating, checking out and in, saving a version,
 * and handling requests. What was typed is flushed before a version is sent, and the project that
 * comes back is adopted by the book session. Several actions take their parts and names from a
 * `Standing` worked out beforehand. Success is returned as a sentence for the bar, while a failure
 * rejects and is left to the caller.
 */
async function saveAll({ pageSession, unsavedWork, project }: Root): Promise<boolean> {
  // The page and the other unsaved work are flushed side by side, and both must report `ok`.
  const results = await Promise.all([pageSession.flush(), unsavedWork.flushOthers('page', project?.folder)])
  return results.every(({ ok }) => ok)
}

/**
 * Awaited before a version is sent, since the server would otherwise receive the book without the
 * latest words.
 */
async function saveFirst(root: Root): Promise<void> {
  if (!(await saveAll(root)))
    refuse('Your latest typing could not be saved, so nothing was checked in. Try again in a moment.')
}

export async function bringUpToDate(root: Root, book: string, { newer }: Standing): Promise<string> {
  await openHouseBook(root, () => root.api.houseOpen(book))
  return `Brought up to date: ${versionsSaid(newer)}.`
}

export async function checkOut(root: Root, book: string, { free }: Standing): Promise<string> {
  // Asks for the parts that were free when the standing was worked out. Someone may have taken one
  // since, so the message is built from the answer, not from the request.
  const opened = await openHouseBook(root, () => root.api.houseOpenBook(book, free))
  await tellSetAside(root, book)
  const taken = opened.editing.length > 0 ? `The ${partsSaid(opened.editing)} is checked out to you.` : ''
  // Either half may be empty, hence the trim. If both are, the last sentence is used.
  return `${taken} ${notTakenSaid(opened)}`.trim() || 'Nothing could be checked out.'
}

/** The typing may go on: the main process holds its saves back until the parts are checked out again. */
export async function saveVersion(root: Root, book: string): Promise<string> {
  await saveFirst(root)
  const { project, saved, lost, notTaken } = await root.api.houseSaveVersion(book, '')
  // Adopted before the message is put together, so the session already has the new state of the
  // checkouts when the line appears.
  root.bookSession.adoptProject(project)
  // An empty `lost` gives false and is filtered out. With nothing to report, the line says that
  // the parts are still checked out.
  const says = [
    lost.length > 0 && `The ${partsSaid(lost)} was checked out by someone else just after: it is read-only now.`,
    notTakenSaid({ notTaken }),
  ]
  return `Saved: ${versionsSaid(saved)}. ${says.filter(Boolean).join(' ') || 'Still checked out to you.'}`
}

/** Without input, since a word typed during the upload could no longer be saved. */
export function checkIn(root: Root, book: string, note: string): Promise<string> {
  return root.pageSession.withoutInput(async () => {
    await saveFirst(root)
    // `true` sends the work as a new version with its note; `returnUnchanged` passes `false` and
    // lets the parts go without one.
    const { project, saved } = await root.api.houseReturnBook(book, true, note, false)
    root.bookSession.adoptProject(project)
    return `Checked in: ${versionsSaid(saved)}. Read-only now; check it out again to carry on.`
  })
}

export function returnUnchanged(root: Root, book: string, houseName: string): Promise<string> {
  const { api, bookSession, pageSession } = root
  return pageSession.withoutInput(async () => {
    // A save that was still waiting would be refused for ever afterwards. One that fails stops nothing.
    await saveAll(root)
    const { project, letGo } = await api.houseReturnBook(book, false, '', false)
    bookSession.adoptProject(project, bookSession.state.current)
    // Pages are refreshed only if the session really holds this project now. Their files have the
    // house's text again, so the page session must be told about each one or it would go on with
    // the old words.
    if (bookSession.state.project === project)
      await Promise.all(allPages(project).map(({ file }) => pageSession.rewritten(file)))
    return `Returned: the ${partsSaid(letGo)} is as ${houseName} last had it, and free to check out.`
  })
}

export async function requestAccess({ api }: Root, book: string, standing: Standing): Promise<string> {
  // Parts held by others are asked for one at a time; a failure stops the rest, though earlier
  // requests have been made.
  const { names, parts } = accessRequestOf(standing.heldByOthers)
  for (const part of parts) await api.houseRequestAccess(book, part)
  return `Asked ${names} to check in the ${partsSaid(parts)}. You will see here when it is free.`
}

/**
 * Every open request gets the same answer and line. With two requests denied the sentence reads
 * “are told”, with one “is told”. Neither answer ends the checkout.
 */
export async function answerRequests({ api }: Root, standing: Standing, answer: 'denied' | 'message', line: string) {
  const { asking, askers, holding } = standing
  for (const { id } of asking) await api.houseAnswerRequest(id, answer, line)
  const told =
    answer === 'denied' ? `Denied: ${askers} ${asking.length > 1 ? 'are' : 'is'} told.` : `Sent to ${askers}.`
  return `${told} The ${partsSaid(holding)} stays checked out to you.`
}

export async function requestAi({ api }: Root, book: string): Promise<string> {
  await api.houseAiRequest(book)
  return 'Asked to use your AI on this book. A project manager answers; you will see it here.'
}
