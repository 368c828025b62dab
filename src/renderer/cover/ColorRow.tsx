// A colour's well, its shelf of nine swatches, and the picker or swatch editor that they open.
import { type MouseEvent, type ReactNode, useEffect, useRef } from 'react'
import { asList, hexColor, parseJson } from '../../shared/values'
import { IconButton } from '../design/Button'
import { ColorPicker } from '../design/ColorPicker'
import { ColorWell } from '../design/fields'
import { readLocal, writeLocal } from '../design/localStorage'
import { Modal } from '../design/Modal'
import { SettingsRow } from '../design/SettingsRow'
import { BACK_COLOR, drawnColor, FRONT_COLOR, withColor, withColorAsIn } from './colorEdits'
import { type Designer, designOf, STORAGE_KEYS } from './designer'
import { useCover, useDesigner } from './useDesigner'

const COVER_SWATCHES = [
  '#821a12',
  '#d18c15',
  '#fce321',
  '#3a8021',
  '#27718f',
  '#3c158a',
  '#761b85',
  '#851b61',
  '#001635',
]
/** A click on a swatch waits so long for a second one. */
const SWATCH_CLICK_MS = 250
/** A slower double click takes its first click back. */
const DOUBLE_CLICK_MS = 4 * SWATCH_CLICK_MS

function readSwatches(): string[] {
  const stored = asList(parseJson(readLocal(STORAGE_KEYS.swatches) ?? ''))
  const valid = stored.length <= COVER_SWATCHES.length && stored.every((color) => hexColor(color))
  return COVER_SWATCHES.map((standard, index) => String((valid && stored[index]) || standard).toLowerCase())
}

export function setColor(designer: Designer, key: string, color: string | undefined, undoable = true): void {
  const before = designer.design
  if (!designer.commit(withColor(before, key, color), undoable) || key !== BACK_COLOR) return
  if (!color) clearBackNotice(designer)
  const hidden = (designer.design.backHidden?.length ?? 0) - (before.backHidden?.length ?? 0)
  if (hidden <= 0) return
  const [picture, is, it] = hidden === 1 ? ['picture', 'is', 'it'] : ['pictures', 'are', 'them']
  designer.say(
    'back',
    `The ${picture} filling the back and spine ${is} hidden so the color shows. Layers shows ${it} again, and so does Same as the front.`,
  )
}

function clearBackNotice(designer: Designer): void {
  if (designer.state.notice?.at === 'back') designer.set({ notice: null })
}

export function togglePicker(designer: Designer, key: string): void {
  const { colorEdit } = designer.state
  if (colorEdit?.key === key && colorEdit.swatch === undefined) designer.closeColorEdit()
  else designer.openColorEdit(key)
}

/** The picker of one colour, while it is open: in place, or over the window when it edits a swatch. */
export function OpenPicker({ colorKey: key, title }: { colorKey: string; title: string }) {
  const designer = useDesigner()
  const edit = useCover(({ colorEdit }) => colorEdit?.key === key && colorEdit)
  if (!edit) return null
  const { swatch, before } = edit

  function save(color: string): void {
    if (swatch !== undefined) writeLocal(STORAGE_KEYS.swatches, JSON.stringify(readSwatches().with(swatch, color)))
    setColor(designer, key, color, false)
    designer.closeColorEdit()
    designer.stoppedByLock()
  }

  function cancel(): void {
    designer.commit(withColorAsIn(designer.design, key, before), false)
    if (!designer.design.backHidden) clearBackNotice(designer)
    designer.closeColorEdit()
  }

  const handlers = {
    onPreview: (color: string) => setColor(designer, key, color, false),
    onSave: save,
    onCancel: cancel,
  }
  if (swatch === undefined) return <ColorPicker key={key} title={title} value={drawnColor(before, key)} {...handlers} />
  const standard = COVER_SWATCHES[swatch] ?? ''
  const name = `Swatch ${swatch + 1}`
  return (
    <Modal className="dialog cover-swatch-editor" aria-label={name} onClose={() => designer.closeColorEdit()}>
      <ColorPicker
        title={name}
        value={readSwatches()[swatch] ?? standard}
        onReset={() => save(standard)}
        {...handlers}
      />
    </Modal>
  )
}

export function SwatchRow({ colorKey: key, color }: { colorKey: string; color: string }) {
  const designer = useDesigner()
  // Also what redraws the row when the editor has stored a swatch and closes.
  const edited = useCover(({ colorEdit }) => (colorEdit?.key === key ? colorEdit.swatch : undefined))
  const swatches = readSwatches()
  const chosen = swatches.indexOf(color.toLowerCase())
  const waiting = useRef<{ timer: number; apply(): void }>(undefined)
  const last = useRef<{ index: number; at: number; takeBack(): void }>(undefined)
  useEffect(() => () => waiting.current?.apply(), [])

  function stopWaiting(): void {
    clearTimeout(waiting.current?.timer)
    waiting.current = undefined
  }

  function press({ detail: clicks }: MouseEvent, index: number): void {
    stopWaiting()
    function apply(): void {
      stopWaiting()
      designer.closeColorEdit()
      const before = designer.design
      setColor(designer, key, swatches[index])
      const takeBack = () => designer.commit(withColorAsIn(designer.design, key, before), false)
      last.current = { index, at: Date.now(), takeBack }
    }
    if (clicks === 0) apply()
    else if (clicks === 1) waiting.current = { timer: window.setTimeout(apply, SWATCH_CLICK_MS), apply }
  }

  function edit(index: number): void {
    stopWaiting()
    if (last.current?.index === index && Date.now() - last.current.at < DOUBLE_CLICK_MS) last.current.takeBack()
    designer.openColorEdit(key, index)
  }

  return (
    <span className="swatches spines">
      {swatches.map((swatch, index) => {
        const label = `${key === FRONT_COLOR ? 'Background' : 'Color'} ${swatch}`
        return (
          <button
            key={index}
            type="button"
            style={{ background: swatch }}
            title={label}
            aria-label={label}
            aria-pressed={index === chosen}
            onClick={(event) => press(event, index)}
            onDoubleClick={() => edit(index)}
          />
        )
      })}
      {chosen >= 0 && (
        <span className="edit" style={{ gridColumn: `${chosen + 1} / span 1` }}>
          <IconButton
            icon="pencil"
            label={edited === chosen ? 'Close the picker' : 'Change this spine’s color'}
            onClick={() => designer.openColorEdit(key, chosen)}
          />
        </span>
      )}
    </span>
  )
}

interface WellProps {
  colorKey: string
  /** The well's name for a screen reader. */
  label: string
  title?: string
  /** For a layer that is not on the cover yet. */
  color?: string
}

export function Well({ colorKey: key, label, title = label, color }: WellProps) {
  const designer = useDesigner()
  const drawn = useCover((state) => drawnColor(designOf(state), key))
  const open = useCover(({ colorEdit }) => colorEdit?.key === key && colorEdit.swatch === undefined)
  return (
    <ColorWell
      label={label}
      title={title}
      color={color ?? drawn}
      aria-expanded={open}
      onClick={() => togglePicker(designer, key)}
    />
  )
}

interface RowProps extends WellProps {
  name?: string
  color: string
  pickerTitle: string
  /** In place of the swatches. */
  children?: ReactNode
}

export function ColorRow({ name = 'Color', pickerTitle, children, ...well }: RowProps) {
  return (
    <>
      <SettingsRow label={name}>
        <span className="inline">
          <Well {...well} />
          {children === undefined ? <SwatchRow colorKey={well.colorKey} color={well.color} /> : children}
        </span>
      </SettingsRow>
      <OpenPicker colorKey={well.colorKey} title={pickerTitle} />
    </>
  )
}
