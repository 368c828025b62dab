/*
 * Makes one well-filled book style and passes it through `cleanStyle`, so tests get it in the form
 * that function returns. The overrides are built from `STYLES`, so a role added there gets one
 * without a change here.
 */
import { cleanStyle } from '../../src/shared/bookStyle/cleanStyle'
import { STYLES } from '../../src/shared/bookStyle/roles'

/**
 * The same object serves each role. `bold` and `italic` are false and not left out, since an
 * explicit no is something other than no override.
 */
const override = {
  font: 'Overridden',
  size: 3,
  bold: false,
  italic: false,
  caps: 'smallcaps',
  align: 'justify',
  before: 2,
  after: 4,
}

/** A style that departs from the default wherever it can, with an override for every role. */
export const BUSY_STYLE = cleanStyle({
  paragraphs: 'spaced',
  lineSpacing: 1.5,
  justify: false,
  hyphenate: true,
  headingFont: "'Oswald', sans-serif",
  headingAlign: 'right',
  headingSize: 'large',
  headingCase: 'uppercase',
  headingWeight: 300,
  headingOrnament: true,
  sectionCaps: true,
  titleSize: 'xlarge',
  workbook: true,
  contentsSpacing: 'open',
  contentsSize: 'small',
  subtitleSize: 'large',
  subtitleStyle: 'smallcaps',
  dedicationStyle: 'plain',
  epigraphStyle: 'plain',
  epigraphAlign: 'left',
  attributionAlign: 'center',
  copyrightSize: 'text',
  publisherPlace: 'foot',
  chapterNumbers: 'roman',
  dropCap: 3,
  styles: Object.fromEntries(STYLES.map(({ id }) => [id, override])),
})
