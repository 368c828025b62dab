/*
 * Checks that a picture is known by its bytes and that scripts in an SVG are found, without taking
 * plain text or harmless markup for either. The rows that expect undefined or false matter as much
 * as the others: they guard against patterns that match too much.
 */
import { expect, test } from 'vitest'
import { pictureKindOf, svgHasScript } from './pictureKind'

test.each([
  ['\x89PNG\r\n\x1a\n', 'png'],
  ['\xff\xd8\xff\xe1', 'jpeg'],
  ['GIF89a', 'gif'],
  ['RIFF\n\0\0\0WEBPVP8 ', 'webp'],
  ['\xef\xbb\xbf<?xml version="1.0"?>\n<!-- by hand -->\n<!DOCTYPE svg [<!ENTITY a "b">]>\n<svg>', 'svg'],
  ['RIFF\0\0\0\0WAVE', undefined],
  ['Dear diary, today I drew an <svg> picture.', undefined],
  ['<!-- private --> Dear diary <!-- --><svg>', undefined],
  ['', undefined],
])('%j is %s', (bytes, kind) => {
  // Latin-1 turns each character into one byte, so '\x89' in a row is the byte 0x89.
  expect(pictureKindOf(Buffer.from(bytes, 'latin1'))).toBe(kind)
})

// The character references in the `java&#x73;cri&#10;pt:` row decode to an "s" and a line break,
// and the address counts only once white space is removed. In the last row `one=` starts with
// "on", but stands inside a quoted value and in text, where it is no attribute.
test.each([
  ['<svg><script>go()</script></svg>', true],
  ['<svg><h:script src="a.js"/></svg>', true],
  ['<svg id=">"\nonload = \'go()\'/>', true],
  ['<svg><a href=" java&#x73;cri&#10;pt:go()"/></svg>', true],
  ['<svg><animate attributeName="href" values="#a;javascript:go()"/></svg>', true],
  ['<!DOCTYPE svg [<!ENTITY a "&#60;script>go()&#60;/script>">]><svg>&a;</svg>', true],
  ['<!DOCTYPE svg [<!ENTITY a "javascript:go()">]><svg><a xlink:href="&a;"/></svg>', true],
  ['<?xml-stylesheet title=">" type="text/xsl" href="#a"?><svg/>', true],
  ['<!DOCTYPE svg [<!ENTITY ns "http://example.com/">]><svg xmlns:x="&ns;"/>', false],
  ['<svg><text font="a one=\'1\'">Let one = "1" in javascript: a script</text></svg>', false],
])('a script in %j: %s', (svg, found) => {
  expect(svgHasScript(svg)).toBe(found)
})

test('a drawing of stylesheets that never end is judged at once', () => {
  // The main process judges it, and saves nothing meanwhile. Anything quadratic runs into the test's time limit.
  expect(svgHasScript(`<svg>${'<?xml-stylesheet'.repeat(200_000)}`)).toBe(false)
})
