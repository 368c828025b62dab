/*
 * Draws a theme as the cover it would make of this book, and finds the picture that such a layout
 * would use. The layout is computed at once, while fitting its words and loading the picture are
 * awaited, so a preview appears first and is completed when the results arrive.
 */
import { useMemo } from 'react'
import { type CoverPicture, photoLayerOf } from '../../shared/cover/photos'
import type { CoverTheme } from '../../shared/cover/themes'
import { DrawnCover } from '../design/DrawnCover'
import { useAwaited } from '../design/useAwaited'
import { sizeOf } from './designer'
import { withFittedWords } from './fitText'
import { schemeInForce, startingDesign } from './layoutCommands'
import { bookPictureFile, layoutPicture } from './pictureCommands'
import { useCover, useDesigner } from './useDesigner'

interface Props {
  theme: CoverTheme
  picture?: CoverPicture
  /** In pixels. */
  width: number
  height: number
}

/** The cover that a theme makes of this book. */
export function ThemePreview({ theme, picture, ...room }: Props) {
  const designer = useDesigner()
  const made = useCover((state) => ({
    project: state.project,
    meta: state.meta,
    pages: state.pageCount,
    scheme: schemeInForce(state),
  }))
  // The layout reads designer.state, which React does not track. made gathers the parts that
  // matter and is listed as a dependency for that reason alone; without it, the preview would keep
  // an old title or scheme.
  const design = useMemo(() => startingDesign(designer.state, theme, picture), [designer, theme, picture, made])
  // Until the words are fitted, the cover is drawn without its text layers, so words at a size not
  // yet fitted are not shown.
  const { value: fitted } = useAwaited(() => withFittedWords(designer.state, design), [designer, design])
  const wordless = { ...design, layers: design.layers.filter(({ kind }) => kind !== 'text') }
  return <DrawnCover design={fitted ?? wordless} meta={made.meta} size={useCover(sizeOf)} view="front" {...room} />
}

/** The picture that a new layout of this cover gets. */
export function useLayoutPicture(): CoverPicture | undefined {
  const designer = useDesigner()
  // The design's own photo comes first, then the book's picture. The name is used only as a
  // dependency, so that the picture is fetched again when the file changes.
  const file = useCover((state) => (state.design && photoLayerOf(state.design)?.file) || bookPictureFile(state))
  return useAwaited(() => layoutPicture(designer), [designer, file]).value
}
