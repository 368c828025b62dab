import type { Node } from '@tiptap/pm/model'

/** The level-1 heading with which the page begins, if it does. */
export function firstTitleHeading(doc: Node): Node | undefined {
  const first = doc.children.find((block) => !isPassedOver(block))
  const isTitle = first?.type.name === 'heading' && first.attrs.level === 1 && /\S/.test(first.textContent)
  return isTitle ? first : undefined
}

function isPassedOver({ type, childCount }: Node): boolean {
  return type.name === 'paragraph' ? childCount === 0 : ['rawBlock', 'note', 'pageBreak'].includes(type.name)
}
