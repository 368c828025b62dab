import { asFlag, asRecord, compact, isNumber, isWhole, oneOf } from '../values'
import {
  type BookStyle,
  DEFAULT_BOOK_STYLE,
  MAX_CHAPTER_DROP,
  type SlotMark,
  STYLE_CHOICES,
  STYLE_SLOTS,
  type StyleChoices,
} from './bookStyle'
import { cleanStyles } from './roles'
import { between, cleanFont, cleanId, ownMarkPicture, ownMarkText } from './styleValues'

// Regular and bold are told by `headingBold`.
const OTHER_WEIGHTS = [100, 200, 300, 500, 600, 800, 900]

/** The fields always come in this order, so two cleaned styles are equal exactly when their JSON texts are. */
export function cleanStyle(value: unknown): BookStyle {
  const given = asRecord(value)
  const usual = DEFAULT_BOOK_STYLE
  const choice = <Field extends keyof StyleChoices>(field: Field) =>
    (oneOf<string>(STYLE_CHOICES[field], given[field]) ?? usual[field]) as StyleChoices[Field]

  return compact({
    paragraphs: choice('paragraphs'),
    lineSpacing: between(numeric(given.lineSpacing), 1, 2.5) ?? usual.lineSpacing,
    justify: asFlag(given.justify) ?? usual.justify,
    hyphenate: asFlag(given.hyphenate) ?? usual.hyphenate,
    headingFont: cleanFont(given.headingFont),
    headingAlign: choice('headingAlign'),
    headingSize: choice('headingSize'),
    headingCase: choice('headingCase'),
    headingBold: asFlag(given.headingBold) ?? usual.headingBold,
    headingWeight: oneOf(OTHER_WEIGHTS, given.headingWeight),
    headingOrnament: asFlag(given.headingOrnament) ?? usual.headingOrnament,
    sectionCaps: asFlag(given.sectionCaps) ?? usual.sectionCaps,
    titleSize: choice('titleSize'),
    theme: cleanId(given.theme),
    workbook: asFlag(given.workbook) ?? usual.workbook,
    chapterDrop: between(numeric(given.chapterDrop), 0, MAX_CHAPTER_DROP) ?? usual.chapterDrop,
    chapterStart: choice('chapterStart'),
    runningHeads: asFlag(given.runningHeads) ?? usual.runningHeads,
    pageNumbers: asFlag(given.pageNumbers) ?? usual.pageNumbers,
    contentsSpacing: choice('contentsSpacing'),
    contentsSize: choice('contentsSize'),
    ornament: choice('ornament'),
    ornamentText: ownMarkText(given.ornamentText),
    ornamentImage: ownMarkPicture(given.ornamentImage),
    sceneBreak: choice('sceneBreak'),
    sceneBreakText: ownMarkText(given.sceneBreakText),
    sceneBreakImage: ownMarkPicture(given.sceneBreakImage),
    subtitleSize: choice('subtitleSize'),
    subtitleStyle: choice('subtitleStyle'),
    dedicationStyle: choice('dedicationStyle'),
    epigraphStyle: choice('epigraphStyle'),
    epigraphAlign: choice('epigraphAlign'),
    attributionAlign: choice('attributionAlign'),
    copyrightSize: choice('copyrightSize'),
    publisherPlace: choice('publisherPlace'),
    chapterNumbers: choice('chapterNumbers'),
    chapterNumberWords: asFlag(given.chapterNumberWords) ?? usual.chapterNumberWords,
    chapterNumberLabel: asFlag(given.chapterNumberLabel) ?? usual.chapterNumberLabel,
    chapterNumberPlace: choice('chapterNumberPlace'),
    chapterNumberStyle: oneOf(['title'] as const, given.chapterNumberStyle),
    dropCap: oneOf([2, 3] as const, given.dropCap),
    contentsBylines: oneOf([true] as const, given.contentsBylines),
    styles: cleanStyles(given.styles),
    slot: cleanSlotMark(given.slot),
  })
}

function cleanSlotMark(value: unknown): SlotMark | undefined {
  const { theme: givenTheme, n, at } = asRecord(value)
  const theme = cleanId(givenTheme)
  return theme && isWhole(n, 1, STYLE_SLOTS) && isNumber(at) ? { theme, n, at } : undefined
}

/** A form's field sends its number as a text. */
function numeric(value: unknown): unknown {
  return typeof value === 'string' && value.trim() !== '' ? Number(value) : value
}
