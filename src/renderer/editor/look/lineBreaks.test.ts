import { expect, test, vi } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { languageToDivide } from '../../../shared/book/text/languageOf'

vi.mock('../../../shared/book/text/languageOf', { spy: true })

test('the places where a line may end, and may not, follow the edits of their paragraph', () => {
  const editor = editorWith('<p>High—low.</p><p>https://www.example.org/tides/low <code>a—b</code> « Oui !</p>')
  const marked = (name: string) =>
    [...editor.view.dom.querySelectorAll(`.${name}`)].map(({ textContent }) => textContent)
  const all = () => [marked('joined'), marked('may-break').join(' '), marked('joining-space').length]
  expect(all()).toEqual([['—'], 'w . . / /', 2])
  editor.commands.insertContentAt(1, 'Ebb—')
  expect(all()).toEqual([['—', '—'], 'w . . / /', 2])
  editor.commands.deleteRange({ from: 1, to: 14 })
  expect(all()).toEqual([[], 'w . . / /', 2])
})

test('a long word may be divided at its syllables, by the language that the sheet around the page has', async () => {
  const editor = editorWith('<p>The Donaudampfschifffahrtsgesellschaft’s</p>')
  const syllables = () => [...editor.view.dom.querySelectorAll('.may-divide')].map(({ textContent }) => textContent)
  const sheet = Object.assign(document.createElement('div'), { lang: 'de' })
  sheet.append(editor.view.dom)
  editor.commands.insertContentAt(1, 'Oh, ')
  await expect.poll(syllables).toEqual(['n', 'd', 's', 'f', 'g', 's', 's'])
  editor.commands.insertContentAt(1, 'Rindfleischetikettierungsüberwachungsgesetz ')
  expect(syllables().length).toBeGreaterThan(7)
})

test('where a language has no dictionary, the page is not read again at every key', async () => {
  const editor = editorWith('<p>lentokonesuihkuturbiinimoottoriapumekaanikko</p>')
  const sheet = Object.assign(document.createElement('div'), { lang: 'fi' })
  sheet.append(editor.view.dom)
  vi.mocked(languageToDivide).mockClear()
  for (const letter of 'Oi!') {
    editor.commands.insertContentAt(1, letter)
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
  expect(languageToDivide).toHaveBeenCalledOnce()
})
