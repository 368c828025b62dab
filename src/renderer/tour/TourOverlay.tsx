/*
 * Runs a list of tour steps as a card beside a lit part of the window. Steps that could not show
 * are first sifted out; then `wanted` names the step asked for, its screen is brought forward, and
 * `shown` changes only once a target is there. A step whose target does not appear is passed over
 * in the direction of travel. The card measures the targets and places itself around them.
 */
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { Button, CloseButton } from '../design/Button'
import { Modal } from '../design/Modal'
import { listen } from '../root/follow'
import { type Box, placeTourBubble, spotlightOn } from './placing'
import type { TourStep } from './steps'
import './tour.css'

/** Until then the window may still be drawing what the tour's start has changed. */
const SETTLE_MS = 100
/** How many frames a step's target may take to appear. An area's screen has to load first. */
const FRAMES = { afterMoving: 90, inPlace: 20 }

interface Props {
  steps: TourStep[]
  /** Brings what the step is about to the front. */
  onStep(step: TourStep): unknown
  onDone(): void
}

function onScreen(selector: string | undefined): Element[] {
  const element = selector && document.querySelector(selector)
  return element && element.getClientRects().length > 0 ? [element] : []
}

const targetsOf = ({ targets }: TourStep) => targets.flatMap(onScreen)
const moves = ({ area, page, settingsTab }: TourStep) => !!(area || page || settingsTab)

async function targetAppears(step: TourStep): Promise<boolean> {
  // A step that moves to another screen gets 90 frames, about 1.5 seconds at 60 frames a second;
  // one that stays gets 20. A step without targets passes after the first frame.
  for (let frames = moves(step) ? FRAMES.afterMoving : FRAMES.inPlace; frames > 0; frames--) {
    await new Promise(requestAnimationFrame)
    if (step.targets.length === 0 || targetsOf(step).length > 0) return true
  }
  return false
}

export function TourOverlay({ steps: all, onStep, onDone }: Props) {
  const [steps, setSteps] = useState<TourStep[]>()
  /** The step that was asked for. The card keeps the last one until this one's target is there. */
  const [wanted, setWanted] = useState({ index: 0, direction: 1 })
  const [shown, setShown] = useState<TourStep>()
  const [skipped, setSkipped] = useState<TourStep[]>([])

  function move(direction: number): void {
    // Back on the first step returns the same object, so nothing runs again. Going past the last
    // step is allowed: no step has that index, and that ends the tour.
    setWanted((from) => (from.index + direction < 0 ? from : { index: from.index + direction, direction }))
  }

  useEffect(() => {
    // A step that moves is kept untested, because its target may exist only after the move. The
    // others must have a target on screen now, or need none.
    const canShow = (step: TourStep) => moves(step) || step.targets.length === 0 || targetsOf(step).length > 0
    const timer = setTimeout(() => setSteps(all.filter(canShow)), SETTLE_MS)
    return () => clearTimeout(timer)
  }, [all])

  useEffect(() => {
    if (!steps) return
    const step = steps[wanted.index]
    if (!step) return onDone()
    // Set by the cleanup when another step is asked for or the overlay goes, so that a slow answer
    // for this step changes nothing.
    let late = false
    async function show(step: TourStep): Promise<void> {
      // A page that cannot be saved stays in front, and the step is then skipped.
      await Promise.resolve(onStep(step)).catch(() => {})
      const found = await targetAppears(step)
      if (late) return
      // A step that was skipped once and is found on a later visit counts again, so the total on
      // the card can go up as well as down.
      setSkipped((skipped) => [...skipped.filter((other) => other !== step), ...(found ? [] : [step])])
      if (found) setShown(step)
      else setWanted({ ...wanted, index: wanted.index + wanted.direction })
    }
    void show(step)
    return () => {
      late = true
    }
  }, [steps, wanted])

  useEffect(() => {
    // `move` works from the state it is handed, not from a captured index, so this effect need not
    // run again at each step.
    const actions: Record<string, () => void> = { Escape: onDone, ArrowRight: () => move(1), ArrowLeft: () => move(-1) }
    function onKey(event: KeyboardEvent): void {
      if (!actions[event.key]) return
      event.preventDefault()
      event.stopPropagation()
      actions[event.key]?.()
    }
    return listen('keydown', onKey, true)
  }, [onDone])

  const counted = steps?.filter((step) => !skipped.includes(step)) ?? []
  return (
    <Card
      step={shown}
      number={shown ? counted.indexOf(shown) + 1 : 0}
      of={counted.length}
      onMove={move}
      onEnd={onDone}
    />
  )
}

interface CardProps {
  step?: TourStep
  number: number
  of: number
  onMove(direction: number): void
  onEnd(): void
}

function Card({ step, number, of, onMove, onEnd }: CardProps) {
  const id = useId()
  const next = useRef<HTMLButtonElement>(null)
  const [layout, setLayout] = useState<{ hole?: Box; card: { top: number; left: number } }>()

  // Placed before the browser paints, so the new text does not flash at the old step's position.
  useLayoutEffect(() => {
    // The button also serves to find the card's element. Before the first step it is not drawn,
    // and nothing is placed.
    const card = next.current?.closest<HTMLElement>('.tour')
    if (!step || !card) return
    function place(step: TourStep, { offsetWidth: width, offsetHeight: height }: HTMLElement): void {
      const size = { width: window.innerWidth, height: window.innerHeight }
      const boxes = targetsOf(step).map((target) => target.getBoundingClientRect())
      const hole = boxes.length > 0 ? spotlightOn(boxes, size) : undefined
      const clear = onScreen(step.clearOf)[0]?.getBoundingClientRect()
      // Only the box that the card avoids is stretched, not the light. With a hole from 40 to 70
      // and a `clearOf` element from 70 to 110, a card below starts at 124 if it fits there.
      const beside =
        hole && clear
          ? { ...hole, top: Math.min(hole.top, clear.top), bottom: Math.max(hole.bottom, clear.bottom) }
          : hole
      setLayout({ hole, card: placeTourBubble(beside, step.place, { width, height }, size) })
    }
    // Scrolling comes before measuring, or the light would stand where the target was.
    targetsOf(step)[0]?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    place(step, card)
    // With the focus on Next, Enter leads through the tour.
    next.current?.focus()
    // A count that arrives widens its tab.
    const observer = new ResizeObserver(() => place(step, card))
    for (const element of [document.body, ...targetsOf(step)]) observer.observe(element)
    return () => observer.disconnect()
  }, [step])

  const hole = layout?.hole
  const light = hole && {
    top: hole.top,
    left: hole.left,
    width: hole.right - hole.left,
    height: hole.bottom - hole.top,
  }
  return (
    <Modal
      className={step?.list ? 'dialog tour has-list' : 'dialog tour'}
      style={layout?.card}
      data-tour-step={step?.id}
      aria-label={step?.title ?? 'Tour'}
      aria-describedby={id}
      below={step && <div className={light ? 'spotlight' : 'spotlight is-off'} style={light} />}
    >
      {step && (
        <>
          <div className="body" aria-live="polite" aria-atomic="true">
            <p className="note">
              {number} of {of}
            </p>
            <h2 className="heading">{step.title}</h2>
            <p id={id}>{step.body}</p>
            {step.list?.map(({ label, text }) => (
              <p key={label}>
                <b>{label}</b>
                <br />
                {text}
              </p>
            ))}
          </div>
          <CloseButton aria-label="End the tour" title="End the tour (Esc)" onClick={onEnd} />
          <footer role="none">
            {number > 1 && <Button onClick={() => onMove(-1)}>Back</Button>}
            <span className="spacer" />
            <Button ref={next} look="primary" onClick={() => onMove(1)}>
              {number === of ? 'Done' : 'Next'}
            </Button>
          </footer>
        </>
      )}
    </Modal>
  )
}
