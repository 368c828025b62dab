import { takeKeysOfPage } from '../waitingKeys'
import { el } from './dom'

/** Shows a modal dialog until its content calls back with an answer. Escape resolves to `cancelled`. */
export function showModal<Answer>(
  properties: Partial<HTMLDialogElement>,
  cancelled: () => Answer,
  content: (answer: (value: Answer) => void) => Node[],
): Promise<Answer> {
  return new Promise((resolve) => {
    const dialog = el('dialog', properties)
    function answer(value: Answer) {
      resolve(value)
      dialog.close()
      dialog.remove()
    }
    dialog.addEventListener('cancel', () => answer(cancelled()))
    dialog.append(...content(answer))
    document.body.append(dialog)
    dialog.showModal()
    takeKeysOfPage()
  })
}
