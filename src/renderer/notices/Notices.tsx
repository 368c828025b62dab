import type { ReactNode } from 'react'
import { Button } from '../design/Button'
import { Icon } from '../design/Icon'
import { focusPage } from '../editor/session/caret'
import { isBlocked } from '../root/account'
import { pageShown } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'
import { missingPicturesSays, partFoldersSays } from './noticeTexts'

/** A bar stands over the page; a notice floats over the window. */
type Form = 'bar' | 'notice'

interface MessageProps {
  form: Form
  tone?: 'warning' | 'good'
  marker?: string
  says: string
  children: ReactNode
}

function Message({ form, tone = 'warning', marker, says, children }: MessageProps) {
  return (
    <div className={`${form} ${tone}`} role={tone === 'good' ? 'status' : 'alert'} data-notice={marker}>
      <Icon name={tone} />
      <p className="say">{says}</p>
      <div className="actions">{children}</div>
    </div>
  )
}

/** The warning when there is one, else the good news. */
function Said({ form }: { form: Form }) {
  const root = useGetRoot()
  const { notice, goodNews } = useRoot(({ notice, goodNews }) => ({ notice, goodNews }))
  const says = notice ?? goodNews
  if (says === null) return null
  return (
    <Message form={form} tone={notice ? 'warning' : 'good'} says={says}>
      <Button look="quiet" onClick={() => (notice ? root().showNotice(null) : root().showGoodNews(null))}>
        OK
      </Button>
    </Message>
  )
}

function BookNotice() {
  const root = useGetRoot()
  const pictures = useRoot((root) => root.missingPictures)
  const partFolders = useRoot((root) => root.project?.partFoldersFound)
  if (pictures)
    return (
      <Message form="notice" marker="pictures" says={missingPicturesSays(pictures)}>
        {pictures.above && (
          <Button look="primary" onClick={() => root().openFolderAbove()}>
            Open “{pictures.above}” Instead
          </Button>
        )}
        <Button onClick={() => root().dismissMissingPictures()}>Not Now</Button>
      </Message>
    )
  if (!partFolders?.length) return null
  return (
    <Message form="notice" marker="parts" says={partFoldersSays(partFolders)}>
      <Button look="primary" onClick={() => root().includePartFolders()}>
        Include Them as Parts
      </Button>
      <Button onClick={() => root().keepPartFoldersApart()}>No, Keep Them Apart</Button>
    </Message>
  )
}

export function FloatingNotices() {
  const overPage = useRoot(pageShown)
  const aboutBook = useRoot((root) => root.notice === null && !isBlocked(root))
  return (
    <div className="notices">
      {aboutBook && <BookNotice />}
      {!overPage && <Said form="notice" />}
    </div>
  )
}

export function PageNotice() {
  return <Said form="bar" />
}

/** The page could not be read, or was changed outside the app. */
export function PageTrouble() {
  const root = useGetRoot()
  const { pageSession, selectPage } = root()
  const current = useRoot((root) => root.current)
  const changedElsewhere = useRoot((root) => root.changedElsewhere)
  const readError = useRoot((root) => root.unreadable && root.saveError)
  // The button that was pressed goes away with its bar, and the author writes on.
  const settle = (choice: Promise<unknown>) => choice.then(() => focusPage(root().editor))
  return (
    <>
      {readError && current && (
        <Message form="bar" says={readError}>
          <Button onClick={() => selectPage(current)}>Try Again</Button>
        </Message>
      )}
      {changedElsewhere && (
        <Message
          form="bar"
          says="This page was changed outside the app while you had it open (another program, or someone you share the book with). Which version do you want? The other one is kept in History."
        >
          <Button onClick={() => settle(pageSession.keepMine())}>Keep Mine</Button>
          <Button onClick={() => settle(pageSession.useTheirs())}>Use the Other Version</Button>
        </Message>
      )}
    </>
  )
}
