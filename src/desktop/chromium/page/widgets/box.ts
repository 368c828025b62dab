/*
 * Shows a message with its buttons in a modal dialog, and answers with the index of the chosen
 * button and the state of the checkbox. The box about the app is the same one with a single
 * button.
 */
import type { About, Box, BoxAnswer } from '../../../port'
import { appMark, button, el } from './dom'
import { showModal } from './modal'

export function showBox(box: Box): Promise<BoxAnswer> {
  const { message, detail, buttons, checkbox, defaultButton = 0, cancelButton = 0 } = box
  // Made even if the box has no checkbox to show: the answer then says `checked: false`.
  const tick = el('input', { type: 'checkbox', checked: checkbox?.checked === true })
  const answerOf = (index: number) => ({ button: index, checked: tick.checked })

  return showModal(
    { className: 'dialog shell', role: 'alertdialog', ariaLabel: message },
    () => answerOf(cancelButton),
    (answer) => {
      // Each button keeps its index in `buttons` when it is moved: three buttons with default 0
      // stand as 1, 2, 0.
      const all = buttons.map((label, index) => button('btn', label, () => answer(answerOf(index))))
      // The design puts the primary button last.
      for (const main of all.splice(defaultButton, 1)) {
        main.classList.add('primary')
        main.autofocus = true
        all.push(main)
      }
      return [
        appMark(),
        el('p', { className: 'strong' }, message),
        el(
          'div',
          { className: 'detail' },
          detail,
          checkbox && el('label', { className: 'check' }, tick, el('span', {}, checkbox.label)),
        ),
        el('footer', {}, ...all),
      ]
    },
  )
}

export async function showAbout({ name, version, copyright, credits }: About): Promise<void> {
  const detail = `Version ${version}\n\n${credits}\n${copyright}`
  await showBox({ kind: 'info', message: name, detail, buttons: ['OK'] })
}
