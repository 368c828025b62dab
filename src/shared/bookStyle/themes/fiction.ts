/*
 * Defines the fiction theme, which is also the fallback for book types without a theme of their
 * own. The base settings go to looksOn once, and the function it returns builds both the offered
 * and the retired looks, with a look's changes winning over the base. Font, size and style
 * together are what matchingLook later compares with a book.
 */
import { fontValue } from '../../fonts/fontList'
import { looksOn, type Theme } from './theme'

/**
 * Small capitals survive only in the EB Garamond look; the others set headingCase back to
 * 'normal'.
 */
const looks = looksOn({
  theme: 'fiction',
  headingCase: 'smallcaps',
  headingBold: false,
  headingSize: 'large',
  chapterDrop: 2,
})

/**
 * The position in looks is the slot number: Crimson Pro at index 1 is shown as "Fiction #2".
 * Reordering the list renumbers the styles.
 */
export const fiction: Theme = {
  id: 'fiction',
  label: 'Fiction (Literary & General)',
  tab: 'Fiction',
  cover: {
    background: '#1e3a4c',
    ink: '#f2ebdd',
    accent: '#d8a75b',
    font: fontValue('EB Garamond'),
    line: 'literary & general',
    caps: true,
  },
  note: 'Old-style serif type, light titles set low on the page, indented and justified',
  looks: looks([
    {
      id: 'fiction',
      label: 'EB Garamond',
      note: '12 pt, titles in small capitals. The best all-round choice for a novel',
      fontFamily: fontValue('EB Garamond'),
      fontSize: '12pt',
    },
    {
      id: 'fiction-crimson',
      label: 'Crimson Pro',
      note: '12 pt, titles large and light, as you typed them. Caslon-like and very readable',
      fontFamily: fontValue('Crimson Pro'),
      fontSize: '12pt',
      changes: { headingCase: 'normal' },
    },
    {
      id: 'fiction-source-sans',
      label: 'Source Sans 3',
      note: '11 pt, sans serif. Clean and even; the usual choice when a novel goes sans',
      fontFamily: fontValue('Source Sans 3'),
      fontSize: '11pt',
      changes: { headingCase: 'normal', lineSpacing: 1.4 },
    },
    {
      id: 'fiction-work-sans',
      label: 'Work Sans',
      note: '10.5 pt, sans serif, open lines. Easy-going and contemporary',
      fontFamily: fontValue('Work Sans'),
      fontSize: '10.5pt',
      changes: { headingCase: 'normal', lineSpacing: 1.45 },
    },
  ]),
  retired: looks([
    {
      id: 'fiction-lora',
      label: 'Lora',
      note: '10.5 pt, a little more air. More contemporary, still warm and literary',
      fontFamily: fontValue('Lora'),
      fontSize: '10.5pt',
      changes: { headingCase: 'normal', lineSpacing: 1.4 },
    },
  ]),
}
