// In the sidebar of the author's own book: where it stands with its editor.

import { countText } from '../../shared/values'
import { Button } from '../design/Button'
import { changedSinceSentOf } from '../reviews/changedSinceSent'
import { reviewsOf } from '../reviews/state'
import { bookTitle } from '../root/book'
import type { Root } from '../root/store'
import { useCommand } from '../root/useCommand'
import { useGetRoot, useRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { goToNextOf } from './nextChangedPage'
import { openServerReview } from './receiving'
import { sendOpenBookToEditor } from './sending'
import { newReviewOf, sharedBookOf } from './state'

/** The hint of the card's section. Undefined when the card does not show. */
export function editorCardHint(root: Root): string | undefined {
  const { project } = root
  if (!project || project.handoff) return undefined
  if (newReviewOf(root)) return 'a review is back'
  if (inEditorView(root)) return undefined
  return project.sentVersion ? `version ${project.sentVersion} sent` : 'not sent yet'
}

export function EditorCard() {
  const root = useGetRoot()
  const version = useRoot(({ project }) => project?.sentVersion ?? 0)
  const review = useRoot(newReviewOf)
  const changed = useRoot((root) => changedSinceSentOf(root).files)
  const { busy, run } = useCommand()
  return (
    <div className="sb-card">
      {review ? (
        <p>
          <b>{review.editor || 'Your editor'}</b> has returned <b>version {review.version}</b> with their changes.
        </p>
      ) : version ? (
        <SentVersion version={version} changed={changed.size} />
      ) : (
        <p>Not sent to an editor yet.</p>
      )}
      <div className="actions">
        {review && (
          <Button
            look="primary"
            title="Open the review here: the changes go onto their pages, the letter under Production Notes"
            disabled={busy}
            onClick={() => run((root) => openServerReview(root, review.id, bookTitle(root)))}
          >
            Review New Changes
          </Button>
        )}
        <Button
          look={review ? undefined : 'primary'}
          title={
            version ? `Send version ${version + 1} to your editor` : 'Invite an editor by email and send them this book'
          }
          onClick={() => sendOpenBookToEditor(root())}
        >
          {version ? 'Send to Editor…' : 'Add an Editor and Send…'}
        </Button>
        {changed.size > 0 && (
          <Button
            title="Go to the next page changed since the last version went"
            onClick={() => goToNextOf(root(), changed)}
          >
            Next Changed Page
          </Button>
        )}
      </div>
    </div>
  )
}

function SentVersion({ version, changed }: { version: number; changed: number }) {
  const stands = useRoot((root) => {
    const sent = sharedBookOf(root)?.versions.find((sent) => sent.version === version)
    // The server knows nothing of a review that came as a file.
    const returned = reviewsOf(root).review?.returnedVersion
    if (sent?.reviews.length || returned === version) return 'has come back from your editor'
    return sent?.openedAt ? 'is with your editor, who has opened it' : 'is with your editor'
  })
  return (
    <p>
      <b>Version {version}</b> {stands}.{' '}
      {changed > 0
        ? `Since it went: ${countText(changed, 'page')} changed, marked yellow.`
        : 'Nothing changed since it went.'}
    </p>
  )
}
