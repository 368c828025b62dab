import type { EditorState } from '@tiptap/pm/state'
import { type KeyboardEvent, type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Button, IconButton } from '../design/Button'
import { Input } from '../design/fields'
import { forPlatform } from '../design/platform'
import { takeFocus } from '../design/writtenAhead'
import { findState } from '../editor/commands/findReplace'
import { useEditorValue } from '../root/useEditorValue'
import { useRoot } from '../root/useRoot'
import { textShown } from '../spread/state'
import { findBarOf } from './state'
import './writing.css'

const LONGEST_PRESET = 200

function selectedText({ doc, selection }: EditorState): string {
  return doc.textBetween(selection.from, selection.to, ' ').slice(0, LONGEST_PRESET)
}

export function FindBar() {
  const shown = useRoot((root) => findBarOf(root).open && textShown(root))
  return shown && <OpenFindBar />
}

function OpenFindBar() {
  const { showReplace, toReplace, focusToken, toggleReplace, close } = useRoot(findBarOf)
  const editor = useRoot((root) => root.editor)
  const [openedToken, loadedToken] = useRoot((root) => [root.openedToken, root.loadedToken])
  const takesInput = useRoot((root) => root.takesInput)
  const count = useEditorValue((state) => findState(state).matches.length)
  const current = useEditorValue((state) => findState(state).current)
  const [term, setTerm] = useState(() => selectedText(editor.state))
  const [replacement, setReplacement] = useState('')
  const [matchCase, setMatchCase] = useState(false)
  const findField = useRef<HTMLInputElement>(null)
  const replaceField = useRef<HTMLInputElement>(null)

  useLayoutEffect(() => void editor.commands.setFindTerm(term, matchCase), [term, matchCase])
  // A page that is loaded comes without a search. It may have the focus, and the next key would replace a selected match.
  const markMatches = (shows: boolean) =>
    void (findState(editor.state).term || editor.commands.markMatches(term, matchCase, shows))
  useLayoutEffect(() => markMatches(true), [editor, openedToken])
  useLayoutEffect(() => markMatches(false), [loadedToken])
  useEffect(() => () => void (editor.isDestroyed || editor.commands.clearFind()), [editor])

  // Also from the page, where Replace All leaves the focus.
  useEffect(() => {
    const { dom } = editor.view
    const onKeyDown = ({ key, isComposing }: globalThis.KeyboardEvent) => key === 'Escape' && !isComposing && close()
    dom.addEventListener('keydown', onKeyDown)
    return () => dom.removeEventListener('keydown', onKeyDown)
  }, [editor, close])

  useLayoutEffect(() => {
    const field = (toReplace && findField.current?.value && replaceField.current) || findField.current
    takeFocus(() => {
      field?.focus()
      field?.select()
    })
  }, [focusToken, showReplace])

  const replaceable = takesInput && count > 0
  const replace = (command: 'replaceCurrent' | 'replaceAll') =>
    editor.isEditable && editor.commands[command](replacement)

  function replaceByButton(): void {
    replace('replaceCurrent')
    // After the last match the button is turned off, and the keyboard would be nowhere.
    if (findState(editor.state).matches.length === 0) editor.view.focus()
  }

  function replaceAll(): void {
    // Undo must reach the page next, not the field that had the focus.
    if (replace('replaceAll')) editor.view.focus()
  }

  /** A button takes the keyboard from the page: the next key would replace the match that it selects there. */
  function onMouseDown(event: MouseEvent<HTMLElement>): void {
    const pressed = (event.target as Element).closest<HTMLElement>('button, input')
    if (pressed) pressed.focus()
    // Beside them, and on a button that is turned off, it would be lost.
    else event.preventDefault()
  }

  function closeBar(): void {
    close()
    editor.view.focus()
  }

  const onKey = (key: string, action: (event: KeyboardEvent) => unknown) => (event: KeyboardEvent) => {
    if (event.key !== key || event.nativeEvent.isComposing) return
    event.preventDefault()
    action(event)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: screen readers know the role better than the search element
    <div
      className="findbar"
      role="search"
      aria-label="Find on this page"
      onKeyDown={onKey('Escape', closeBar)}
      onMouseDown={onMouseDown}
    >
      <div className="bar">
        <IconButton
          icon={showReplace ? 'chevron-down' : 'chevron-right'}
          label="Show replace"
          aria-expanded={showReplace}
          onClick={toggleReplace}
        />
        <Input
          ref={findField}
          placeholder="Find"
          label="Find"
          value={term}
          onChange={setTerm}
          onKeyDown={onKey('Enter', ({ shiftKey }) => editor.commands[shiftKey ? 'findPrevious' : 'findNext']())}
        />
        <span className="count" role="status">
          {term && (count > 0 ? `${current + 1} of ${count}` : 'No results')}
        </span>
      </div>
      {showReplace && (
        <div className="bar replace">
          <Input
            ref={replaceField}
            placeholder="Replace with"
            label="Replace with"
            value={replacement}
            onChange={setReplacement}
            onKeyDown={onKey('Enter', () => replace('replaceCurrent'))}
          />
          <Button disabled={!replaceable} onClick={replaceByButton}>
            Replace
          </Button>
          <Button disabled={!replaceable} onClick={replaceAll}>
            All
          </Button>
        </div>
      )}
      {/* Last, so that Tab goes from one field to the other. */}
      <div className="bar tools">
        <Button look="quiet" aria-pressed={matchCase} onClick={() => setMatchCase(!matchCase)}>
          Match case
        </Button>
        <IconButton
          icon="up"
          label="Previous match"
          title={forPlatform('Previous (⇧Enter)')}
          onClick={() => editor.commands.findPrevious()}
        />
        <IconButton icon="down" label="Next match" title="Next (Enter)" onClick={() => editor.commands.findNext()} />
        <IconButton icon="close" label="Close find" title="Close (Esc)" onClick={closeBar} />
      </div>
    </div>
  )
}
