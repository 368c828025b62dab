/*
 * Defines the thriller theme, whose looks share one tight layout and differ only in text font,
 * size and title font. looksOn merges the shared base with each look's changes into a full style.
 * Because the layout lives in one place, an edit there alters the offered looks and the retired
 * one together.
 */
import { fontValue } from '../../fonts/fontList'
import { looksOn, type Theme } from './theme'

/**
 * Changing a value here, such as the spacing of 1.3, also changes what matchingLook compares.
 * Books that already hold the old value would no longer be recognised as set in these looks.
 */
const looks = looksOn({
  theme: 'thriller',
  lineSpacing: 1.3,
  headingCase: 'uppercase',
  headingSize: 'large',
  chapterDrop: 1.6,
})

/**
 * The four offered looks fill slots 1 to 4. A later slot has no ready-made look and stays empty
 * until one is saved there, which is where migrateLooksToSlots puts old looks first.
 */
export const thriller: Theme = {
  id: 'thriller',
  label: 'Crime / Mystery / Thriller',
  tab: 'Thriller',
  cover: {
    background: '#15151a',
    ink: '#f4f1ea',
    accent: '#d0463a',
    font: fontValue('Oswald'),
    line: 'crime · mystery',
    caps: true,
    bold: true,
  },
  note: 'Text that reads fast; chapter numbers and titles bold, condensed, in capitals',
  tip: 'For letters, case files, texts and emails inside the story, select the words and choose a font in the toolbar’s Font box: Courier Prime (a clean typewriter), Special Elite (a worn one), or JetBrains Mono or IBM Plex Mono (screens).',
  looks: looks([
    {
      id: 'thriller',
      label: 'EB Garamond, Oswald titles',
      note: '12 pt, lines set a little closer',
      fontFamily: fontValue('EB Garamond'),
      fontSize: '12pt',
      changes: { headingFont: fontValue('Oswald') },
    },
    {
      id: 'thriller-spectral',
      label: 'Spectral, Archivo Narrow titles',
      note: '11 pt. More modern and dense: the fastest read of the three serifs',
      fontFamily: fontValue('Spectral'),
      fontSize: '11pt',
      changes: { headingFont: fontValue('Archivo Narrow') },
    },
    {
      id: 'thriller-archivo',
      label: 'Archivo, Oswald titles',
      note: '10.5 pt, sans serif. Sturdy text with punchy chapter numbers',
      fontFamily: fontValue('Archivo'),
      fontSize: '10.5pt',
      changes: { headingFont: fontValue('Oswald') },
    },
    {
      id: 'thriller-plex',
      label: 'IBM Plex Sans, Archivo Narrow titles',
      note: '10.5 pt, sans serif. Cool and precise, a procedural feel',
      fontFamily: fontValue('IBM Plex Sans'),
      fontSize: '10.5pt',
      changes: { headingFont: fontValue('Archivo Narrow') },
    },
  ]),
  retired: looks([
    {
      id: 'thriller-crimson',
      label: 'Crimson Pro, Oswald titles',
      note: '12 pt. Very readable at book sizes',
      fontFamily: fontValue('Crimson Pro'),
      fontSize: '12pt',
      changes: { headingFont: fontValue('Oswald') },
    },
  ]),
}
