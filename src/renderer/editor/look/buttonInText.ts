import { element } from './element'

/** A button among the page's words. The caret stays where it is. */
export function buttonInText(properties: Partial<HTMLButtonElement>, press: () => void): HTMLButtonElement {
  const button = element('button', { type: 'button', ...properties })
  button.onmousedown = (event) => {
    event.preventDefault()
    if (event.button === 0) press()
  }
  // A click without a press comes from the keyboard or a screen reader.
  button.onclick = ({ detail }) => detail === 0 && press()
  return button
}

/** As the `stopEvent` of what holds such buttons: the editor leaves their events alone. */
export const isOnButton = ({ target }: Event) => target instanceof HTMLButtonElement
