// What another program put on a paragraph's or a heading's tag, such as a class. It goes back into the file and
// nowhere else: neither onto the screen nor into the book.

import { Extension } from '@tiptap/core'
import type { Attrs } from '@tiptap/pm/model'
import { FOREIGN } from '../../../../shared/pageHtml/htmlBlock'
import { isKnownOnBlock } from '../../../../shared/pageHtml/knownTags'

export const foreignAttributes = Extension.create({
  name: 'foreignAttributes',
  addGlobalAttributes: () => [
    {
      types: ['paragraph', 'heading'],
      attributes: { foreign: { default: null, rendered: false, keepOnSplit: false, parseHTML: unknownAttributes } },
    },
  ],
})

function unknownAttributes(element: HTMLElement): Attrs | null {
  if (!element.hasAttribute(FOREIGN)) return null
  const isUnknown = (name: string) => name !== FOREIGN && !isKnownOnBlock(element.localName, name)
  const unknownStyle = (style: string) =>
    style
      .split(';')
      .map((declaration) => declaration.trim())
      .filter((declaration) => declaration && isUnknown(`:${declaration.split(':')[0]?.trim().toLowerCase()}`))
      .join('; ')
  const unknown = [...element.attributes]
    .map(({ name, value }) => [name, name === 'style' ? unknownStyle(value) : value] as const)
    .filter(([name, value]) => (name === 'style' ? value : isUnknown(name)))
  return unknown.length > 0 ? Object.fromEntries(unknown) : null
}

export function withForeignAttributes(own: Attrs, foreign: Attrs | undefined): Attrs {
  if (!foreign) return own
  return { ...foreign, ...own, style: [own.style, foreign.style].filter(Boolean).join('; ') || null }
}
