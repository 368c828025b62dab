import { redoDepth, undoDepth } from '@tiptap/pm/history'
import { IconButton } from '../design/Button'
import { runMenuCommand } from './menuCommands'
import { pageShown } from './root/book'
import { useEditorValue } from './root/useEditorValue'
import { useGetRoot, useRoot } from './root/useRoot'

export function Toolbar() {
  const shown = useRoot(pageShown)
  return (
    <div className="toolbar" role="toolbar" aria-label="Tools">
      {shown && <HistoryTools />}
      {shown && <FitChoice />}
    </div>
  )
}

function HistoryTools() {
  const root = useGetRoot()
  const canUndo = useEditorValue((state) => undoDepth(state) > 0)
  const canRedo = useEditorValue((state) => redoDepth(state) > 0)
  return (
    <div className="group">
      <IconButton icon="undo" label="Undo" disabled={!canUndo} onClick={() => runMenuCommand(root(), 'undo')} />
      <IconButton icon="redo" label="Redo" disabled={!canRedo} onClick={() => runMenuCommand(root(), 'redo')} />
    </div>
  )
}

const FITS = [
  ['page', 'Fit Page'],
  ['width', 'Fit Width'],
  ['full', '100%'],
] as const

function FitChoice() {
  const root = useGetRoot()
  const chosen = useRoot(({ pageFit, zoom }) => (pageFit === 'none' && zoom === 1 ? 'full' : pageFit))
  return (
    <div className="group tail">
      <div className="choices" role="radiogroup" aria-label="Page fit">
        {FITS.map(([fit, label]) => (
          // biome-ignore lint/a11y/useSemanticElements: the design's choices are buttons
          <button
            key={fit}
            type="button"
            role="radio"
            aria-checked={fit === chosen}
            onClick={() => (fit === 'full' ? root().zoomStep('reset') : root().setPageFit(fit))}
          >
            {label}
          </button>
        ))}
      </div>
    </div>
  )
}
