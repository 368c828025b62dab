// The e-book as a reader will see it, before the file is made.
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { isRtl } from '../../shared/book/languages'
import { titleOrUntitled } from '../../shared/publish/bookPackage'
import { capitalized, clamp, isWhole } from '../../shared/values'
import { useStageSize } from '../design/Board'
import { Button, IconButton } from '../design/Button'
import { Select } from '../design/fields'
import { Icon } from '../design/Icon'
import { readLocal, useLocal, writeLocal } from '../design/localStorage'
import { Modal } from '../design/Modal'
import { Bar, Empty, Waiting } from '../design/messages'
import { Choices } from '../design/OneOf'
import { PageJump } from '../design/PageJump'
import { Stepper } from '../design/Stepper'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot } from '../root/useRoot'
import { type KindleProof, makeKindleProof } from './jobs'
import { useKindlePages } from './kindlePages'
import { publishingOf } from './state'
import './kindleProof.css'

const DEVICES = ['kindle', 'tablet', 'phone'] as const
const PREVIEW_DEVICES = {
  kindle: { width: 456, height: 608, side: 34, bezel: 26, corner: 22 },
  tablet: { width: 600, height: 960, side: 44, bezel: 20, corner: 26 },
  phone: { width: 375, height: 780, side: 22, bezel: 12, corner: 46 },
}
/** The title line and the page line, as `.device` draws them. */
const BARS = 40 + 36

const COLOURS = ['white', 'sepia', 'black'] as const
const PAGE_COLOURS = {
  white: { background: '#ffffff', color: '#1a1a1a' },
  sepia: { background: '#f4ecd8', color: '#5b4636' },
  black: { background: '#000000', color: '#e6e6e6' },
}

const PREVIEW_TEXT_SIZES = [13, 15, 17, 19, 22, 25, 29, 34]

const named = <Value extends string>(value: Value) => ({ value, children: capitalized(value) })

interface Props {
  onClose(): void
}

export default function KindleProofView({ onClose }: Props) {
  const root = useGetRoot()
  const { value: book, problem } = useAwaited(() => makeKindleProof(root()), [])
  return (
    <Modal whole className="proof kindle-proof" aria-label="Proof book" onClose={onClose}>
      {book ? (
        <Reader book={book} onClose={onClose} />
      ) : (
        <>
          <div className="toolbar">
            <h1 className="say heading cut">Kindle eBook</h1>
            <ExitButton onClose={onClose} />
          </div>
          {problem ? <Empty icon="warning" says={problem} /> : <Waiting says="Laying out the pages…" />}
        </>
      )}
    </Modal>
  )
}

function ExitButton({ onClose }: Props) {
  return (
    <Button look="quiet" title="Close the proof and go back to writing (Esc)" onClick={onClose}>
      <Icon name="close" />
      Exit
    </Button>
  )
}

function Reader({ book, onClose }: Props & { book: KindleProof }) {
  const { pkg, words, problem, bookWarnings } = book
  const root = useGetRoot()
  const [deviceName, setDevice] = useLocal('proof.device', DEVICES)
  const [colour, setColour] = useLocal('proof.theme', COLOURS)
  const [size, setSize] = useState(() =>
    clamp(Math.round(Number(readLocal('proof.size'))) || 0, 0, PREVIEW_TEXT_SIZES.length - 1),
  )
  const { stage, room } = useStageSize()
  const { width, height, side, bezel, corner } = PREVIEW_DEVICES[deviceName]
  const area = useMemo(
    () => ({ width: width - 2 * side, height: height - BARS, gap: 2 * side, fontSize: PREVIEW_TEXT_SIZES[size] ?? 0 }),
    [width, height, side, size],
  )
  const paging = useKindlePages(pkg, area)
  const { page, pages, turnTo } = paging
  const rtl = isRtl(pkg.meta.language)
  const title = titleOrUntitled(pkg.meta)

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const [back, forward] = [page - 1, page + 1]
    const keys: Record<string, number> = {
      ArrowLeft: rtl ? forward : back,
      ArrowRight: rtl ? back : forward,
      PageUp: back,
      PageDown: forward,
      ' ': forward,
      Home: 0,
      End: pages - 1,
    }
    const to = keys[event.key]
    if (to === undefined || event.target instanceof HTMLInputElement) return
    event.preventDefault()
    event.stopPropagation()
    turnTo(to)
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKey(event)
    addEventListener('keydown', listener, true)
    return () => removeEventListener('keydown', listener, true)
  }, [])

  function changeSize(size: number): void {
    setSize(size)
    writeLocal('proof.size', String(size))
  }

  function showPrintProof(): Promise<void> {
    onClose()
    return publishingOf(root()).openProof()
  }

  const outer = { width: width + 2 * bezel, height: height + 2 * bezel }
  const scale = clamp(Math.min((room.height - 16) / outer.height, (room.width - 120) / outer.width), 0, 1)
  const sizes = { '--w': width, '--h': height, '--side': side, '--bezel': bezel, '--corner': corner }
  const deviceStyle = Object.fromEntries(Object.entries(sizes).map(([name, pixels]) => [name, `${pixels}px`]))
  const shift = paging.column * (area.width + area.gap) * (rtl ? 1 : -1)

  return (
    <>
      <div className="toolbar">
        <h1 className="say heading cut" title={title}>
          Kindle eBook · {title}
        </h1>
        <Choices label="Device" options={DEVICES.map(named)} value={deviceName} onChange={setDevice} />
        <Choices label="Page color" options={COLOURS.map(named)} value={colour} onChange={setColour} />
        <Stepper
          label="Text size"
          less="Smaller text"
          more="Larger text"
          min={0}
          max={PREVIEW_TEXT_SIZES.length - 1}
          value={size}
          shows={`Aa ${size + 1}`}
          onChange={changeSize}
        />
        <Select
          label="Go to chapter"
          width={132}
          options={paging.sections.map(({ title }, value) => ({ value, label: title }))}
          value={paging.section}
          onChange={paging.goToSection}
        />
        <PageJump
          page={page + 1}
          pages={pages}
          keys={rtl ? ['→', '←'] : ['←', '→']}
          onGo={(typed) => isWhole(typed, 1) && turnTo(typed - 1)}
        />
        <span className="count">{words.toLocaleString()} words</span>
        <Button title="The printed book, page by page" onClick={showPrintProof}>
          Print Book View
        </Button>
        <ExitButton onClose={onClose} />
      </div>
      {problem && <Bar tone="failed" says={problem} />}
      {bookWarnings.map((warning) => (
        <Bar key={warning} tone="warning" says={warning} />
      ))}
      <div className="stage" ref={stage} dir={rtl ? 'rtl' : undefined}>
        <IconButton icon="back" label="Previous page" aria-disabled={page === 0} onClick={() => turnTo(page - 1)} />
        <div dir="ltr" style={{ width: outer.width * scale, height: outer.height * scale }}>
          <div className="device" style={{ ...deviceStyle, scale }}>
            <div style={PAGE_COLOURS[colour]}>
              <small>
                <span className="cut">{title}</span>
              </small>
              <div className="text">
                <div ref={paging.shownRef} style={{ translate: `${shift}px` }} />
              </div>
              <small role="status" aria-busy={paging.counting}>
                <span>
                  Page {page + 1} of {pages}
                </span>
                <span>{pages > 1 ? Math.round((100 * page) / (pages - 1)) : 100}%</span>
              </small>
              <div className="turn left" aria-hidden="true" onClick={() => turnTo(page + (rtl ? 1 : -1))} />
              <div className="turn right" aria-hidden="true" onClick={() => turnTo(page + (rtl ? -1 : 1))} />
            </div>
          </div>
        </div>
        <IconButton icon="back" label="Next page" aria-disabled={page === pages - 1} onClick={() => turnTo(page + 1)} />
      </div>
      <div className="counting" ref={paging.countingRef} />
    </>
  )
}
