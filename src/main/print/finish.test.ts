/*
 * Runs finishPdf on small made-up PDF texts and reads the same bytes back, since it works in
 * place. Latin-1 keeps one byte to a character, so lengths can be compared.
 */
import { expect, test } from 'vitest'
import { finishPdf } from './finish'

function finished(text: string, width: number, height: number, pages = 1): string {
  const pdf = Buffer.from(`..${text}`, 'latin1').subarray(2)
  finishPdf(pdf, { pages, sheet: { width, height } })
  return pdf.toString('latin1')
}

// In the third row 6.003 in is 432.216 pt. The old entry has 24 characters; 432.216 would need 26
// and 432.22 needs 25, so 432.2 is kept.
test.each([
  ['364.07999 562.08002', 5.06, 7.81, '364.32 562.32'],
  ['440.88 666', 6.125, 9.25, '441 666'],
  ['432 648', 6.003, 9, '432.2 648'],
  ['432 648', 6.003, 9.003, '432 648'],
])('a page of %s becomes as exact as its room allows', (printed, width, height, exact) => {
  const page = `<</Type /Page\n/MediaBox [0 0 ${printed}]\n/Contents 5 0 R>>`
  const result = finished(page + page, width, height, 2)
  expect(result).toHaveLength(2 * page.length)
  expect(result.match(/(?<=\/MediaBox\[0 0 ).*?(?=\]\s+\/Contents)/g)).toEqual([exact, exact])
})

test('the marks go, and a title that looks like an entry stays', () => {
  const title = '<</Title (/Dests 1 0 R /MediaBox [0 0 1 1])>>'
  const result = finished(`${title}\n/MediaBox [0 0 432 648]<</Pages 2 0 R\n/Dests 13 0 R>>`, 6, 9)
  expect(result).toContain(title)
  // The 14 spaces are the length of the removed entry, its line break included.
  expect(result).toMatch(/\/Pages 2 0 R {14}>>$/)
})

test('a file in which not every page was found is refused', () => {
  expect(() => finished('\n/MediaBox [0 0 432 648]', 6, 9, 2)).toThrow('cannot finish')
})
