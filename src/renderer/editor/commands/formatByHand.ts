// Formatting that overrides the book's Styles. Setting it asks first; going back to the style never does.
import type { ChainedCommands, Editor } from '@tiptap/core'
import { firstFamily } from '../../../shared/fonts/fontList'
import { readLocal, writeLocal } from '../../design/localStorage'

export const OVERRIDES_DONT_ASK = 'overrides.dontAsk'

/** Resolves to null when the author declines. */
type Asker = (what: string) => Promise<{ dontAsk: boolean } | null>

let asker: Asker | null = null

export function setFormatByHandAsker(ask: Asker | null): void {
  asker = ask
}

function formatByHand(editor: Editor, what: string, change: (chain: ChainedCommands) => ChainedCommands): void {
  const apply = () => !editor.isDestroyed && editor.isEditable && change(editor.chain()).run()
  if (!asker || readLocal(OVERRIDES_DONT_ASK) === '1') return void apply()
  void asker(what).then((answer) => {
    if (answer?.dontAsk) writeLocal(OVERRIDES_DONT_ASK, '1')
    if (answer) apply()
  })
}

/** Tiptap's own commands leave an empty mark at the caret, and what is typed next would be saved in a bare span. */
function unsetTextStyle(editor: Editor, property: string): void {
  editor
    .chain()
    .setMark('textStyle', { [property]: null })
    .removeEmptyTextStyle()
    .command(({ tr }) => {
      const stored = tr.storedMarks?.find(({ type }) => type.name === 'textStyle')
      if (stored && !Object.values(stored.attrs).some(Boolean)) tr.removeStoredMark(stored)
      return true
    })
    .run()
}

/** The element of the text block that holds the caret. */
function blockElement({ state, view }: Editor): HTMLElement | undefined {
  const { $from } = state.selection
  const element = $from.parent.isTextblock && view.nodeDOM($from.before())
  return element instanceof HTMLElement && element.isConnected ? element : undefined
}

const ALIGNMENT_LABELS = {
  left: 'Alignment: left',
  center: 'Alignment: center',
  right: 'Alignment: right',
  justify: 'Alignment: justified',
}
export type Alignment = keyof typeof ALIGNMENT_LABELS

function computedAlignment(element: HTMLElement): Alignment {
  const { textAlign, direction } = getComputedStyle(element)
  if (textAlign === 'center' || textAlign === 'right' || textAlign === 'justify') return textAlign
  return textAlign === (direction === 'rtl' ? 'start' : 'end') ? 'right' : 'left'
}

/** The alignment that the block at the caret would have without its own. */
function styleAlignment(editor: Editor): Alignment | undefined {
  const element = blockElement(editor)
  const own = element?.style.textAlign
  if (!own) return element && computedAlignment(element)
  // ProseMirror would take the change for input and read the block back. It has no public way to look away.
  const { domObserver } = editor.view as unknown as { domObserver: { stop(): void; start(): void } }
  domObserver.stop()
  element.style.textAlign = ''
  const alignment = computedAlignment(element)
  element.style.textAlign = own
  domObserver.start()
  return alignment
}

export function shownAlignment(editor: Editor): Alignment {
  return editor.state.selection.$from.parent.attrs.textAlign ?? styleAlignment(editor) ?? 'left'
}

export function toggleAlignment(editor: Editor, align: Alignment): void {
  if (styleAlignment(editor) === align) editor.commands.unsetTextAlign()
  else formatByHand(editor, ALIGNMENT_LABELS[align], (chain) => chain.setTextAlign(align))
}

/** In points. */
export const TEXT_SIZE_STEPS = [8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 32, 36, 48, 72]

/** The size that the style gives the block at the caret, to the half point. */
export function styleTextSize(editor: Editor): number {
  const pixels = Number.parseFloat(getComputedStyle(blockElement(editor) ?? editor.view.dom).fontSize)
  return Math.round(pixels * 0.75 * 2) / 2 || 12
}

export function setTextSize(editor: Editor, points: number): void {
  if (points === styleTextSize(editor)) unsetTextStyle(editor, 'fontSize')
  else formatByHand(editor, `Size: ${points} pt`, (chain) => chain.setFontSize(`${points}pt`))
}

export function stepTextSize(editor: Editor, direction: 1 | -1): void {
  const styleSize = styleTextSize(editor)
  const now = Number.parseFloat(editor.getAttributes('textStyle').fontSize) || styleSize
  const sizes = [...TEXT_SIZE_STEPS, styleSize].sort((a, b) => (a - b) * direction)
  const next = sizes.find((size) => (size - now) * direction > 0)
  if (next) setTextSize(editor, next)
}

export function setLineSpacing(editor: Editor, spacing: string | null): void {
  if (spacing) formatByHand(editor, `Line spacing: ${spacing}`, (chain) => chain.setLineHeight(spacing))
  else editor.commands.setLineHeight(null)
}

export function setFont(editor: Editor, fontList: string | null): void {
  if (fontList) formatByHand(editor, `Font: ${firstFamily(fontList)}`, (chain) => chain.setFontFamily(fontList))
  else unsetTextStyle(editor, 'fontFamily')
}

export function setTextColor(editor: Editor, color: string | null): void {
  if (color) formatByHand(editor, 'Text color', (chain) => chain.setColor(color))
  else unsetTextStyle(editor, 'color')
}
