/*
 * Defines the workbook theme, which themeList offers only to the 'editor' view. No book type leads
 * to it, so a new book of type 'workbook' starts in fiction. Unlike the other themes it puts a
 * title font into the base, which its looks either inherit or replace.
 */
import { FONT_STACKS, fontValue } from '../../fonts/fontList'
import { looksOn, type Theme } from './theme'

/**
 * Helvetica reaches only the Georgia look, as the others bring a headingFont of their own.
 */
const looks = looksOn({
  theme: 'workbook',
  paragraphs: 'spaced',
  lineSpacing: 1.4,
  justify: false,
  headingFont: FONT_STACKS.helvetica,
  headingAlign: 'left',
  headingSize: 'large',
  chapterDrop: 0.6,
  chapterStart: 'next',
  workbook: true,
})

/**
 * The "throughout" looks must keep their headingFont key: without it, the spread in looksOn would
 * leave Helvetica from the base. Font stacks are compared as whole strings, so editing a stack
 * also affects which books are recognised.
 */
export const workbook: Theme = {
  id: 'workbook',
  label: 'Workbook',
  tab: 'Workbook',
  cover: {
    background: '#2b4a3c',
    ink: '#f0f3ea',
    accent: '#d4c75a',
    font: FONT_STACKS.helvetica,
    line: 'guides & worksheets',
    bold: true,
  },
  note: 'Guides and worksheets: callout boxes, ruled sections, lines to write on',
  looks: looks([
    {
      id: 'workbook',
      label: 'Georgia, Helvetica headings',
      note: '11 pt. Reads like a book, works like a worksheet',
      fontFamily: FONT_STACKS.georgia,
      fontSize: '11pt',
    },
    {
      id: 'workbook-source-serif',
      label: 'Source Serif 4, Source Sans 3 headings',
      note: '10.5 pt. A serif made for instruction, with its sans-serif sibling',
      fontFamily: fontValue('Source Serif 4'),
      fontSize: '10.5pt',
      changes: { headingFont: fontValue('Source Sans 3') },
    },
    {
      id: 'workbook-source',
      label: 'Source Sans 3 throughout',
      note: '11 pt, sans serif. Plain and highly legible, the same on every computer',
      fontFamily: fontValue('Source Sans 3'),
      fontSize: '11pt',
      changes: { headingFont: '' },
    },
    {
      id: 'workbook-arial',
      label: 'Arial throughout',
      note: '11 pt, sans serif. The way most handouts are set',
      fontFamily: FONT_STACKS.arial,
      fontSize: '11pt',
      changes: { headingFont: '' },
    },
  ]),
  retired: looks([
    {
      id: 'workbook-pt',
      label: 'PT Serif, Archivo headings',
      note: '10.5 pt. Sturdy and economical, strong headers',
      fontFamily: fontValue('PT Serif'),
      fontSize: '10.5pt',
      changes: { headingFont: fontValue('Archivo') },
    },
  ]),
}
