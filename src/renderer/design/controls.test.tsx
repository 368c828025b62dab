/*
 * Drives the form controls, dialogs, menus and hooks in a rendered page by keys and pointer, and
 * judges them by what can be observed: names, focus and calls to a handler. A handler that is a
 * bare mock feeds nothing back, so the value stays as first passed, and comparing its whole list
 * of calls also rules out extra ones.
 */
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import user from '@testing-library/user-event'
import { useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Field, Input, Select } from './fields'
import { ModalDialog } from './ModalDialog'
import { Choices } from './OneOf'
import { Menu, Popover } from './Popover'
import { ConfirmQuestion, NameQuestion } from './questions'
import { FoldingRow } from './SettingsRow'
import { Stepper } from './Stepper'
import { useAwaited } from './useAwaited'
import { useDrag } from './useDrag'

const button = (name: string) => screen.getByRole('button', { name })

test('a field names its control and ties its problem to it', () => {
  render(
    <Field label="Email" problem="Not complete.">
      <Input value="a@" />
    </Field>,
  )
  // `Input` takes its id and `aria-` attributes from the context that `Field` provides, so finding
  // it by label proves that `htmlFor` and that id agree.
  expect(screen.getByLabelText('Email')).toBeInvalid()
  expect(screen.getByLabelText('Email')).toHaveAccessibleDescription('Not complete.')
})

test('a select shows a value that it does not offer, and hands numbers back as numbers', async () => {
  const onChange = vi.fn()
  render(<Select label="Size" value={13} options={[{ value: 12, label: '12 pt' }]} onChange={onChange} />)
  expect(screen.getByRole('combobox')).toHaveDisplayValue('13')
  await user.selectOptions(screen.getByRole('combobox'), '12 pt')
  // The DOM reports the text "12"; `Select` looks up the option by that text and hands over the
  // option's own value, so a string would fail here.
  expect(onChange).toHaveBeenCalledWith(12)
})

test('the arrows pass over a disabled choice', async () => {
  const onChange = vi.fn()
  const options = [{ value: 'a' }, { value: 'b', disabled: true }, { value: 'c' }]
  render(<Choices label="Letter" options={options} value="a" onChange={onChange} />)
  await user.keyboard('{Tab}{ArrowRight}')
  expect(onChange.mock.calls).toEqual([['c']])
})

// Each row holds the keys and the calls they must cause. 0.2 + 0.1 is rounded to 0.3, the comma in
// 0,5 counts as a point, and 99 is held to the maximum of 2 when Tab leaves the field. "wide" is
// no number, so the field falls back to 0.2, which is unchanged and not reported. Escape drops the
// typed text before the blur can take it.
test.each([
  ['{ArrowUp}', [[0.3]]],
  ['{Control>}a{/Control}0,5{Enter}', [[0.5]]],
  ['{Control>}a{/Control}99{Tab}', [[2]]],
  ['{Control>}a{/Control}wide{Tab}', []],
  ['5{Escape}{Tab}', []],
])('a stepper at 0.2 takes %s', async (keys, calls) => {
  const onChange = vi.fn()
  render(<Stepper label="Margin" value={0.2} min={0} max={2} step={0.1} onChange={onChange} />)
  await user.click(screen.getByRole('spinbutton'))
  await user.keyboard(keys)
  expect(onChange.mock.calls).toEqual(calls)
})

test('rows of one label fold together, even when storage fails', async () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  // Runs even when an assertion fails, or later tests would meet the throwing `setItem` too.
  onTestFinished(() => full.mockRestore())
  render(
    ['a', 'b'].map((key) => (
      <FoldingRow key={key} label="Font" summary="Georgia">
        control
      </FoldingRow>
    )),
  )
  await user.click(screen.getAllByRole('button')[0]!)
  // Only the first row was clicked; the second summary shows that the other row with this label
  // folded as well.
  expect(screen.getAllByText('Georgia')).toHaveLength(2)
  expect(screen.queryByText('control')).toBeNull()
})

test('Escape closes a menu, then the popover around it, and only then the dialog', async () => {
  const onClose = vi.fn()
  render(
    <ModalDialog title="Settings" onClose={onClose}>
      <Popover label="More">{() => <Menu label="Table" items={[{ label: 'Add row', run() {} }]} />}</Popover>
    </ModalDialog>,
  )
  await user.click(button('More'))
  await user.keyboard('{Enter}')
  expect(screen.getByRole('menuitem')).toHaveFocus()
  await user.keyboard('{Escape}')
  expect(button('Table')).toHaveFocus()
  await user.keyboard('{Escape}')
  expect(button('More')).toHaveFocus()
  // The inner layers have used up both Escapes; one that got through to the dialog would have
  // closed it too early.
  expect(onClose).not.toHaveBeenCalled()
  await user.keyboard('{Escape}')
  expect(onClose).toHaveBeenCalledOnce()
})

test('a menu with keepFocus leaves the focus in the text, and gives it back after the arrows took it', async () => {
  const run = vi.fn()
  const items = ['One', 'Two', 'Three'].map((label) => ({ label, disabled: label === 'Two', run: () => run(label) }))
  render(
    <>
      <textarea />
      <Menu label="Table" keepFocus items={items} />
    </>,
  )
  const text = screen.getByRole('textbox')
  await user.click(text)
  // The blur goes into the same mock as the items, so one list shows the order: choosing One by
  // mouse costs no blur, while the arrows take the focus before Three runs. Two is disabled, so
  // the second ArrowDown lands on Three.
  text.onblur = () => run('blur')
  await user.click(button('Table'))
  await user.click(screen.getByText('One'))
  await user.click(button('Table'))
  await user.keyboard('{ArrowDown}{ArrowDown}{Enter}')
  expect(run.mock.calls.flat()).toEqual(['One', 'blur', 'Three'])
  expect(text).toHaveFocus()

  // The text already has the focus, so the menu must close without a change of focus to tell it.
  await user.click(button('Table'))
  await user.click(text)
  expect(screen.queryByRole('menu')).toBeNull()
})

test.each([
  [false, true],
  [true, null],
])('Enter on a question with danger %s answers %s', async (danger, answer) => {
  const onAnswer = vi.fn()
  render(<ConfirmQuestion title="Remove it?" yes="Remove" danger={danger} onAnswer={onAnswer} />)
  await user.keyboard('{Enter}')
  expect(onAnswer.mock.calls).toEqual([[answer]])
})

test('a name is refused while typing, and also when Enter comes before the check', async () => {
  const onAnswer = vi.fn()
  const check = async (name: string) => (name.startsWith('Ebb') ? `${name} is taken.` : null)
  render(<NameQuestion title="Rename" label="Name" initial="Old" yes="Rename" check={check} onAnswer={onAnswer} />)
  await user.keyboard('Ebb{Enter}')
  // The message quotes the name, which shows that typing replaced "Old" instead of adding to it.
  await screen.findByText('Ebb is taken.')
  await user.keyboard('s')
  await screen.findByText('Ebbs is taken.')
  expect(button('Rename')).toBeDisabled()
  await user.keyboard('{Control>}a{/Control} Flood {Enter}')
  // The single call proves that the early Enter on "Ebb" gave no answer, and that the spaces
  // around "Flood" were cut off.
  await waitFor(() => expect(onAnswer.mock.calls).toEqual([['Flood']]))
})

test('an awaited answer belongs to the latest request, and a failure can be tried again', async () => {
  // Keeps the two ends of each promise, so that requests can be settled out of order: index 0
  // belongs to id 1, index 1 to id 2.
  const asked: { resolve(text: string): void; reject(failure: Error): void }[] = []
  const load = () => new Promise<string>((resolve, reject) => asked.push({ resolve, reject }))
  const { result, rerender } = renderHook((id) => useAwaited(load, [id]), { initialProps: 1 })
  rerender(2)
  await act(async () => asked[1]!.resolve('second'))
  await act(async () => asked[0]!.resolve('first'))
  expect(result.current).toMatchObject({ value: 'second', waiting: false })

  rerender(3)
  expect(result.current).toMatchObject({ value: undefined, waiting: true })
  await act(async () => asked[2]!.reject(new Error('Offline.')))
  expect(result.current).toMatchObject({ problem: 'Offline.', waiting: false })
  act(() => result.current.reload())
  expect(result.current).toMatchObject({ problem: null, waiting: true })
  await act(async () => asked[3]!.resolve('third'))
  expect(result.current.value).toBe('third')
})

// The press is at 10, so a move to 40 ends with a `dx` of 30, while 11 is a move of 1, too little
// to start a drag: neither `onMove` nor `onEnd` runs.
test.each([
  ['a release', 40, () => fireEvent.pointerUp(window, { clientX: 40 }), 'ended 30'],
  ['Escape', 40, () => fireEvent.keyDown(document.body, { key: 'Escape' }), 'cancelled'],
  ['a click that wobbled', 11, () => fireEvent.pointerUp(window, { clientX: 11 }), 'still'],
])('a drag is over after %s', (_, clientX, finish, says) => {
  function Handle() {
    const [state, setState] = useState('still')
    const startDrag = useDrag()
    const drag = {
      onMove: () => setState('moving'),
      onEnd: ({ dx }: { dx: number }) => setState(`ended ${dx}`),
      onCancel: () => setState('cancelled'),
    }
    return <output onPointerDown={(press) => startDrag(press, drag)}>{state}</output>
  }
  render(<Handle />)
  fireEvent.pointerDown(screen.getByRole('status'), { clientX: 10 })
  fireEvent.pointerMove(window, { clientX })
  finish()
  // A listener left on the window would set the state to "moving" here.
  fireEvent.pointerMove(window, { clientX: 90 })
  expect(screen.getByRole('status')).toHaveTextContent(says)
})
