// Covers as a reader sees them, drawn from the same blocks as the exported files.
import { useMemo } from 'react'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import type { CoverDesign } from '../../shared/cover/design'
import { type Block, coverBlocks } from '../../shared/cover/drawing'
import { type CoverView, geometryOf } from '../../shared/cover/geometry'
import { boxStyle } from '../../shared/cover/layerStyle'
import { type CoverPicture, photoLayerOf } from '../../shared/cover/photos'
import type { CoverTheme } from '../../shared/cover/themes'
import { Board, scaleToFit } from '../design/Board'
import { useAwaited } from '../design/useAwaited'
import { sizeOf } from './designer'
import { fittedSize } from './fittedSize'
import { schemeInForce, startingDesign } from './layoutCommands'
import { bookPictureFile, layoutPicture } from './pictureCommands'
import { useCover, useDesigner } from './useDesigner'
import { useSyllables } from './useSyllables'

/**
 * `ThemePreview` takes the same props except `design`, which it makes itself.
 */
interface Props {
  design: CoverDesign
  view?: CoverView
  /** The picture of a finished cover, in place of the design. */
  upload?: string
  /** The room, in pixels. The cover is as large as fits. */
  width: number
  height: number
}

/**
 * `room` gathers the width and height left over from the props, and the zoom is worked out from
 * them and the geometry. An uploaded picture is laid over the whole panel of the view in place of
 * the blocks, so the caller has to pass a picture and a view that belong together.
 */
export function CoverPreview({ design, view = 'front', upload, ...room }: Props) {
  const meta = useCover((state) => state.meta)
  const geometry = geometryOf(useCover(sizeOf), design, view)
  return (
    <Board
      geometry={geometry}
      zoom={scaleToFit(geometry, room)}
      background={design.background}
      language={meta.language}
    >
      {upload ? (
        <img src={upload} alt="Your uploaded cover" style={boxStyle(geometry.panels.whole)} />
      ) : (
        coverBlocks(design, meta, geometry).map(({ key, ...block }) => <BlockView key={key} {...block} />)
      )}
    </Board>
  )
}

/**
 * Until the fitted size arrives, the block is drawn in the style it came with. The size then
 * replaces `fontSize`, in points. A block without `fit` keeps its own style.
 */
function BlockView({ style, text = '', fit, picture }: Omit<Block, 'key'>) {
  const language = useCover(({ meta }) => meta.language)
  const words = useSyllables(text, !!fit)
  // `fit` goes into the dependencies as text because its identity may change when the blocks are
  // built again. Compared as an object, equal values could start the fitting anew.
  const { value: size } = useAwaited(
    () => fit && fittedSize(fit.layer, text, fit.box, language),
    [JSON.stringify(fit), text, language],
  )
  return (
    <div style={size ? { ...style, fontSize: `${size}pt` } : style}>
      {words}
      {picture && <img src={bookFileUrl(picture.file)} alt="" style={picture.style} />}
    </div>
  )
}

/** The picture that a new layout of this cover would have. */
export function useLayoutPicture(): CoverPicture | undefined {
  const designer = useDesigner()
  // The design's own photo comes first, then the book's picture. `file` is not passed on below: it
  // is there so that another picture makes `layoutPicture` run again.
  const file = useCover((state) => (state.design && photoLayerOf(state.design)?.file) || bookPictureFile(state))
  return useAwaited(() => layoutPicture(designer), [designer, file]).value
}

/** The cover that a theme makes of this book. */
export function ThemePreview({
  theme,
  picture,
  ...room
}: Omit<Props, 'design'> & { theme: CoverTheme; picture?: CoverPicture }) {
  const designer = useDesigner()
  // `startingDesign` reads `designer.state`, which can change while `designer` stays the same
  // object. This selection names the parts whose change must make the design again, and so it
  // stands in the dependencies without being used in the function. A part left out here would
  // leave the preview out of date.
  const made = useCover((state) => ({
    project: state.project,
    pages: state.pageCount,
    scheme: schemeInForce(state),
    language: state.meta.language,
  }))
  const design = useMemo(() => startingDesign(designer.state, theme, picture), [designer, theme, picture, made])
  return <CoverPreview design={design} {...room} />
}
