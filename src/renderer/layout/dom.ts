/**
 * Finds, makes and measures elements for the layout steps; the finders return plain arrays,
 * collected in full first, so a caller can change the document while it goes through them.
 */
export function all<Found extends Element = HTMLElement>(root: ParentNode, selector: string): Found[] {
  return [...root.querySelectorAll<Found>(selector)]
}

/** The text nodes that are not inside one of the `passedOver` elements. */
export function textsIn(root: Node, passedOver: string): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
    // Rejecting an element leaves out everything inside it, while skipping passes over the element
    // alone and still visits its children.
    if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT
    return node.matches(passedOver) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
  })
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}

export function block(className: string): HTMLElement {
  return Object.assign(document.createElement('div'), { className })
}

/** With its margins. */
export function outerHeight(element: Element): number {
  const { marginTop, marginBottom } = getComputedStyle(element)
  return element.getBoundingClientRect().height + Number.parseFloat(marginTop) + Number.parseFloat(marginBottom)
}
