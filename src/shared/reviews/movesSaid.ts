// Where a change takes its words, or has them from. Without that, a move looks like a cut at one place and new words at another.

import type { ProjectRecord } from '../book/project'
import { shownNames } from '../bookStyle/chapterNumbers'
import { groupBy, listText } from '../values'
import type { SuggestedEdit } from './review'
import { linesTaken } from './text/lines'
import { hasPhraseOf } from './text/phrases'

type Moving = Pick<SuggestedEdit, 'id' | 'file' | 'page' | 'find' | 'replace' | 'movesTo' | 'standsOn'>

/** The edits with their pages as the author knows these. */
export function withShownPages<E extends Moving>(edits: readonly E[], project: ProjectRecord | null): E[] {
  const nameOf = shownNames(project)
  return edits.map((edit) => ({
    ...edit,
    page: nameOf(edit.file ? { file: edit.file } : { name: edit.page }),
    standsOn: edit.standsOn && nameOf({ name: edit.standsOn }),
  }))
}

/** For the author, by the ids of the changes that move words. */
export function movesSaid(edits: readonly Moving[]): Map<string, string> {
  const byId = new Map(edits.map((edit) => [edit.id, edit]))
  const moves = edits.flatMap((from) =>
    (from.movesTo ?? []).flatMap((id) => {
      const to = byId.get(id)
      // Other words may have come in the place of a line that is cut where its neighbours move.
      return to && linesTaken(from).some((line) => hasPhraseOf(to.replace, line)) ? { from, to } : []
    }),
  )
  const [goings, comings] = [groupBy(moves, ({ from }) => from), groupBy(moves, ({ to }) => to)]
  const said = edits.map((edit) => {
    const placeOf = ({ page }: Moving) => (page === edit.page ? `another place on “${page}”` : `“${page}”`)
    const named = (ends: Moving[] = []) => listText([...new Set(ends.map(placeOf))])
    const to = named(goings.get(edit)?.map(({ to }) => to))
    const from = named(comings.get(edit)?.map(({ from }) => from))
    const sentences = [
      edit.standsOn && `It stands on “${edit.standsOn}” now.`,
      to && `It goes to ${to}.`,
      from && `It comes from ${from}.`,
    ]
    return [edit.id, sentences.filter(Boolean).join(' ')] as const
  })
  return new Map(said.filter(([, sentences]) => sentences))
}
