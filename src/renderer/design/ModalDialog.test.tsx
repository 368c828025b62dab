/*
 * Drives `ModalDialog`, and through it `Modal`, with simulated keys and presses in a rendered
 * document. Most tests go through `Opener`, whose button mounts the dialog and whose state
 * unmounts it on close, so an open dialog can be counted by its role. The checks then read two
 * things: which titles are still open, and which element holds the focus.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { StrictMode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeAll, expect, test, vi } from 'vitest'
import { ModalDialog } from './ModalDialog'

beforeAll(() => {
  // jsdom lays nothing out, so nothing would count as displayed.
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList)
})

/**
 * Openers can be nested: the inner button then stands in the outer dialog, while both boxes are
 * portalled to `body`. A box's `parentElement` is therefore its own overlay, which the tests press
 * as "outside".
 */
function Opener({ title, children }: { title: string; children: React.ReactNode }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        {title}
      </button>
      {open && (
        <ModalDialog title={title} onClose={() => setOpen(false)}>
          {children}
        </ModalDialog>
      )}
    </>
  )
}

const button = (name: string) => screen.getByRole('button', { name })
/**
 * Gives an empty list when nothing is open, where `getAllByRole` would throw.
 */
const openTitles = () => screen.queryAllByRole('dialog').map((dialog) => dialog.ariaLabel)

test('Escape closes only the dialog opened last, and the focus goes back to what opened it', async () => {
  render(
    <Opener title="Outer">
      <Opener title="Inner">
        {/* biome-ignore lint/a11y/noAutofocus: a field that takes the focus must not pass for the opener */}
        <input autoFocus />
      </Opener>
    </Opener>,
    { wrapper: StrictMode },
  )
  await userEvent.click(button('Outer'))
  await userEvent.click(button('Inner'))
  expect(screen.getByRole('textbox')).toHaveFocus()

  await userEvent.keyboard('{Escape}')
  expect(openTitles()).toEqual(['Outer'])
  expect(button('Inner')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  expect(button('Outer')).toHaveFocus()
})

test('Escape closes a dialog as soon as that has the focus', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  const onClose = vi.fn()
  const pressEscape = () =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  // Must be registered before the render. `autoFocus` fires `focusin` while React commits, and the
  // microtask sends Escape once that script has finished, which can be before passive effects run.
  // A key listener added in `useEffect` could miss it, so `Modal` adds its own in a layout effect.
  document.addEventListener('focusin', () => queueMicrotask(pressEscape), { once: true })
  const root = createRoot(document.createElement('div'))
  root.render(
    <ModalDialog title="Link" onClose={onClose}>
      {/* biome-ignore lint/a11y/noAutofocus: the field whose focus lets the waiting keys go */}
      <input autoFocus />
    </ModalDialog>,
  )
  await vi.waitFor(() => expect(screen.getByRole('textbox')).toHaveFocus())
  expect(onClose).toHaveBeenCalled()
  // The mock leaves the dialog mounted, and Testing Library's cleanup knows nothing of a root made
  // by hand.
  root.unmount()
  vi.unstubAllGlobals()
})

test('the keys of an input method neither close a dialog nor leave the field', async () => {
  render(
    <Opener title="Journal">
      <input />
      <button type="button">Start</button>
    </Opener>,
  )
  await userEvent.click(button('Journal'))
  const field = screen.getByRole('textbox')
  field.focus()
  // Sent with `fireEvent` so that `isComposing` can be set. Were it ignored, Tab would move on to
  // Start and Escape would unmount the field.
  for (const key of ['Tab', 'Escape']) fireEvent.keyDown(field, { key, isComposing: true })
  expect(field).toHaveFocus()
})

test('Tab stays in the box and passes over what cannot be used', async () => {
  render(
    <Opener title="Form">
      <input disabled />
      <input aria-label="first" />
      <input aria-label="last" />
      <input type="hidden" />
      <div hidden>
        <input />
      </div>
    </Opener>,
  )
  await userEvent.click(button('Form'))
  const visited = []
  // The box itself has the focus at first. Shift+Tab goes to the last field, Tab wraps round to
  // the first, and Shift+Tab wraps back to the last.
  for (const shift of [true, false, true]) {
    await userEvent.tab({ shift })
    visited.push(document.activeElement?.ariaLabel)
  }
  expect(visited).toEqual(['last', 'first', 'last'])
})

test('a dialog with nothing to press keeps the focus, and only a press outside closes it', async () => {
  render(<Opener title="Words">Only words.</Opener>)
  await userEvent.click(button('Words'))
  const box = screen.getByRole('dialog')
  await userEvent.tab()
  expect(box).toHaveFocus()

  // The press begins in the box and is released over the overlay. Closing hangs on `mousedown`
  // with the overlay itself as target, so this one doesn't count.
  await userEvent.pointer([{ keys: '[MouseLeft>]', target: box }, { target: box.parentElement! }, '[/MouseLeft]'])
  // A double click on a button, after whose first press the box has grown smaller. The focus stays too.
  expect(fireEvent.mouseDown(box.parentElement!, { detail: 2 })).toBe(false)
  expect(openTitles()).toEqual(['Words'])
  await userEvent.click(box.parentElement!)
  expect(openTitles()).toEqual([])
})

// Each row holds a name, the fields, the titles still open after leaving, and optionally what
// replaces the fields. Two text fields make a form, and a search field isn't counted: words plus
// search is one, so that dialog closes.
test.each([
  ['a name', <input key="name" />, []],
  ['a search', [<input key="words" />, <input key="search" type="search" />], []],
  ['a form', [<input key="title" />, <input key="author" />], ['Book']],
  ['a form until it is sent', [<input key="title" />, <textarea key="note" />], ['Book'], 'Sent.'],
])('Escape and a press outside keep no more than was typed: %s', async (_, fields, kept, sent?: string) => {
  const { rerender } = render(<Opener title="Book">{fields}</Opener>)
  const leave = async () => {
    await userEvent.keyboard('{Escape}')
    const [box] = screen.queryAllByRole('dialog')
    if (box) await userEvent.click(box.parentElement!)
  }
  await userEvent.click(button('Book'))
  await userEvent.type(screen.getAllByRole('textbox')[0]!, 'Tides')
  await leave()
  expect(openTitles()).toEqual(kept)
  if (!sent) return
  // The rerender keeps the dialog mounted and still marked as begun, but `formStays` also needs a
  // field or form in the box. With only text left, Escape closes it.
  rerender(<Opener title="Book">{sent}</Opener>)
  await leave()
  expect(openTitles()).toEqual([])
})
