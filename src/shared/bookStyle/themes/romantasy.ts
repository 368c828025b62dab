/*
 * Defines the romantasy theme: capital titles over an ornament, set by the base and adjusted look
 * by look. Most looks differ from the base only in the title font, which they name in their
 * changes. The resulting styles are complete, so nothing refers back to the base once the module
 * has loaded.
 */
import { fontValue } from '../../fonts/fontList'
import { looksOn, type Theme } from './theme'

/**
 * Source Sans 3 switches headingOrnament off again, so a change to the ornament here does not
 * reach that look. The other looks, the retired one included, follow the base.
 */
const looks = looksOn({
  theme: 'romantasy',
  headingBold: false,
  headingCase: 'uppercase',
  headingSize: 'large',
  headingOrnament: true,
  chapterDrop: 2,
})

/**
 * The Cormorant look names no headingFont and keeps the default, while the others must name
 * theirs. Sizes are compared as text, so '13pt' has to be spelled exactly as it is stored in a
 * book.
 */
export const romantasy: Theme = {
  id: 'romantasy',
  label: 'Romantasy',
  tab: 'Romantasy',
  cover: {
    background: '#3b1f4a',
    ink: '#f3e6e0',
    accent: '#e0a3a3',
    font: fontValue('Cormorant Garamond'),
    line: 'romance · fantasy',
    bold: false,
  },
  note: 'Titles in spaced capitals over a small ornament, a bookish text, lines a little open',
  tip: 'A map or a family tree goes in as a picture (Insert > Picture) on a page of its own before the first chapter.',
  looks: looks([
    {
      id: 'romantasy',
      label: 'EB Garamond, Cormorant Garamond titles',
      note: '12 pt. The classic book face under tall, elegant titles',
      fontFamily: fontValue('EB Garamond'),
      fontSize: '12pt',
      changes: { headingFont: fontValue('Cormorant Garamond') },
    },
    {
      id: 'romantasy-cormorant',
      label: 'Cormorant Garamond throughout',
      note: '13 pt. Delicate and old-world; sets small, so a size up',
      fontFamily: fontValue('Cormorant Garamond'),
      fontSize: '13pt',
    },
    {
      id: 'romantasy-mulish',
      label: 'Mulish, Cormorant Garamond titles',
      note: '10.5 pt, sans serif. A soft modern text under the same elegant titles',
      fontFamily: fontValue('Mulish'),
      fontSize: '10.5pt',
      changes: { headingFont: fontValue('Cormorant Garamond') },
    },
    {
      id: 'romantasy-source-sans',
      label: 'Source Sans 3, Josefin Sans titles',
      note: '11 pt, sans serif. Clean text; stylish titles in spaced capitals',
      fontFamily: fontValue('Source Sans 3'),
      fontSize: '11pt',
      changes: { headingFont: fontValue('Josefin Sans'), headingOrnament: false },
    },
  ]),
  retired: looks([
    {
      id: 'romantasy-crimson',
      label: 'Crimson Pro, Cormorant Garamond titles',
      note: '12 pt. Caslon-like and very readable, the same titles',
      fontFamily: fontValue('Crimson Pro'),
      fontSize: '12pt',
      changes: { headingFont: fontValue('Cormorant Garamond') },
    },
  ]),
}
