// An author who asks for a page begins to write at once, but the page takes a moment to come.

import { topModal } from '../design/Modal'
import { typeInto } from '../editor/typeInto'
import { listen } from '../root/follow'
import { latest, type Root, sameBookOpen } from '../root/store'
import { textShown } from '../spread/state'

/** Rises with each page that is asked for. The letters belong to the last one. */
let asked = 0
/** An input method makes other letters of the keys, but it runs only where there is a text. */
let usesInputMethod = false

export function startTypingAhead(): () => void {
  return listen('compositionstart', () => (usesInputMethod = true))
}

/** A letter that would otherwise be lost: typed nowhere, or on the button that has just been pressed. */
function isLostLetter({ key, ctrlKey, altKey, metaKey, target, defaultPrevented }: KeyboardEvent): boolean {
  const isLetter = [...key].length === 1 && !ctrlKey && !altKey && !metaKey && !usesInputMethod
  const isLost = target instanceof Element && target.matches('body, button:not([role])') && !topModal()
  return isLetter && isLost && !defaultPrevented
}

/** Runs `open`, which brings up a page and returns its file. What is typed meanwhile is then typed into that page. */
export async function typingAhead<File extends string | null>(root: Root, open: () => Promise<File>): Promise<File> {
  const turn = ++asked
  let letters = ''
  const stop = listen('keydown', (event) => {
    if (turn !== asked || latest(root).takesInput || !isLostLetter(event)) return
    event.preventDefault()
    letters += event.key
  })
  try {
    const file = await open()
    await latest(root).pageSession.shown
    const { editor, pageSession, takesInput } = latest(root)
    const isUp = sameBookOpen(root) && file === pageSession.openFile && takesInput && textShown(latest(root))
    if (isUp && editor.view.hasFocus()) typeInto(editor, letters)
    return file
  } finally {
    stop()
  }
}

export function selectToWrite(root: Root, file: string): Promise<string> {
  return typingAhead(root, () => root.selectPage(file).then(() => file))
}
