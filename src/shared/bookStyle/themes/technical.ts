/*
 * Keeps the looks of a theme that is listed only in RETIRED_THEMES, so no screen offers it but
 * matchingLook can still name it for an existing book. Its values have to stay as they are: a
 * changed font, size or spacing would no longer equal what those books hold.
 */
import { fontValue } from '../../fonts/fontList'
import { looksOn, type Theme } from './theme'

/**
 * No theme id is given, unlike in the offered themes, so the styles carry an empty one, which the
 * tests expect. A match is then found by values alone, and offered themes are searched first.
 */
const looks = looksOn({
  paragraphs: 'spaced',
  lineSpacing: 1.4,
  justify: false,
  headingAlign: 'left',
  chapterDrop: 0.8,
  chapterStart: 'next',
})

/**
 * The whole theme is retired, so its looks stay in the normal list and need no retired one.
 */
export const technical: Theme = {
  id: 'technical',
  label: 'Technical / Non-Fiction',
  tab: 'Technical',
  cover: {
    background: '#f4f6f8',
    ink: '#15324a',
    accent: '#1f6fb2',
    font: fontValue('Source Sans 3'),
    line: 'non-fiction · how-to',
    bold: true,
  },
  note: 'Clear structure: titles at the left, space between paragraphs, ragged right',
  tip: 'For code, select it and choose JetBrains Mono, IBM Plex Mono, Fira Code or Source Code Pro in the toolbar’s Font box.',
  looks: looks([
    {
      id: 'technical',
      label: 'Source Serif 4, Source Sans 3 titles',
      note: '10.5 pt. A serif made for exactly this, with its sans-serif sibling',
      fontFamily: fontValue('Source Serif 4'),
      fontSize: '10.5pt',
      changes: { headingFont: fontValue('Source Sans 3') },
    },
    {
      id: 'technical-pt',
      label: 'PT Serif, Archivo titles',
      note: '10.5 pt. Sturdy and economical, strong headers',
      fontFamily: fontValue('PT Serif'),
      fontSize: '10.5pt',
      changes: { headingFont: fontValue('Archivo') },
    },
    {
      id: 'technical-alegreya',
      label: 'Alegreya, IBM Plex Sans titles',
      note: '11.5 pt. Lively text for long reading',
      fontFamily: fontValue('Alegreya'),
      fontSize: '11.5pt',
      changes: { headingFont: fontValue('IBM Plex Sans') },
    },
    {
      id: 'technical-source-sans',
      label: 'Source Sans 3 throughout',
      note: '11 pt. Sans-serif text, now usual in technical books',
      fontFamily: fontValue('Source Sans 3'),
      fontSize: '11pt',
    },
    {
      id: 'technical-plex',
      label: 'IBM Plex Sans throughout',
      note: '10 pt. Made for documentation',
      fontFamily: fontValue('IBM Plex Sans'),
      fontSize: '10pt',
    },
  ]),
}
