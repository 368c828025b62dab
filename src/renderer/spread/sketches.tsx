// The small drawings on the arrangement tiles.
import type { PageLayout, SpreadLayout } from '../../shared/spread/arrangements'

/**
 * Each page is 21 wide, so the first ends at 24, where the second starts and the fold is drawn.
 */
const SKETCH_PAGES = [3, 24]

function Page({ x, how }: { x: number; how: PageLayout }) {
  // Bars alone start high on the page; otherwise they go under the picture, which ends at 14 in
  // "above", or into the band from 15 to 21.5.
  const barsAt = how === 'words' ? 11 : 17
  return (
    <>
      <path className="page" d={`M${x} 2h21v21H${x}z`} />
      {how !== 'words' && (
        <path className="pic" d={how === 'above' ? `M${x + 3} 4h15v10h-15z` : `M${x} 2h21v21H${x}z`} />
      )}
      {how === 'band' && <path className="page" d={`M${x + 3} 15h15v6.5h-15z`} />}
      {how !== 'picture' && <path className="bars" d={`M${x + 5} ${barsAt}h11m-11 2.5h8`} />}
    </>
  )
}

/**
 * "across" is drawn as two band pages whose pictures meet at the fold; "band" itself gets a gap
 * there instead of a crease.
 */
export function SpreadLayoutSketch({ how }: { how: SpreadLayout }) {
  return (
    <svg className="sketch" viewBox="0 0 48 25" aria-hidden="true">
      {SKETCH_PAGES.map((x) => (
        <Page key={x} x={x} how={how === 'across' ? 'band' : how} />
      ))}
      {how === 'band' ? <path className="gap" d="M24 2v21" /> : <path className="crease" d="M24 2v21" />}
    </svg>
  )
}

export function PageLayoutSketch({ how }: { how: PageLayout }) {
  return (
    <svg className="sketch" viewBox="0 0 25 25" aria-hidden="true">
      <Page x={2} how={how} />
    </svg>
  )
}
