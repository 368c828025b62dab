// A field on the page shows what it stands for, and follows the Book Details.
import type { NodeView } from '@tiptap/pm/view'
import { BOOK_FIELD_LABELS, isBookField } from '../../../shared/book/details/fields'
import type { BookValues } from '../../../shared/book/details/fieldValues'
import { CLASS, fieldClass } from '../../../shared/book/markup'
import { bookFieldValues, type FieldValues } from '../bookFieldValues'
import { element } from './element'

const TITLES = new Map([
  ['contents', 'Contents: updates automatically from the chapter list'],
  ['publisherMark', 'Publisher’s mark: the seal chosen in Book Details, above the publisher’s name'],
])

/** `own` stands in for the open book's values. */
export function fieldView(name: string, own?: FieldValues): NodeView {
  const label = isBookField(name) ? BOOK_FIELD_LABELS[name] : name
  const dom = document.createElement(name === 'contents' ? 'div' : 'span')
  // By these classes the book's style finds the lines of the title page.
  dom.className = `book-field ${fieldClass(name)}`
  dom.title = TITLES.get(name) ?? `${label}: fills in automatically from Book Details`

  function draw(fields: FieldValues): void {
    const shown = name === 'contents' ? contentsList(fields) : shownValue(name, fields.values)
    dom.classList.toggle('is-empty', !shown)
    dom.replaceChildren(shown || `[${label}]`)
  }

  draw(own ?? bookFieldValues.get())
  return own ? { dom } : { dom, destroy: bookFieldValues.subscribe(draw) }
}

function shownValue(name: string, values: BookValues): string | HTMLElement | undefined {
  const value = isBookField(name) ? values[name] : undefined
  return value && name === 'publisherMark'
    ? element('img', { src: value, alt: values.publisher || 'Publisher' })
    : value
}

function contentsList({ contents }: FieldValues): HTMLElement {
  const list = element('ol', { className: CLASS.tocList })
  for (const { title, part, byline } of contents) {
    const item = list.appendChild(element('li', { className: part ? CLASS.tocPart : '', textContent: title }))
    if (byline) item.append(element('span', { className: CLASS.tocByline, textContent: byline }))
  }
  if (contents.length === 0) list.append('(chapters will be listed here)')
  return list
}
