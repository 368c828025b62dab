/*
 * Defines the theme that new books of the types 'self-help' and 'nonfiction' start in. The base
 * sets the layout, with spaced paragraphs, ragged right and titles at the left, and each look adds
 * a text font, a size and a title font. The first look is the one a new book gets.
 */
import { fontValue } from '../../fonts/fontList'
import { looksOn, type Theme } from './theme'

/**
 * chapterStart is an output setting: a book keeps its own value when it takes a look through
 * withOutputSettings, and matching ignores it. The other values here do count when a book is
 * matched.
 */
const looks = looksOn({
  theme: 'self-help',
  paragraphs: 'spaced',
  lineSpacing: 1.45,
  justify: false,
  headingAlign: 'left',
  chapterDrop: 0.8,
  chapterStart: 'next',
})

/**
 * The base has no headingFont, so a look added without one would get the default title font
 * instead of a geometric one.
 */
export const selfHelp: Theme = {
  id: 'self-help',
  label: 'Self-Help / Personal Development',
  tab: 'Self-Help',
  cover: {
    background: '#f2e3c2',
    ink: '#2b2416',
    accent: '#b4521f',
    font: fontValue('Poppins'),
    line: 'personal development',
    bold: true,
  },
  note: 'Open and encouraging: geometric titles at the left, space between paragraphs, ragged right',
  looks: looks([
    {
      id: 'self-help',
      label: 'EB Garamond, Poppins titles',
      note: '12 pt. A bookish text under modern, Futura-like titles',
      fontFamily: fontValue('EB Garamond'),
      fontSize: '12pt',
      changes: { headingFont: fontValue('Poppins') },
    },
    {
      id: 'self-help-lora',
      label: 'Lora, Montserrat titles',
      note: '10.5 pt. Warm text, confident titles',
      fontFamily: fontValue('Lora'),
      fontSize: '10.5pt',
      changes: { headingFont: fontValue('Montserrat') },
    },
    {
      id: 'self-help-inter',
      label: 'Inter, Poppins titles',
      note: '10 pt. Sans serif throughout: very clean, a modern feel',
      fontFamily: fontValue('Inter'),
      fontSize: '10pt',
      changes: { headingFont: fontValue('Poppins') },
    },
    {
      id: 'self-help-source',
      label: 'Source Sans 3, Montserrat titles',
      note: '11 pt. Sans serif throughout, easy on the eye over long stretches',
      fontFamily: fontValue('Source Sans 3'),
      fontSize: '11pt',
      changes: { headingFont: fontValue('Montserrat') },
    },
  ]),
  retired: looks([
    {
      id: 'self-help-crimson',
      label: 'Crimson Pro, Poppins titles',
      note: '12 pt. Very readable at book sizes, the same modern titles',
      fontFamily: fontValue('Crimson Pro'),
      fontSize: '12pt',
      changes: { headingFont: fontValue('Poppins') },
    },
  ]),
}
