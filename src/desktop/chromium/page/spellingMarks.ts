// Underlines misspelled words with highlights, which leave the editor's document alone. Only what is in view, and only
// at a pause, to stay out of the way of typing.

import { wordsIn } from './words'

const PAUSE = 400
const STYLE = '::highlight(misspelled) { text-decoration: spelling-error }'

/** Returns the function that checks everything again. */
export function markMisspellings(misspelled: (words: string[]) => Promise<string[]>): () => void {
  const isWrong = new Map<string, boolean>()
  const marks = new Highlight()
  const sheet = new CSSStyleSheet()
  const changes = new MutationObserver(markSoon)
  let editor: HTMLElement | undefined
  let typing = false
  let timer: number | undefined

  function markSoon() {
    clearTimeout(timer)
    if (editor) timer = window.setTimeout(() => mark().catch(() => {}), PAUSE)
  }

  async function mark() {
    const words = editor?.isConnected ? inView(editor).flatMap(wordsIn) : []
    const unknown = [...new Set(words.map(({ text }) => text))].filter((text) => !isWrong.has(text))
    if (unknown.length > 0) {
      const wrong = new Set(await misspelled(unknown))
      for (const text of unknown) isWrong.set(text, wrong.has(text))
      // The text may have changed meanwhile.
      return mark()
    }
    marks.clear()
    for (const range of words.filter(({ text }) => isWrong.get(text)).map((word) => word.range()))
      if (!(typing && endsAtCaret(range))) marks.add(range)
    // A `::highlight` rule slows down every element's style, so it is only added when there is a misspelling.
    if (marks.size > 0 && !document.adoptedStyleSheets.includes(sheet)) document.adoptedStyleSheets.push(sheet)
  }

  function follow({ target }: FocusEvent) {
    if (!(target instanceof HTMLElement) || !target.isContentEditable || target === editor) return
    editor = target
    changes.disconnect()
    changes.observe(editor, { subtree: true, childList: true, characterData: true })
    markSoon()
  }

  function noteTyping(event: Event) {
    typing = event.type === 'input'
    markSoon()
  }

  sheet.replaceSync(STYLE)
  CSS.highlights.set('misspelled', marks)
  addEventListener('focusin', follow, true)
  for (const type of ['input', 'keydown', 'pointerdown']) addEventListener(type, noteTyping, true)
  for (const type of ['scroll', 'resize']) addEventListener(type, markSoon, true)

  return () => {
    isWrong.clear()
    markSoon()
  }
}

/** The blocks on the screen, and a screenful before and after. */
function inView(editor: HTMLElement): Element[] {
  if ([...editor.childNodes].some((node) => node instanceof Text)) return [editor]
  return [...editor.children].filter((block) => {
    const { top, bottom } = block.getBoundingClientRect()
    return bottom > -innerHeight && top < 2 * innerHeight
  })
}

/** A word that is still being typed is not wrong yet. */
function endsAtCaret({ endContainer, endOffset }: Range): boolean {
  const caret = getSelection()
  return caret?.focusNode === endContainer && caret.focusOffset === endOffset
}
