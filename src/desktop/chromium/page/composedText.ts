// What an input method writes, and accented letters: they come as text, after the keys that made them.

import { WORD_PAUSE_MS } from '../../../shared/shell/keys'

const LOOK_EVERY_MS = 20

/**
 * Calls `onText` with each finished text and the event that brings it to the page. The returned function resolves between
 * two words, or at once for an author who only types plain letters.
 */
export function followComposedText(onText: (text: string, event: Event) => void): () => Promise<void> {
  let hasComposed = false
  /** The word that is not finished. Its last event is not trusted: a page can make one too. */
  let word = ''
  let lastKeyAt = 0

  function onInput(event: Event) {
    if (!event.isTrusted || !(event instanceof InputEvent)) return
    const text = event.data ?? ''
    if (event.inputType === 'insertText') onText(text, event)
    if (event.type === 'input') word = ''
    if (event.inputType === 'insertCompositionText') word = text
    if (word) hasComposed = true
  }
  function onEnd(event: Event) {
    onText(word, event)
    word = ''
  }

  addEventListener('keypress', (event) => event.isTrusted && onText(event.key, event), true)
  addEventListener('beforeinput', onInput, true)
  addEventListener('input', onInput, true)
  addEventListener('compositionend', onEnd, true)
  addEventListener('keyup', ({ timeStamp }) => (lastKeyAt = timeStamp), true)

  return async () => {
    const isWriting = () => hasComposed && (word !== '' || performance.now() < lastKeyAt + WORD_PAUSE_MS)
    while (isWriting()) await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS))
  }
}
