/*
 * Turns the open book's handoff into the watermark attributes of its sheets. `markOf` derives the
 * mark from the state, the hook fetches the picture if the mark names one, and both are then made
 * into one CSS image. Without a mark or a page size the attributes are empty.
 */
import { type CSSProperties, useMemo } from 'react'
import { PAGE_SIZES } from '../../shared/book/paper/pageSizes'
import { pageMarkImage, reviewPageMark } from '../../shared/exchange/pageMark'
import { mayPublishCopy } from '../../shared/exchange/reviewCopy'
import { useAwaited } from '../design/useAwaited'
import type { Root } from '../root/store'
import { useRoot } from '../root/useRoot'

function markOf({ project, profile, account }: Root) {
  // A name of spaces alone counts as none, so the email comes next, then 'you'.
  const viewer = profile.name.trim() || account.email || 'you'
  return reviewPageMark(project?.handoff, viewer, mayPublishCopy(project?.handoff, account))
}

/** The attributes under which pageSheet.css draws a review copy's watermark behind every sheet. */
export function usePageMark(): { 'data-watermark'?: string; style?: CSSProperties } {
  const mark = useRoot(markOf)
  const [api, folder, size] = useRoot(({ api, project }) => [api, project?.folder, project?.pageSetup.size] as const)
  const name = mark?.picture
  // The folder is among the dependencies because two books can use the same picture name.
  const { value: picture, waiting } = useAwaited(() => name && api.pageMarkPicture(name), [api, folder, name])
  return useMemo(() => {
    // Draws nothing while the picture loads, so that the sheets do not show another mark first.
    if (!mark || !size || (name && waiting)) return {}
    const { width, height } = PAGE_SIZES[size]
    const { image, tiling } = pageMarkImage(mark, picture, height / width)
    return { 'data-watermark': tiling, style: { '--review-watermark': image } as CSSProperties }
  }, [mark, name, picture, waiting, size])
}
