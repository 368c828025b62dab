import type { GuardRequests } from '../calls'

const WORD = /\p{L}[\p{L}\p{M}]*(?:['’][\p{L}\p{M}]+)*/gu

/** Selects the word that the last context menu was opened on. */
let selectWord: (() => void) | undefined

/** What there is to know of the place where a context menu is wanted. */
export function placeOf({ target, clientX, clientY }: MouseEvent): Parameters<GuardRequests['contextMenu']>[0] {
  const field = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target : undefined
  const editable = target instanceof HTMLElement && target.matches(':read-write')
  const secret = field?.type === 'password'
  const selected = Boolean(getSelection()?.toString())
  const caret = editable && !secret && target.spellcheck ? document.caretPositionFromPoint(clientX, clientY) : null
  const word = caret ? wordAt(field ? field.value : (caret.offsetNode.nodeValue ?? ''), caret.offset) : undefined

  selectWord = undefined
  if (caret && word) {
    const [node, from, to] = [caret.offsetNode, word.index, word.index + word[0].length]
    selectWord = () =>
      field ? field.setSelectionRange(from, to) : getSelection()?.setBaseAndExtent(node, from, node, to)
  }
  return { editable, selected, secret, word: word?.[0] }
}

/** As typing would, so that the editor hears of it and can undo it. */
export function replaceWord(word: string): void {
  if (!selectWord) return
  selectWord()
  selectWord = undefined
  document.execCommand('insertText', false, word)
}

function wordAt(text: string, offset: number): RegExpExecArray | undefined {
  return [...text.matchAll(WORD)].find((word) => word.index <= offset && offset <= word.index + word[0].length)
}
