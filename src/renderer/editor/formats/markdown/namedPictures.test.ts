/*
 * Checks that the pictures found by reading a page's text alone are the image nodes of its parsed
 * document, in the same order. This must hold for the text as typed and for the text written back
 * from that document.
 */
import { expect, test } from 'vitest'
import { namedPictures } from '../../../../shared/draft/pictures'
import { schemaFor } from '../../model/schema'
import { parsePageText, serializePageText } from '../pageText'

test.each([
  '![Map](images/map.png "The *quay*")',
  '![Map [1900]](<my map.png>)',
  '![a](quay\\_old.png) ![b](b\\(1\\).png)',
  '![The quay][Q  1] and ![sea]\n\n[q 1]: <assets/the quay.png> "T"\n[sea]: sea.png\n[link]: other.png',
  '<img src="assets/Fish%20&amp;%20Chips.png" width="40">',
  'No ![picture] here, and [no](picture.png).\n\n[^1]: map.png',
])('a page’s text names the pictures that the page shows: %j', (text) => {
  const doc = parsePageText(text, 'markdown', schemaFor('markdown'))
  const shown: string[] = []
  doc.descendants(({ type, attrs }) => void (type.name === 'image' && shown.push(attrs.src)))
  // Decoding both sides makes `my%20map.png` and `my map.png` count as one file.
  const inFile = (source: string) => decodeURI(source)
  for (const written of [text, serializePageText(doc, 'markdown')])
    expect(namedPictures(written).images.map(inFile)).toEqual(shown.map(inFile))
})
