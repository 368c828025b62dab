import { Button } from '../design/Button'
import { Bar } from '../design/messages'
import { focusPage } from '../editor/session/caret'
import { isBlocked } from '../root/account'
import { pageReadOnly, pageShown } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'
import { tourRuns } from '../tour/state'
import { missingPicturesSays, partFoldersSays } from './noticeTexts'

/** The warning when there is one, else the good news. */
function Said({ floating = false }) {
  const root = useGetRoot()
  const { notice, goodNews } = useRoot(({ notice, goodNews }) => ({ notice, goodNews }))
  const says = notice ?? goodNews
  if (says === null) return null
  return (
    <Bar floating={floating} tone={notice ? 'warning' : 'good'} says={says}>
      <Button look="quiet" onClick={() => (notice ? root().showNotice(null) : root().showGoodNews(null))}>
        OK
      </Button>
    </Bar>
  )
}

function BookNotice() {
  const root = useGetRoot()
  const pictures = useRoot((root) => root.missingPictures)
  const partFolders = useRoot((root) => root.project?.partFoldersFound)
  if (pictures)
    return (
      <Bar floating tone="warning" data-notice="pictures" says={missingPicturesSays(pictures)}>
        {pictures.above && (
          <Button look="primary" onClick={() => root().openFolderAbove()}>
            Open “{pictures.above}” Instead
          </Button>
        )}
        <Button onClick={() => root().dismissMissingPictures()}>Not Now</Button>
      </Bar>
    )
  if (!partFolders?.length) return null
  return (
    <Bar floating tone="warning" data-notice="parts" says={partFoldersSays(partFolders)}>
      <Button look="primary" onClick={() => root().includePartFolders()}>
        Include Them as Parts
      </Button>
      <Button onClick={() => root().keepPartFoldersApart()}>No, Keep Them Apart</Button>
    </Bar>
  )
}

export function FloatingNotices() {
  const overPage = useRoot(pageShown)
  const aboutBook = useRoot((root) => root.notice === null && !isBlocked(root))
  // It would cover the tabs that the tour points at.
  if (useRoot(tourRuns)) return null
  return (
    <div className="notices">
      {aboutBook && <BookNotice />}
      {!overPage && <Said floating />}
    </div>
  )
}

export function PageNotice() {
  return <Said />
}

/** The page could not be read, was changed outside the app, or became read-only before its last words were saved. */
export function PageTrouble() {
  const root = useGetRoot()
  const { pageSession, selectPage } = root()
  const current = useRoot((root) => root.current)
  const changedElsewhere = useRoot((root) => root.changedElsewhere)
  const readError = useRoot((root) => root.unreadable && root.saveError)
  const stranded = useRoot((root) => pageReadOnly(root) && root.saveState === 'error' && !root.unreadable)
  // The button that was pressed goes away with its bar, and the author writes on.
  const settle = (choice: Promise<unknown>) => choice.then(() => focusPage(root().editor))
  return (
    <>
      {readError && current && (
        <Bar tone="warning" says={readError}>
          <Button onClick={() => selectPage(current)}>Try Again</Button>
        </Bar>
      )}
      {stranded && !changedElsewhere && (
        <Bar tone="warning" says="Your latest words cannot be saved, because this page is read-only now.">
          <Button onClick={() => pageSession.useTheirs()}>Keep Them in History</Button>
        </Bar>
      )}
      {changedElsewhere && (
        <Bar
          tone="warning"
          says="This page was changed outside the app while you had it open (another program, or someone you share the book with). Which version do you want? The other one is kept in History."
        >
          <Button onClick={() => settle(pageSession.keepMine())}>Keep Mine</Button>
          <Button onClick={() => settle(pageSession.useTheirs())}>Use the Other Version</Button>
        </Bar>
      )}
    </>
  )
}
