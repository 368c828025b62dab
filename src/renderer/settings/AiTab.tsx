import { useState } from 'react'
import type { AiGuideState } from '../../shared/channels/ai'
import { DEFAULT_AI_PER_HOUR } from '../../shared/settings/settings'
import { Button } from '../design/Button'
import { Select } from '../design/fields'
import { Problem } from '../design/Problem'
import { SettingsRow } from '../design/SettingsRow'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot, useRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { ConnectAiDialog } from './ConnectAiDialog'
import { ChoiceRow, ResetToDefaults } from './controls'

const PER_HOUR_CHOICES = [20, 50, 100, 200, 500, 0]

function perHourLabel(count: number): string {
  return count === 0 ? 'No limit' : `${count} a book, each hour${count === DEFAULT_AI_PER_HOUR ? ' (usual)' : ''}`
}

export function AiTab() {
  const { storeLayout } = useGetRoot()()
  const isEditor = useRoot(inEditorView)
  const { aiPrivate = false, aiPerHour = DEFAULT_AI_PER_HOUR } = useRoot((root) => root.settings)
  const [connecting, setConnecting] = useState(false)

  return (
    <>
      <SettingsRow label="Your AI app">
        <Button onClick={() => setConnecting(true)}>Connect Your AI App…</Button>
      </SettingsRow>
      <p className="note">
        Folvane has no AI inside it. To work with an AI app of your own, such as Claude Desktop, connect it here: it can
        then read the books on your Bookshelf and suggest changes you decide on.
      </p>

      <GuideRow />

      <ChoiceRow
        label="Private pages and your AI"
        value={aiPrivate}
        options={[
          [false, 'Closed to it'],
          [true, 'It may read them when I ask'],
        ]}
        onChange={(aiPrivate) => storeLayout({ aiPrivate })}
      />
      <p className="note">
        Your own AI app reaches your books through the Folvane connector. To begin with it cannot read your private
        pages or suggest changes to them, whatever it is told: the connector refuses. Choose “It may read them when I
        ask” to let it, in every book on your Bookshelf, until you close them again. Your journals are never open to it,
        either way.
      </p>

      <SettingsRow label="Suggestions from your AI">
        <Select
          label="Sets of suggestions your AI may send a book in an hour"
          value={aiPerHour}
          options={PER_HOUR_CHOICES.map((value) => ({ value, label: perHourLabel(value) }))}
          onChange={(aiPerHour) => storeLayout({ aiPerHour })}
        />
      </SettingsRow>
      <p className="note">
        {isEditor
          ? 'In Editor view there is no limit, so a whole-book review or developmental edit goes through in one go, on your own books and on the copies authors send you. This choice is for Author view.'
          : 'How many sets of suggestions (and Book Details proposals) your AI app may send one book in an hour, so a runaway loop cannot bury you. In Editor view there is no limit.'}
      </p>

      <ResetToDefaults
        atDefaults={!aiPrivate && aiPerHour === DEFAULT_AI_PER_HOUR}
        onReset={() => storeLayout({ aiPrivate: false, aiPerHour: DEFAULT_AI_PER_HOUR })}
      >
        Private pages closed to your AI; 200 sets of suggestions a book, each hour.
      </ResetToDefaults>
      {connecting && <ConnectAiDialog onClose={() => setConnecting(false)} />}
    </>
  )
}

function guideSays({ ours, theirs }: AiGuideState): string {
  if (ours) return 'Added to this book'
  return theirs.length > 0 ? `This book has your own ${theirs.join(' and ')}` : 'None in this book yet'
}

function GuideRow() {
  const api = useRoot((root) => root.api)
  const { value: state, reload } = useAwaited(() => api.aiGuideState(), [api])
  const { busy, problem, attempt } = useAttempt()
  if (!state) return null
  return (
    <>
      <SettingsRow label="AI apps that open this book’s folder">
        <Button disabled={busy} onClick={() => attempt(() => api.aiGuideChange().finally(reload))}>
          {state.ours ? 'Remove Instructions…' : 'Add Instructions…'}
        </Button>
        <span className="quiet" role="status">
          {guideSays(state)}
        </span>
      </SettingsRow>
      <Problem says={problem} />
      <p className="note">
        Only for an AI app that works directly in folders, such as Claude Code, Codex or Cursor (the connector above
        does not need it). Left alone, such an app writes into your pages, and Folvane cannot tell its words from yours.
        The instructions are two small files in this book’s folder, AGENTS.md and CLAUDE.md, asking it to suggest
        changes for you to accept instead, so every AI change stays visible and counted as AI-assisted. They are never
        pages of your book.
      </p>
    </>
  )
}
