// What an editor had changed in one version, and the author has refused, is in the next version as it was.

import { pageNameOf } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { looseText } from '../../shared/reviews/text/locate'
import { readPageText } from '../book/pages/pageStore'
import { handoffBase, readArrived, wasReturned } from './arrival'
import { type Pack, pageTextsIn } from './readPack'

/** What an editor has struck through, he has cut. */
function wordsOf(text: string, { format }: ProjectRecord): string {
  const blocks = pageBlocks(text.replace(/~~.+?~~/gs, ''), format)
  return blocks.flatMap((block) => looseText(block.text) || []).join('\n')
}

/**
 * The author's list of changed pages knows only her own changes. This adds the pages that read otherwise than in the
 * editor's earlier copy, or they would look as he had left them.
 */
export async function withRefusedChanges(pack: Pack, earlier: ProjectRecord): Promise<Pack> {
  const { handoff } = pack
  const { folder, chapters, notes } = earlier
  if (!handoff.since) return pack
  const [arrived, base] = await Promise.all([readArrived(folder), handoffBase(folder)])
  const asReturned = () =>
    Promise.all(
      [...chapters, ...notes].map(async ({ file }) => {
        // The author may have taken the name that he has given a page.
        return { files: [file, arrived?.pages?.[file]], text: await readPageText(folder, file) }
      }),
    )
  // He may have opened a version before the last, and left it at that.
  const asArrived = Object.entries(base).map(([file, text]) => ({ files: [file], text }))
  const left = (await wasReturned(folder)) ? await asReturned() : asArrived

  const { changed = [] } = handoff
  const refused = Object.entries(pageTextsIn(pack)).flatMap(([file, text]) => {
    const his = left.flatMap((page) => (page.files.includes(file) ? page.text : []))
    const isNew = his.length === 0 && base[file] === undefined
    const isAsHeLeftIt = his.some((own) => own === text || wordsOf(own, earlier) === wordsOf(text, earlier))
    if (isNew || isAsHeLeftIt || changed.some((page) => page.file === file)) return []
    return { file, name: pageNameOf(file), kind: 'changed' as const }
  })
  return { ...pack, handoff: { ...handoff, changed: [...changed, ...refused] } }
}
