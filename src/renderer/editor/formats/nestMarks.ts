import type { Mark, Node } from '@tiptap/pm/model'

/** The nodes from `from` up to `to` carry the mark. */
export interface Stretch {
  mark: Mark
  from: number
  to: number
}

export interface MarkWriter {
  /** The marks of the node that are written. Of two that reach equally far, the earlier is the outer one. */
  marksOf(node: Node): readonly Mark[]
  /** Marks of this type go round all others, however far they reach. */
  outermost?: string
  /** `opensMark`: an opening marker stands right before the node. */
  node(node: Node, index: number, opensMark: boolean): string
  stretch(stretch: Stretch, inside: string): string
}

/** Writes inline nodes with their marks nested: the mark that reaches furthest opens first. */
export function nestMarks(nodes: readonly Node[], writer: MarkWriter): string {
  const marks = nodes.map(writer.marksOf)
  const hasOutermost = (index: number) => marks[index]?.some((mark) => mark.type.name === writer.outermost)

  function widestAt(from: number, end: number, open: readonly Mark[]): Stretch | undefined {
    let widest: Stretch | undefined
    for (const mark of marks[from] ?? []) {
      if (mark.isInSet(open)) continue
      const isOutermost = mark.type.name === writer.outermost
      const reaches = (index: number) =>
        mark.isInSet(marks[index] ?? []) && (isOutermost || hasOutermost(index) === hasOutermost(from))
      let to = from + 1
      while (to < end && reaches(to)) to++
      if (isOutermost) return { mark, from, to }
      if (!widest || to > widest.to) widest = { mark, from, to }
    }
    return widest
  }

  function write(start: number, end: number, open: readonly Mark[]): string {
    let text = ''
    for (let index = start, node = nodes[index]; node && index < end; node = nodes[index]) {
      const stretch = widestAt(index, end, open)
      text += stretch
        ? writer.stretch(stretch, write(index, stretch.to, [...open, stretch.mark]))
        : writer.node(node, index, index === start && open.length > 0)
      index = stretch?.to ?? index + 1
    }
    return text
  }

  return write(0, nodes.length, [])
}

/** The node's marks of these types, in this order. */
export function marksInOrder(node: Node, types: readonly string[]): readonly Mark[] {
  if (node.marks.length === 0) return node.marks
  const rank = (mark: Mark) => types.indexOf(mark.type.name)
  return node.marks.filter((mark) => rank(mark) >= 0).sort((a, b) => rank(a) - rank(b))
}
