// Where a tour's spotlight and card stand, in the window's pixels.

const TOUR_GAP = 14
const TOUR_HOLE_MARGIN = 6
const EDGE = 12

export type Place = 'right' | 'left' | 'below' | 'above' | 'center'
export type Box = Record<'top' | 'right' | 'bottom' | 'left', number>

interface Size {
  width: number
  height: number
}

export function spotlightOn(targets: Box[], window: Size): Box {
  const all = (side: keyof Box) => targets.map((target) => target[side])
  return {
    top: Math.max(0, Math.min(...all('top')) - TOUR_HOLE_MARGIN),
    left: Math.max(0, Math.min(...all('left')) - TOUR_HOLE_MARGIN),
    bottom: Math.min(window.height, Math.max(...all('bottom')) + TOUR_HOLE_MARGIN),
    right: Math.min(window.width, Math.max(...all('right')) + TOUR_HOLE_MARGIN),
  }
}

/** On the side that is asked for when the card fits there, else on the roomiest. It never leaves the window. */
export function placeTourBubble(box: Box | undefined, place: Place, card: Size, window: Size) {
  const inWindow = (top: number, left: number) => ({
    top: Math.max(EDGE, Math.min(top, window.height - card.height - EDGE)),
    left: Math.max(EDGE, Math.min(left, window.width - card.width - EDGE)),
  })
  if (!box || place === 'center') return inWindow((window.height - card.height) / 2, (window.width - card.width) / 2)

  const room = { right: window.width - box.right, left: box.left, below: window.height - box.bottom, above: box.top }
  type Side = keyof typeof room
  const fits = (side: Side) =>
    room[side] >= (side === 'right' || side === 'left' ? card.width : card.height) + TOUR_GAP + EDGE
  const roomiest = (Object.keys(room) as Side[]).reduce((best, side) => (room[side] > room[best] ? side : best))
  const side = fits(place) ? place : roomiest

  // A card that must cover some of the box does so at the foot, where it hides the least. What stands beside the box
  // may be the tabs that the card speaks of.
  if (!fits(side) && (side === 'right' || side === 'left')) return inWindow(window.height, box.right - card.width)
  const top = (box.top + box.bottom - card.height) / 2
  const left = (box.left + box.right - card.width) / 2
  if (side === 'right') return inWindow(top, box.right + TOUR_GAP)
  if (side === 'left') return inWindow(top, box.left - TOUR_GAP - card.width)
  return inWindow(side === 'below' ? box.bottom + TOUR_GAP : box.top - TOUR_GAP - card.height, left)
}
