import type { BookMeta } from '../../shared/book/details/details'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import type { CoverDesign } from '../../shared/cover/design'
import { coverBlocks } from '../../shared/cover/drawing'
import { type CoverView, geometryOf } from '../../shared/cover/geometry'
import { boxStyle } from '../../shared/cover/layerStyle'
import { Board, scaleToFit } from './Board'
import { useSyllables } from './useSyllables'

interface Props {
  design: CoverDesign
  meta: BookMeta
  /** The book's trim. */
  size: string
  view: CoverView
  /** The address of a finished cover, which takes the design's place. */
  upload?: string
  /** In pixels. The cover is as large as fits them. */
  width: number
  height: number
}

/** A cover from the same blocks as its exported files. */
export function DrawnCover({ design, meta, size, view, upload, ...room }: Props) {
  const geometry = geometryOf(size, design, view)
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
        coverBlocks(design, meta, geometry).map(({ key, style, text, fit, picture }) => (
          <div key={key} style={style}>
            <Words text={text} language={meta.language} fit={!!fit} />
            {picture && <img src={bookFileUrl(picture.file)} alt="" style={picture.style} />}
          </div>
        ))
      )}
    </Board>
  )
}

function Words({ text = '', language, fit }: { text?: string; language: string; fit: boolean }) {
  return useSyllables(text, language, fit)
}
