import type { GuardRequests } from '../calls'
import { blockOf, isChecked, wordsIn, wordsOf } from './words'

interface PointedWord {
  text: string
  /** False when the word is no longer there: a page can be read again from the disk under an open menu. */
  select(): boolean
}

/** The word that the last context menu was opened on. */
let pointed: PointedWord | undefined

/** What the context menu needs to know about the clicked place. */
export function placeOf({ target, clientX, clientY }: MouseEvent): Parameters<GuardRequests['contextMenu']>[0] {
  const element = target instanceof Element ? target : null
  const field = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target : undefined
  const secret = field?.type === 'password'
  const caret = isChecked(element) && !secret ? document.caretPositionFromPoint(clientX, clientY) : null
  pointed = caret ? (field ? wordInField(field, caret.offset) : wordInText(caret)) : undefined
  const editable = element?.matches(':read-write') === true
  return { editable, selected: Boolean(getSelection()?.toString()), secret, word: pointed?.text }
}

/** As typing would, so that the editor hears of it and can undo it. */
export function replaceWord(word: string): void {
  if (pointed?.select()) document.execCommand('insertText', false, word)
  pointed = undefined
}

function wordInField(field: HTMLInputElement | HTMLTextAreaElement, offset: number): PointedWord | undefined {
  const word = wordsOf(field.value).find(({ from, to }) => from <= offset && offset <= to)
  if (!word) return undefined
  const { text, from, to } = word
  function select() {
    field.setSelectionRange(from, to)
    return field.value.slice(from, to) === text
  }
  return { text, select }
}

function wordInText({ offsetNode, offset }: CaretPosition): PointedWord | undefined {
  const block = blockOf(offsetNode)
  const word = block && wordsIn(block).find(({ range }) => range().isPointInRange(offsetNode, offset))
  if (!word) return undefined
  const range = word.range()
  function select() {
    getSelection()?.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset)
    return range.toString() === word?.text
  }
  return { text: word.text, select }
}
