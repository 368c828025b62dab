import { act, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import type { Root } from './store'

function Pick({ word, onAnswer }: { word: string; onAnswer(answer: string | null): void }) {
  return (
    <button type="button" onClick={() => onAnswer(word)}>
      {word}
    </button>
  )
}

async function asking() {
  const app = await renderApp({ files: { 'Chapters/One.md': 'Words.' } })
  const [answer] = await act(async () => [app.root().ask(Pick, { word: 'tide' })] as const)
  return { ...app, answer }
}

test('a question resolves to its answer and goes', async () => {
  const { answer } = await asking()
  await userEvent.click(screen.getByRole('button', { name: 'tide' }))
  expect(await answer).toBe('tide')
  expect(screen.queryByRole('button', { name: 'tide' })).toBeNull()
})

test.for<[string, (root: Root) => unknown]>([
  ['another question', (root) => root.ask(Pick, { word: 'moon' })],
  ['another dialog', (root) => root.openDialog('profile')],
  ['closing its book', (root) => root.bookSession.closeBook()],
])('%s cancels a question', async ([, step]) => {
  const { answer, root } = await asking()
  act(() => void step(root()))
  expect(await answer).toBeNull()
  expect(screen.queryByRole('button', { name: 'tide' })).toBeNull()
})
