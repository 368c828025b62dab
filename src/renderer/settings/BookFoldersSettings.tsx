import { useState } from 'react'
import type { BookFoldersState } from '../../shared/channels/shelf'
import { countText } from '../../shared/values'
import { Button } from '../design/Button'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { shelfListOf } from '../root/shelf'
import { useGetRoot } from '../root/useRoot'

const shownPath = (folder: string) => folder.replace(/^\/Users\/(?!Shared(\/|$))[^/]+/, '~')

/** The Book folders group of App Settings. */
export function BookFoldersSettings() {
  const root = useGetRoot()
  const { api } = root()
  const first = useAwaited(() => api.bookFolders(), [api])
  const [changed, setChanged] = useState<BookFoldersState>()
  const [said, setSaid] = useState('')
  const { busy, problem, attempt } = useAttempt()
  const state = changed ?? first.value
  if (!state) return null

  function run(step: () => Promise<unknown>): Promise<void> {
    setSaid('')
    return attempt(step)
  }

  async function findBooks(): Promise<void> {
    const { added } = await api.bookFoldersFind()
    if (added === 0) return setSaid('Every book in these folders is already on your Bookshelf.')
    setSaid(`${countText(added, 'book')} added to your Bookshelf.`)
    void shelfListOf(root()).reload()
  }

  return (
    <>
      <h3 className="heading">Book folders</h3>
      <p className="note">
        Where your books are kept. Each time the app starts it looks in these folders and puts every book it finds on
        your Bookshelf. A book you take off the shelf stays off until you open it again.
      </p>
      {state.on ? (
        <div className="stack book-folders">
          {state.folders.length === 0 && <p className="note">No folders yet.</p>}
          <ul className="entries">
            {state.folders.map((folder) => (
              <li key={folder}>
                <span className="say cut" title={folder}>
                  {shownPath(folder)}
                </span>
                <Button
                  aria-label={`Remove ${shownPath(folder)}`}
                  disabled={busy}
                  onClick={() => run(() => api.bookFoldersRemove(folder).then(setChanged))}
                >
                  Remove
                </Button>
              </li>
            ))}
          </ul>
          <div className="actions">
            <Button disabled={busy} onClick={() => run(() => api.bookFoldersAdd().then(setChanged))}>
              Add Folder…
            </Button>
            <Button disabled={busy || state.folders.length === 0} onClick={() => run(findBooks)}>
              {busy ? 'Looking…' : 'Find Books Now'}
            </Button>
          </div>
          <div role="status">
            <Problem says={said} tone="good" />
            <Problem says={problem && 'That didn’t work. Try again.'} />
          </div>
        </div>
      ) : (
        <p className="note">This copy of the app is for testing, so it doesn’t look for your books.</p>
      )}
    </>
  )
}
