// What a kind of paragraph looks like without the author's overrides. The browser is asked, because the answer is
// spread over the whole cascade of the book's stylesheets.
import { CLASS } from '../../shared/book/markup'
import { ALIGNMENTS } from '../../shared/bookStyle/alignments'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { type RoleId, type RoleStyle, STYLES } from '../../shared/bookStyle/roles'
import { twoDecimals } from '../../shared/bookStyle/styleValues'
import { BASE_CSS } from '../../shared/bookStyleCss/baseCss'
import { bookStyleCss } from '../../shared/bookStyleCss/bookStyleCss'
import { FONT_OPTIONS } from '../../shared/fonts/fontGroups'
import { closedFontList, FONT_STACKS, firstFamily, firstName } from '../../shared/fonts/fontList'
import { oneOf } from '../../shared/values'

/**
 * The type size in pixels that the probe starts from. Sizes are reported as multiples of it: a
 * computed 30px gives 1.5.
 */
const PROBE_TYPE_SIZE = 20

/**
 * Splits at every comma, so a selector in the list must not hold one inside brackets or quotes.
 */
const lastSelector = (list: string) => list.split(',').at(-1)?.trim() ?? ''

/**
 * Builds an element from a tag, classes and attributes, with `div` if no tag is named:
 * `p.a[b="c"]` becomes a `p` with class `a` and attribute `b` set to `c`. Other parts, such as ids
 * and pseudo-classes, are ignored.
 */
function elementFor(compound: string): HTMLElement {
  const element = document.createElement(/^[a-z][a-z\d]*/i.exec(compound)?.[0] ?? 'div')
  for (const [, name = ''] of compound.matchAll(/\.([\w-]+)/g)) element.classList.add(name)
  for (const [, name = '', value = ''] of compound.matchAll(/\[([\w-]+)(?:="([^"]*)")?\]/g)) {
    // `[data-role="author"][data-role]` must keep its value.
    if (!element.hasAttribute(name)) element.setAttribute(name, value)
  }
  return element
}

/** Nested elements that match the last selector of the list. */
function sampleElementFor(selectors: string): { outer: HTMLElement; inner: HTMLElement } {
  // Each part between spaces becomes one level, so only descendant selectors fit. With a single
  // part, `inner` and `outer` are the same element.
  const [first = '', ...rest] = lastSelector(selectors).split(/\s+/)
  const outer = elementFor(first)
  const inner = rest.reduce((parent, compound) => parent.appendChild(elementFor(compound)), outer)
  inner.textContent = 'Sample'
  return { outer, inner }
}

/**
 * `text` supplies the lettering and alignment, `box` the space above and below, as these may sit
 * on different elements.
 */
function measure(text: CSSStyleDeclaration, box: CSSStyleDeclaration): Required<RoleStyle> {
  const family = firstName(text.fontFamily)
  const typeSize = Number.parseFloat(text.fontSize) || PROBE_TYPE_SIZE
  // Margins are divided by the box's own type size, not the text's: 30px on a box of 20px gives
  // 1.5. A length that is not a number counts as 0.
  const inEm = (length: string) =>
    twoDecimals((Number.parseFloat(length) || 0) / (Number.parseFloat(box.fontSize) || typeSize))
  const smallCaps = text.fontVariantCaps === 'small-caps'
  return {
    font: FONT_OPTIONS.find(({ value }) => firstFamily(value) === family)?.label ?? family,
    size: twoDecimals(typeSize / PROBE_TYPE_SIZE),
    bold: Number(text.fontWeight) >= 600,
    italic: /^(italic|oblique)/.test(text.fontStyle),
    caps: text.textTransform === 'uppercase' ? 'uppercase' : smallCaps ? 'smallcaps' : 'normal',
    align: oneOf(ALIGNMENTS, text.textAlign) ?? 'left',
    before: inEm(box.marginTop),
    after: inEm(box.marginBottom),
  }
}

/** `font` is a label here, not a font list. */
export function roleDefaultsFor(style: BookStyle, fontFamily: string, id: RoleId): Required<RoleStyle> | undefined {
  const role = STYLES.find((role) => role.id === id)
  if (!role) return undefined
  const probe = document.createElement('div')
  probe.style.cssText = `position: absolute; left: -10000px; top: 0; width: 400px; visibility: hidden; font-size: ${PROBE_TYPE_SIZE}px`
  probe.style.fontFamily = closedFontList(fontFamily) || FONT_STACKS.georgia
  // The page and the printed book justify their text outside the e-book's stylesheet.
  probe.style.textAlign = style.justify ? 'justify' : 'start'
  const sheet = document.createElement('style')
  // This role's own override is blanked, while those of other roles stay in force.
  sheet.textContent = BASE_CSS + bookStyleCss({ ...style, styles: { ...style.styles, [id]: undefined } }, 'ebook')
  const chapter = elementFor(`section.${CLASS.chapter}`)
  const { outer, inner } = sampleElementFor(role.text)
  chapter.append(outer)
  probe.attachShadow({ mode: 'open' }).append(sheet, chapter)
  // The probe must be in the document, since detached elements have no computed style.
  document.body.append(probe)
  try {
    // Measured before `finally` removes the probe, because computed styles are live and would be
    // empty afterwards. Space is read from `outer` if the role's box selector matches it, else
    // from `inner`.
    return measure(getComputedStyle(inner), getComputedStyle(outer.matches(lastSelector(role.box)) ? outer : inner))
  } finally {
    probe.remove()
  }
}
