import { expect, test } from 'vitest'
import { classicToHtml } from '../../../shared/pageHtml/classicToHtml'
import { markdownToHtml } from '../../../shared/pageHtml/markdownToHtml'
import { classicTableHtml } from './classic/classicTableHtml'

// A book may be a stranger's. Anything quadratic takes minutes on these, and runs into the test's time limit.
const LENGTH = 600_000
const many = (unit: string) => unit.repeat(LENGTH / unit.length)

test.each([
  ['spaces in a tag', `<p>a${many(' ')}end</p>`],
  ['tags that close nothing', `${many('<b>x</i>')}end`],
  ['comments that never close', `${many('<!--\n')}end`],
  ['instructions that never close', `${many('<?\n\n')}end`],
  ['comments that never close in a paragraph', `<p>${many('<!--')}end`],
  ['comments that end too early', `<p>${many('<!--a>')}end</p>`],
  ['list items in list items', `<ul>${many('<li>a')}end`],
])('a Markdown page of %s is read', (_, text) => {
  expect(markdownToHtml(text).includes('end')).toBe(true)
})

test.each(['<u>', '<mark>', '<span style="font-family: a">'])('a classic line of unclosed %s is read', (tag) => {
  expect(classicToHtml(`${many(tag)}end`).endsWith('end</p>')).toBe(true)
})

test('a classic table with an asterisk before many bold words is read', () => {
  expect(classicTableHtml(`|* a ${many('**b** ')}|`)).toMatch(/^<table><tr><th>\* a (<strong>b<\/strong> ?)+<\/th>/)
})
