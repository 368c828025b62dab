import { expect, test } from 'vitest'
import { parsePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { unprinted } from './unprinted'

const leftOutOf = (text: string) => unprinted(parsePageText(text, 'markdown', schemaFor('markdown')), { author: 'Ada' })

test.each([
  ['<div class="poem">\nLow\n<b>water</b>\n</div>\n\n<center>B</center>', 'left out (“Low water” and 1 more)'],
  ['| A |\n|-|\n| b | c |', 'has words in hidden Markdown'],
  ['A[^1]\n\n[^1]: At six.', 'has footnotes, which were left out (“[^1]: At six.”)'],
  ['<figure><img src="a.png"></figure>', 'has a picture'],
  ['A ![](data:image/png;base64,AAAA)', 'has a picture'],
  ['In {{year}} she left the island for good, and never came back.', 'Book Details in it are empty (“In she left'],
])('the author is told what the book lacks of %j', (text, sentence) => {
  expect(leftOutOf(text)).toEqual([expect.stringContaining(sentence)])
})

test('nothing is said of what is printed, or was never meant to be', () => {
  const page = `---\ntitle: A\n---\n\n<!-- b <img> -->\n\n<p class="c">D <!-- <img> --></p>\n\n<div class="e">\n\n[F]\n\n</div>
\n[f]: /g\n\n<style>\np {}\n</style>
\nFirst published in {{year}}\n\nIn {{year}} {{author}} left the island for good, and never came back.`
  expect(leftOutOf(page)).toEqual([])
})
