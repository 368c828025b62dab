/*
 * Defines the memoir theme, with light, large titles and open lines as its base. Offered and
 * retired looks are built by the same function, but slotViews reads only the offered ones, while
 * matchingLook reads both. A look moved to the retired list is therefore still recognised in
 * books.
 */
import { fontValue } from '../../fonts/fontList'
import { looksOn, type Theme } from './theme'

/**
 * A look's changes win over these values: Work Sans ends at line spacing 1.45, the other looks
 * stay at 1.4. No headingCase is set here, so looks without one take the default.
 */
const looks = looksOn({ theme: 'memoir', lineSpacing: 1.4, headingBold: false, headingSize: 'large', chapterDrop: 1.8 })

/**
 * The first look shares the theme's id, and all look ids must stay unique over all themes.
 */
export const memoir: Theme = {
  id: 'memoir',
  label: 'Memoir',
  tab: 'Memoir',
  cover: {
    background: '#eadfcb',
    ink: '#2e1a12',
    accent: '#7c2e1e',
    font: fontValue('EB Garamond'),
    line: 'a life, remembered',
    italic: true,
  },
  note: 'Warm, humanist type; quiet centered titles; a little more air between the lines',
  tip: 'Epigraphs and quotations are set in the italic of whichever font you choose; every one of the five has a fine one.',
  looks: looks([
    {
      id: 'memoir',
      label: 'EB Garamond',
      note: '12 pt, titles large and light',
      fontFamily: fontValue('EB Garamond'),
      fontSize: '12pt',
    },
    {
      id: 'memoir-crimson',
      label: 'Crimson Pro',
      note: '12 pt, titles large and light',
      fontFamily: fontValue('Crimson Pro'),
      fontSize: '12pt',
    },
    {
      id: 'memoir-mulish',
      label: 'Mulish',
      note: '10.5 pt, sans serif. Soft and friendly; a plain-spoken voice',
      fontFamily: fontValue('Mulish'),
      fontSize: '10.5pt',
      changes: { headingCase: 'normal' },
    },
    {
      id: 'memoir-work-sans',
      label: 'Work Sans',
      note: '10.5 pt, sans serif, open lines. Contemporary and unfussy',
      fontFamily: fontValue('Work Sans'),
      fontSize: '10.5pt',
      changes: { headingCase: 'normal', lineSpacing: 1.45 },
    },
  ]),
  retired: looks([
    {
      id: 'memoir-vollkorn',
      label: 'Vollkorn',
      note: '11 pt. The most intimate of the serifs; titles in small capitals',
      fontFamily: fontValue('Vollkorn'),
      fontSize: '11pt',
      changes: { headingCase: 'smallcaps' },
    },
  ]),
}
