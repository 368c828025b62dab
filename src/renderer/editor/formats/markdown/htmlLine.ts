import type { Node } from '@tiptap/pm/model'
import { escapeHtml } from '../../../../shared/escapeHtml'
import { rawInsideHtml } from '../../../../shared/pageHtml/htmlBlock'
import { type HtmlOptions, nodeHtml } from '../nodeHtml'
import { withForeignAttributes } from './foreignAttributes'

/** Of a paragraph or heading, these have signs in Markdown. */
const IN_SIGNS = ['level', 'adjoins']

/** Whether a paragraph or heading has a format for which Markdown has no signs. Left is one too: books are justified. */
export function needsHtml({ type, attrs }: Node): boolean {
  const formats = Object.entries(type.spec.attrs ?? {}).filter(([name]) => !IN_SIGNS.includes(name))
  return formats.some(([name, { default: plain }]) => attrs[name] !== plain)
}

const AS_WRITTEN: HtmlOptions = {
  attrs: (_, own, source) => withForeignAttributes(own, source?.attrs.foreign),
  render: (node) => {
    if (node.type.name === 'rawInline') return rawInsideHtml(node.attrs.raw)
    // Typed text that looks like a footnote's mark has to stay text.
    return node.text && escapeHtml(node.text).replaceAll('[^', '&#91;^')
  },
}

/** The block as HTML on one line: programs that go through a page line by line take it as one unit. */
export function htmlLine(block: Node): string {
  return nodeHtml(block, AS_WRITTEN).replace(/\r?\n/g, '&#10;')
}
