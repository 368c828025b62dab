// How the blocks look on screen whose HTML form holds only their text from the file.

import { CLASS } from '../../../shared/book/markup'
import { CAPTION_LINE_BREAK, parseIllustration } from '../../../shared/book/text/illustrations'
import { classicTableHtml } from '../formats/classic/classicTableHtml'
import { illustrationPath, illustrationUrl } from '../pictureAddresses'
import { element } from './element'

export function illustrationView(raw: string): HTMLElement {
  const { file, caption, full, width = full ? 100 : undefined } = parseIllustration(raw)
  const picture = element('img', { src: illustrationUrl(file), alt: caption || file })
  if (width) picture.style.width = `${width}%`
  picture.onerror = () => {
    const textContent = `Picture not found: ${illustrationPath(file)}`
    picture.replaceWith(element('div', { className: 'book-illus-missing', textContent }))
  }
  const figure = element('figure', { className: CLASS.illustration })
  figure.append(picture)
  if (caption) figure.append(element('figcaption', { textContent: caption.replaceAll(CAPTION_LINE_BREAK, '\n') }))
  return figure
}

export function classicTableView(raw: string): HTMLElement {
  return element('div', { className: 'classic-table', innerHTML: classicTableHtml(raw) })
}
