// Words that come from another page bring the marks of their footnotes, and what these say.

import type { Node } from '@tiptap/pm/model'
import type { Transform } from '@tiptap/pm/transform'
import { footnotesIn, marksIn, withMarks } from '../../../../shared/pageHtml/footnotes'
import { cached } from '../../../../shared/values'
import { is, isEmptyTextblock } from '../../model/nodeQueries'
import type { CutPage } from './movedWords'

const footnotesOf = (doc: Node) => doc.children.flatMap(({ attrs }) => footnotesIn(attrs.raw ?? ''))

function remarked(doc: Node, marks: ReadonlyMap<string, string>, schema = doc.type.schema): Node {
  if (marks.size === 0) return doc.type.schema === schema ? doc : schema.nodeFromJSON(doc.toJSON())
  const markFor = (mark: string) => marks.get(mark)
  const json = JSON.stringify(doc, (key, value) => (key === 'raw' ? withMarks(value, markFor) : value))
  return schema.nodeFromJSON(JSON.parse(json))
}

/** A page on which the footnotes that came have the marks that an editor has given them there. */
export function withMarksOf(returned: Node, made: Node): Node {
  const his = footnotesOf(returned)
  const came = footnotesOf(made).filter(({ mark }) => his.every((footnote) => footnote.mark !== mark))
  const same = came.flatMap(({ mark, words }) => {
    const footnote = his.find((footnote) => footnote.words === words)
    return footnote ? [[mark, footnote.mark] as const] : []
  })
  return remarked(made, new Map(same))
}

/** `page` is the one to which the words come. */
export function arrivingFootnotes(page: Node) {
  const { schema } = page.type
  const texts = new Map<string, string>()
  let taken: Set<string> | undefined
  /** Its own, or another if that stands for something else here. */
  const markHere = cached((footnote: string): string => {
    taken ??= new Set(marksIn(JSON.stringify(page)))
    const [own = ''] = marksIn(footnote)
    let mark = own
    for (let number = 1; taken.has(mark); number++) mark = `[^${number}]`
    taken.add(mark)
    texts.set(mark, mark + footnote.slice(own.length))
    return mark
  })

  return {
    /** Another page in the schema of this one, with the marks that its footnotes have here. */
    asHere({ doc, cuts }: CutPage): CutPage {
      const going = new Set<string>()
      for (const { from, to } of cuts)
        doc.nodesBetween(from, to, (node) => void (is(node, 'rawInline') && going.add(node.attrs.raw)))
      const footnotes = going.size > 0 ? footnotesOf(doc).filter(({ mark }) => going.has(mark)) : []
      const marks = new Map(footnotes.map(({ mark, written }) => [mark, markHere(written)]))
      return { doc: remarked(doc, marks, schema), cuts }
    },
    /** Puts what those say whose marks have come at the end of the page. */
    addTexts(tr: Transform): void {
      if (texts.size === 0) return
      const come = new Set<string>()
      tr.doc.descendants(({ attrs }) => void (texts.has(attrs.raw) && come.add(attrs.raw)))
      const { lastChild, content } = tr.doc
      const end = lastChild && isEmptyTextblock(lastChild) ? content.size - lastChild.nodeSize : content.size
      const blocks = [...come].map((mark) => schema.node('rawBlock', { raw: texts.get(mark) }))
      if (blocks.length > 0) tr.insert(end, blocks)
    },
  }
}
