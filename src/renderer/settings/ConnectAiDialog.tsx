import { useEffect, useRef, useState } from 'react'
import { type AiConnectStatus, serverEntry } from '../../shared/ai/connectorSetup'
import { refuse } from '../../shared/errors'
import { CLAUDE_DOWNLOAD } from '../../shared/shell/site'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Icon } from '../design/Icon'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { useCopy } from '../design/useCopy'
import { useRoot } from '../root/useRoot'
import './settings.css'

const NOT_COPIED = 'It could not be copied. Select the text and copy it yourself.'

function claudeSays({ added, claudeFound }: AiConnectStatus): string {
  if (added === 'yes')
    return 'Folvane is added to Claude Desktop. If it is not listed among Claude’s tools yet, quit Claude Desktop and open it again.'
  if (added === 'other')
    return 'Claude Desktop has a Folvane connector from another copy of the app. Add it again to point it at this one.'
  return claudeFound
    ? 'Claude Desktop is on this computer and does not have Folvane yet.'
    : `Claude Desktop was not found. Install it from ${CLAUDE_DOWNLOAD.replace('https://', '')} and open it once, then come back here, or use one of the ways below.`
}

function booksSay(books: number): string {
  return books === 0
    ? 'No books are on your Bookshelf for it yet: sign in and open the books you want your AI to reach.'
    : `Your AI can reach the ${books === 1 ? 'one book' : `${books} books`} on your Bookshelf, never your journals. Private pages stay closed unless you open them above, under Private pages and your AI.`
}

export function ConnectAiDialog({ onClose }: { onClose(): void }) {
  const api = useRoot((root) => root.api)
  const first = useAwaited(() => api.aiConnectStatus(), [api])
  const [changed, setChanged] = useState<AiConnectStatus>()
  const { busy, problem, attempt } = useAttempt()
  const { copied, copy } = useCopy(2500)
  const status = changed ?? first.value
  const claudeButtons = useRef<HTMLDivElement>(null)

  // The button that was pressed is now disabled or gone, so the other one takes the focus.
  useEffect(() => {
    if (changed && !busy && document.activeElement === document.body)
      claudeButtons.current?.querySelector<HTMLElement>(':enabled')?.focus()
  }, [changed, busy])

  const change = (request: () => Promise<AiConnectStatus | null>) =>
    attempt(async () => setChanged((await request()) ?? status))

  const copyButton = (label: string, text: string) => (
    <div className="actions">
      <Button onClick={() => attempt(() => copy(text).catch(() => refuse(NOT_COPIED)))}>
        <Icon name={copied === text ? 'check' : 'copy'} />
        {copied === text ? 'Copied' : label}
      </Button>
    </div>
  )

  const footer = (
    <Button look="primary" onClick={onClose}>
      Done
    </Button>
  )
  return (
    <ModalDialog title="Connect Your AI App" width={560} tall footer={footer} onClose={onClose}>
      <p>
        Folvane has no AI inside it. If you use an AI app of your own, it can read the books on your Bookshelf and
        suggest changes through the Folvane connector, which runs on this computer. You decide on every change here, in
        Folvane.
      </p>
      <Problem key={problem} says={problem ?? first.problem} ref={bringIntoView} />
      {first.waiting && (
        <p className="note" role="status">
          Looking…
        </p>
      )}
      {status && (
        <>
          <section className="stack connect-way">
            <h3 className="heading">Claude Desktop</h3>
            <div role="status">
              {status.added === 'yes' ? <Problem tone="good" says={claudeSays(status)} /> : claudeSays(status)}
            </div>
            <div className="actions" ref={claudeButtons}>
              <Button
                look="primary"
                disabled={busy || status.added === 'yes'}
                onClick={() => change(api.aiConnectClaude)}
              >
                {status.added === 'other' ? 'Add This Copy to Claude Desktop…' : 'Add to Claude Desktop…'}
              </Button>
              {status.added !== 'no' && (
                <Button disabled={busy} onClick={() => change(api.aiConnectRemove)}>
                  Take It Out…
                </Button>
              )}
            </div>
            <p className="note">
              Then quit Claude Desktop and open it again, and ask it, for instance: “List my Folvane books.” Claude asks
              before it uses a tool the first time.
            </p>
          </section>
          <section className="stack connect-way">
            <h3 className="heading">Another AI app</h3>
            <p className="note">
              Apps that take “MCP servers” (Cursor, ChatGPT’s desktop app and others) are set up with the same lines, in
              their own settings. Copy them and paste them where the app asks.
            </p>
            {copyButton('Copy the Setup', JSON.stringify({ mcpServers: serverEntry(status.setup) }, null, 2))}
          </section>
          <section className="stack connect-way">
            <h3 className="heading">Claude Code</h3>
            <p className="note">One line, run once in Terminal:</p>
            <pre className="card">{status.claudeCode}</pre>
            {copyButton('Copy the Line', status.claudeCode)}
          </section>
          <p className="note">{booksSay(status.books)}</p>
        </>
      )}
    </ModalDialog>
  )
}
