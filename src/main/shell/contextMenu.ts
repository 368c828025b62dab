import type { MenuItem } from '../../desktop/menu'
import type { ContextMenuRequest, ShellWindow } from '../../desktop/port'

const MAX_SUGGESTIONS = 6

export async function showContextMenu(window: ShellWindow, place: ContextMenuRequest): Promise<void> {
  const items = [...spellingItems(window, place), ...clipboardItems(place)]
  if (items.length) await window.popUpMenu(items)
}

function spellingItems(window: ShellWindow, { misspelled }: ContextMenuRequest): MenuItem[] {
  if (!misspelled) return []
  const suggestions = misspelled.suggestions
    .slice(0, MAX_SUGGESTIONS)
    .map((word) => ({ label: word.replaceAll('&', '&&'), run: () => window.replaceMisspelling(word) }))
  return [
    ...(suggestions.length ? suggestions : [{ label: 'No suggestions', disabled: true }]),
    'separator',
    { label: 'Learn Spelling', run: () => window.learnSpelling(misspelled.word) },
    'separator',
  ]
}

function clipboardItems({ editable, selected, canCut, canCopy, canPaste }: ContextMenuRequest): MenuItem[] {
  if (!editable && !selected) return []
  return [
    { role: 'cut', disabled: !canCut },
    { role: 'copy', disabled: !canCopy },
    { role: 'paste', disabled: !canPaste },
  ]
}
