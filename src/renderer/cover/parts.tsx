// Small parts that several of the designer's panes share.

import type { ComponentProps, ReactNode } from 'react'
import { coverSizeLines, spreadFigures } from '../../shared/cover/printedCover'
import { Button, LinkButton } from '../design/Button'
import { Fold } from '../design/Fold'
import { Slider } from '../design/fields'
import { HintIcon } from '../design/HintIcon'
import { writeLocal } from '../design/localStorage'
import { Bar } from '../design/messages'
import { Problem } from '../design/Problem'
import { SettingsRow } from '../design/SettingsRow'
import { ReadOnlyBar } from '../root/readOnly'
import { isNotHeld, type Notice, printedDesign, STORAGE_KEYS, sizeOf } from './designer'
import { makeTemplateFile } from './fileCommands'
import { useBusy, useCover, useDesigner } from './useDesigner'

export const NO_WRAP = 'A spiral-bound book has no wrap-around cover'

export function FoldingPanel({
  id,
  title,
  hint,
  children,
}: {
  id: string
  title: string
  hint: string
  children: ReactNode
}) {
  const designer = useDesigner()
  const open = useCover((state) => !state.folded.includes(id))

  function toggle(): void {
    const { folded: before } = designer.state
    const folded = open ? [...before, id] : before.filter((other) => other !== id)
    designer.set({ folded })
    writeLocal(STORAGE_KEYS.folded, JSON.stringify(folded))
  }

  return (
    <Fold title={title} open={open} end={<HintIcon text={hint} />} onToggle={toggle}>
      {open && <div className="stack">{children}</div>}
    </Fold>
  )
}

/** Shows its children, but greys them and takes no input while `off`. */
export function Dimmed({ off, children }: { off: boolean; children: ReactNode }) {
  return (
    <div className="stack cover-dimmed" inert={off}>
      {children}
    </div>
  )
}

/** `label` is the slider's name for a screen reader. */
export function RangeRow({ name, end, ...slider }: ComponentProps<typeof Slider> & { name: string; end?: ReactNode }) {
  return (
    <SettingsRow label={name} end={end}>
      <Slider {...slider} />
    </SettingsRow>
  )
}

export function SizeLines({ title }: { title?: string }) {
  const size = useCover(sizeOf)
  const spec = useCover(printedDesign)
  return (
    <p className="note num cover-lines" title={title}>
      {coverSizeLines(spreadFigures(size, spec)).join('\n')}
    </p>
  )
}

export function TemplateFileButton({ title }: { title?: string }) {
  const designer = useDesigner()
  const busy = useCover((state) => state.busy)
  return (
    <Button title={title} disabled={busy !== null} onClick={() => makeTemplateFile(designer)}>
      {busy === 'template' ? 'Making…' : 'Cover Template…'}
    </Button>
  )
}

/** The note that the last command left for this place. */
export function NoticeLine({ at, link = 'View file in folder' }: { at: Notice['at']; link?: string }) {
  const { api } = useDesigner()
  const notice = useCover(({ notice, busy }) => !busy && notice?.at === at && notice)
  if (!notice) return null
  const { text, made } = notice
  return (
    <p className="note" role="status">
      {text} {made && <LinkButton onClick={() => api.showInFolder(made.path)}>{link}</LinkButton>}
    </p>
  )
}

/** A failed save stays until a save succeeds, whatever else is done meanwhile. */
export function ProblemLine() {
  const { problem, saveError } = useCover(({ problem, saveError }) => ({ problem, saveError }))
  if (!problem && !saveError) return null
  return (
    <div className="stack cover-problem">
      <Problem says={saveError && `The cover is not saved yet. ${saveError}`} />
      <Problem says={problem !== saveError && problem} />
    </div>
  )
}

export function LockedBar() {
  const designer = useDesigner()
  const busy = useBusy()
  const { locked, hasDesign } = useCover((state) => ({ locked: state.publishedLock, hasDesign: state.design !== null }))
  const notHeld = useCover(isNotHeld)
  if (notHeld) return <ReadOnlyBar part="cover" />
  if (!locked) return null
  const title = hasDesign
    ? 'Open the cover to change (a copy of it is kept first, under Earlier covers)'
    : 'Open the cover to change'
  return (
    <Bar icon="lock" says="This book is published, so its cover is locked.">
      <Button title={title} disabled={busy} onClick={() => designer.askToUnlock()}>
        Edit Anyway…
      </Button>
    </Bar>
  )
}
