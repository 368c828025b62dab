/*
 * Runs signNotesAsHouse on one Note at a time, in comment or div form: the first table holds texts
 * that must change, the second those that must not.
 */
import { expect, test } from 'vitest'
import { signNotesAsHouse } from './signNotes'

/**
 * In a signature this name loses its comma and parentheses, and the ampersands exercise attribute
 * escaping.
 */
const signing = { house: 'Gull & Co, (London)', authors: ['Ada O’Marsh', 'A & B'] }

test.each([
  ['<!-- NOTE (Pia,editor, #aa3355): Why (Pia)? -->', '<!-- NOTE (Gull & Co London, editor, #aa3355): Why (Pia)? -->'],
  ['<div data-note="a > b" data-by=\'Pia\'>', '<div data-note="a > b" data-by="Gull &amp; Co London">'],
  ['<div data-by="Pia" data-note>', '<div data-by="Gull &amp; Co London" data-note>'],
  ['<!-- NOTE (Ada O’Marsh, editor, #aa3355): Mine. -->', '<!-- NOTE (Ada O’Marsh, #aa3355): Mine. -->'],
  ['<div data-note data-by="A &amp; B" data-role="editor">', '<div data-note data-by="A &amp; B" data-role="author">'],
])('%s is signed for the author', (text, signed) => expect(signNotesAsHouse(text, signing)).toBe(signed))

// The first row matches an author despite case and spacing, but has no editor item to drop.
test.each([
  '<!-- NOTE (ada  o’marsh): Mine. -->',
  '<!-- NOTE (editor,#aa3355): Nobody’s. -->',
  '<div data-note="x" data-by="A &amp; B">',
  '<div data-by="Pia" title="data-note">',
  'A NOTE (Pia): in the story itself.',
])('%s stays', (text) => expect(signNotesAsHouse(text, signing)).toBe(text))
