// At the top of the sidebar of an editor's copy: whose book it is, and the steps of reviewing it.
import type { Handoff } from '../../shared/exchange/handoff'
import {
  copyClosedSays,
  copySays,
  mayPublishCopy,
  publishAllowedNote,
  returnLabel,
  returnsToWhom,
  senderSaid,
} from '../../shared/exchange/reviewCopy'
import { countText } from '../../shared/values'
import { Button } from '../design/Button'
import { forPlatform } from '../design/platform'
import { copyClosed } from '../root/houseAccess'
import { useCommand } from '../root/useCommand'
import { useGetRoot, useRoot } from '../root/useRoot'
import { goToNextOf } from './nextChangedPage'
import { openSentVersion } from './receiving'
import { startReturnToAuthor } from './returning'
import { authorChangesOf, changedByAuthor, copyViewOf, markAuthorChangesSeen, myChangesShown } from './reviewCopy'
import { newVersionOf } from './state'

function sinceSays({ since, changed = [] }: Handoff): string {
  if (!since) return ''
  if (changed.length === 0) return `. Nothing changed since version ${since}.`
  const count = (kind: string) => changed.filter((page) => page.kind === kind).length
  const added = count('new') > 0 ? ` (${count('new')} new)` : ''
  const removed = count('removed') > 0 ? `, ${count('removed')} removed` : ''
  const pages = countText(changed.length - count('removed'), 'page')
  return `. Since version ${since}: ${pages} changed${added}${removed}, marked yellow (Needs work).`
}

export default function HandoffCard({ handoff }: { handoff: Handoff }) {
  const root = useGetRoot()
  const closed = useRoot(copyClosed)
  const mayPublish = useRoot(({ account }) => mayPublishCopy(handoff, account))
  const newVersion = useRoot(newVersionOf)
  const showing = useRoot(myChangesShown)
  const changed = useRoot(changedByAuthor)
  const { busy, run } = useCommand()
  return (
    <section className="sb-card" aria-label="Your editing copy">
      <p>
        Your editing copy of <b>version {handoff.version}</b>, for <b>{returnsToWhom(handoff)}</b>
        {sinceSays(handoff)}
      </p>
      {!closed && <p className="note">{copySays(handoff)}</p>}
      {mayPublish && <p className="note">{publishAllowedNote(handoff.author)}</p>}
      {closed && <p className="note">{copyClosedSays(handoff)}</p>}
      <div className="actions">
        {newVersion && (
          <Button
            look="primary"
            title={`The author has sent version ${newVersion.version}: open it (your copy of this version stays as it is)`}
            disabled={busy}
            onClick={() => run((root) => openSentVersion(root, newVersion.id))}
          >
            Open Version {newVersion.version}
          </Button>
        )}
        {!closed && (
          <Button look={newVersion ? undefined : 'primary'} onClick={() => startReturnToAuthor(root())}>
            <span className="cut">{returnLabel(handoff)}…</span>
          </Button>
        )}
        {changed.length > 0 && (
          <Button
            title="Go to the next page the author changed since the version before"
            onClick={() => goToNextOf(root(), new Set(changed))}
          >
            Next Changed Page
          </Button>
        )}
        <Button
          title="Mark this page against how it arrived: the words you added in your color, the words you cut struck through. Marks only, read again as you go; an undo that puts the words back clears them."
          aria-pressed={showing}
          onClick={() => root().storeLayout({ showChanges: !showing })}
        >
          {showing ? 'Hide My Changes' : 'Show My Changes'}
        </Button>
        {showing && (
          <Button
            title={forPlatform(
              `Put this page back exactly as it arrived from ${senderSaid(handoff)}, taking all your changes on it off (⌘Z brings your version back)`,
            )}
            onClick={async () => (await import('./sinceArrival')).putPageBackAsArrived(root())}
          >
            Put Back as It Arrived
          </Button>
        )}
      </div>
      {changed.length > 0 && <AuthorsChanges changed={changed} />}
    </section>
  )
}

function AuthorsChanges({ changed }: { changed: string[] }) {
  const root = useGetRoot()
  const changes = useRoot((root) => authorChangesOf(root).value)
  const { authorChangesShown, showAuthorChanges } = useRoot(copyViewOf)
  const current = useRoot((root) => root.current)
  if (!changes) return null
  const { since, pages, seen } = changes
  const unseen = changed.filter((file) => !seen.includes(file))
  return (
    <>
      <p className="note">
        {pages
          ? `The author’s changes since version ${since}, as you returned it: their words in ink with a dotted line, what they cut grey and struck.`
          : `Word by word, the author’s changes can be shown when your copy of version ${since} is on this computer; the pages are marked all the same.`}
      </p>
      <div className="actions">
        {pages && (
          <Button aria-pressed={authorChangesShown} onClick={() => showAuthorChanges(!authorChangesShown)}>
            {authorChangesShown ? 'Hide Author’s Changes' : 'Show Author’s Changes'}
          </Button>
        )}
        {current && unseen.includes(current) && (
          <Button
            title="You have looked at this page: its yellow clears (the marks stay while Show Author’s Changes is on)"
            onClick={() => markAuthorChangesSeen(root(), [current])}
          >
            Mark Page as Seen
          </Button>
        )}
        {unseen.length > 0 && (
          <Button
            title="Every page the author changed: seen, their yellow cleared"
            onClick={() => markAuthorChangesSeen(root(), '*')}
          >
            Mark All as Seen
          </Button>
        )}
      </div>
    </>
  )
}
