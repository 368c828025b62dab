// Keeps each paragraph of a translation level with its partner in the original, and scrolls the two pages as one.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { Timer } from '../editor/session/timer'
import { hasPartner } from './paragraphMismatch'

const LINING_DELAY_MS = 120

/** For each block its place among those that have a partner. A Note shares the place of the block before it. */
function placesIn(doc: Node): number[] {
  let place = -1
  return doc.children.map((block) => Math.max(0, hasPartner(block) ? ++place : place))
}

interface Lining {
  /** How far down the block in each place is moved, in the sheet's own pixels. */
  shifts: number[]
  /** The place of the block that is marked as a partner. */
  pick?: number
  decorations: DecorationSet
}

/** Blocks are moved, not padded: that leaves their margins, and the style's rules for neighbours, as they are. */
function draw(doc: Node, shifts: number[], pick?: number): Lining {
  const decorations: Decoration[] = []
  const places = placesIn(doc)
  doc.forEach((block, start, index) => {
    const place = places[index] ?? 0
    const shift = shifts[place] ?? shifts.at(-1) ?? 0
    const style = shift >= 0.5 ? `translate: 0 ${shift.toFixed(1)}px` : undefined
    const isPicked = place === pick && hasPartner(block)
    if (style || isPicked)
      decorations.push(
        Decoration.node(start, start + block.nodeSize, { style, class: isPicked ? 'is-partner' : undefined }),
      )
  })
  return { shifts, pick, decorations: DecorationSet.create(doc, decorations) }
}

function paragraphPadsPlugin(key: PluginKey<Lining>): Plugin<Lining> {
  return new Plugin<Lining>({
    key,
    state: {
      init: (_, { doc }) => draw(doc, []),
      apply(tr, lining) {
        const change: Partial<Lining> | undefined = tr.getMeta(key)
        if (change) return draw(tr.doc, change.shifts ?? lining.shifts, change.pick ?? lining.pick)
        if (!tr.docChanged) return lining
        const decorations = lining.decorations.map(tr.mapping, tr.doc)
        // Typing inside a block needs no new drawing. A block that was split or replaced has lost its decoration.
        const intact =
          tr.doc.childCount === tr.before.childCount && decorations.find().length === lining.decorations.find().length
        return intact && lining.pick === undefined ? { ...lining, decorations } : draw(tr.doc, lining.shifts)
      },
    },
    props: {
      decorations: (state) => key.getState(state)?.decorations,
      attributes: (state) => ({ style: `padding-bottom: ${key.getState(state)?.shifts.at(-1) ?? 0}px` }),
    },
  })
}

function sideOf(editor: Editor, paper: HTMLElement, desk: Element) {
  const key = new PluginKey<Lining>('compare-lining')
  editor.registerPlugin(paragraphPadsPlugin(key))
  const shifts = () => key.getState(editor.state)?.shifts ?? []
  const set = (change: Partial<Lining>) => editor.view.dispatch(editor.state.tr.setMeta(key, change))

  // Not `view.nodeDOM`, which walks the page anew for each block.
  const blocks = () =>
    [...editor.view.dom.children]
      .filter(({ classList }) => !classList.contains('ProseMirror-widget'))
      .filter((_, index) => hasPartner(editor.state.doc.maybeChild(index)))

  return {
    desk,
    set,
    blocks,
    /** Where the sheet begins in what the desk scrolls. */
    offset: () => paper.getBoundingClientRect().top - desk.getBoundingClientRect().top + desk.scrollTop,

    /** Where each block would begin unmoved. Undefined for one that is not drawn. */
    tops(): (number | undefined)[] {
      const sheet = paper.getBoundingClientRect()
      const scale = sheet.width / paper.offsetWidth || 1
      const moved = shifts()
      return blocks().map((block, index) => {
        const box = block.getBoundingClientRect()
        return box.height ? (box.top - sheet.top) / scale - (moved[index] ?? moved.at(-1) ?? 0) : undefined
      })
    },

    move(next: number[]): void {
      const now = shifts()
      const same = now.length === next.length && next.every((shift, index) => Math.abs(shift - (now[index] ?? 0)) < 0.5)
      if (!same) set({ shifts: next })
    },

    stop: () => editor.isDestroyed || editor.unregisterPlugin(key),
  }
}

type Side = ReturnType<typeof sideOf>

function lineUp(left: Side, right: Side): void {
  const [leftTops, rightTops] = [left.tops(), right.tops()]
  const shifts = { left: [] as number[], right: [] as number[] }
  let [leftShift, rightShift] = [0, 0]
  for (const [index, leftTop] of leftTops.slice(0, rightTops.length).entries()) {
    const rightTop = rightTops[index]
    const gap = leftTop === undefined || rightTop === undefined ? 0 : rightTop + rightShift - (leftTop + leftShift)
    if (gap > 0) leftShift += gap
    else rightShift -= gap
    shifts.left.push(leftShift)
    shifts.right.push(rightShift)
  }
  left.move(shifts.left)
  right.move(shifts.right)
}

function bringIntoView({ blocks, desk }: Side, index: number): void {
  const block = blocks()[index]
  const [box, window] = [block?.getBoundingClientRect(), desk.getBoundingClientRect()]
  if (box && (box.bottom < window.top || box.top > window.bottom)) block?.scrollIntoView({ block: 'center' })
}

/** Both editors must stand on a `PageSheet`. Returns the function that stops it. */
export function startParagraphLining(original: Editor, translation: Editor): (() => void) | undefined {
  const [leftPaper, rightPaper] = [original, translation].map(({ view }) => view.dom.closest<HTMLElement>('.paper'))
  if (!leftPaper?.parentElement || !rightPaper?.parentElement) return undefined
  const left = sideOf(original, leftPaper, leftPaper.parentElement)
  const right = sideOf(translation, rightPaper, rightPaper.parentElement)
  const listening = new AbortController()
  const { signal } = listening

  const pass = new Timer(window, () => lineUp(left, right))
  const passSoon = () => pass.start(LINING_DELAY_MS)
  const observer = new ResizeObserver(passSoon)

  /** The side that was last scrolled from here, whose own scroll event must not be followed back. */
  let led: Side | undefined
  function follow(leader: Side, follower: Side): void {
    const echo = led === leader
    led = undefined
    const was = follower.desk.scrollTop
    const wanted = leader.desk.scrollTop - leader.offset() + follower.offset()
    if (echo || Math.abs(wanted - was) <= 1) return
    follower.desk.scrollTop = wanted
    if (follower.desk.scrollTop !== was) led = follower
  }

  function pick(index: number, other: Side): void {
    if (signal.aborted) return
    left.set({ pick: index })
    right.set({ pick: index })
    bringIntoView(other, index)
  }

  let caretBlock: number | undefined
  function followCaret(): void {
    const { doc, selection } = translation.state
    // When the whole page is selected, the head stands behind the last block, and no block is its partner.
    const place = placesIn(doc)[selection.$head.index(0)] ?? -1
    if (place === caretBlock || !translation.view.hasFocus()) return
    caretBlock = place
    // Not inside the transaction that moved the caret.
    queueMicrotask(() => pick(place, left))
  }
  function onFocus(): void {
    caretBlock = undefined
    followCaret()
  }

  function onClick({ target }: MouseEvent): void {
    const index = left.blocks().findIndex((block) => block.contains(target as Element))
    if (index >= 0) pick(index, right)
  }

  for (const { view } of [original, translation]) observer.observe(view.dom)
  left.desk.addEventListener('scroll', () => follow(left, right), { signal })
  right.desk.addEventListener('scroll', () => follow(right, left), { signal })
  original.view.dom.addEventListener('click', onClick, { signal })
  translation.on('update', passSoon).on('selectionUpdate', followCaret).on('focus', onFocus)
  lineUp(left, right)
  follow(right, left)

  return () => {
    listening.abort()
    observer.disconnect()
    pass.stop()
    translation.off('update', passSoon).off('selectionUpdate', followCaret).off('focus', onFocus)
    left.stop()
    right.stop()
  }
}
