import { isReadOnly } from '../../shared/house/houseCopy'
import { notHeld } from '../../shared/house/refusals'
import { countText } from '../../shared/values'
import { Button } from '../design/Button'
import { Bar, BarSays } from '../design/messages'
import { suggestionItems } from '../editor/review/liveSuggestions'
import { pageReadOnly } from '../root/book'
import { useEditorValue } from '../root/useEditorValue'
import { useGetRoot, useRoot } from '../root/useRoot'
import { spreadShown } from '../spread/state'
import { isUndecided } from './change'
import { type Decision, reviewsOf, undecidedWithoutMark } from './state'

/** Over a page that has tracked changes, and over every page while all in the book are being decided. */
export function ReviewBar() {
  const count = useEditorValue((state) => suggestionItems(state).length)
  const decidingAll = useRoot((root) => reviewsOf(root).decidingAll)
  if (decidingAll) {
    const says = `${decidingAll === 'accepted' ? 'Accepting' : 'Rejecting'} every change in the book…`
    return (
      <Bar
        says={
          <>
            {says} <progress aria-label={says} />
          </>
        }
      />
    )
  }
  return count > 0 && <Decisions count={count} />
}

function Decisions({ count }: { count: number }) {
  const root = useGetRoot()
  const { editor, current, changes } = useRoot((root) => ({
    editor: root.editor,
    current: root.current,
    changes: reviewsOf(root).changes,
  }))
  const underSpread = useRoot(spreadShown)
  const names = [...new Set(suggestionItems(editor.state).flatMap(({ by }) => by || []))].join(' and ')
  const covered = undecidedWithoutMark(root()).filter(({ status }) => status === 'placed').length
  const elsewhere = [...changes.values()].filter((change) => isUndecided(change) && change.file !== current).length

  async function onPage(decide: 'acceptSuggestions' | 'rejectSuggestions'): Promise<void> {
    if (pageReadOnly(root())) return root().showRefusal(notHeld('text'))
    const suggestions = await import('../editor/review/suggestions')
    if (editor.isEditable) suggestions[decide](editor)
  }

  async function inBook(decision: Decision): Promise<void> {
    if (isReadOnly(root().project, 'text')) return root().showRefusal(notHeld('text'))
    const { decideAllInBook } = await import('./decideAll')
    await decideAllInBook(root(), decision)
  }

  const button = (label: string, title: string, onClick: () => unknown) => (
    <Button look="quiet" title={title} onClick={onClick}>
      {label}
    </Button>
  )
  return (
    <section className="bar" aria-label="Changes to review">
      <BarSays>
        {countText(count, 'change')}
        {names && ` from ${names}`} to review on this page.{' '}
        {covered > 0 &&
          `${covered.toLocaleString()} more ${covered === 1 ? 'has' : 'have'} no mark, as another change of the same words comes first. `}
        {underSpread && 'The spread does not show changes: switch to Writing to see them. '}
        <span className="quiet">
          Struck-through words go, underlined words come in; a formatting change names its style beside the paragraph
          {names && '; the name beside a change says whose it is'}.
        </span>
      </BarSays>
      <div className="actions">
        {button('Accept All on Page', 'Accept every change on this page', () => onPage('acceptSuggestions'))}
        {button('Reject All on Page', 'Reject every change on this page', () => onPage('rejectSuggestions'))}
        {elsewhere > 0 &&
          button(
            'Accept All in Book',
            `Accept every change still to decide, on every page: ${elsewhere} more on other pages, changed in their files`,
            () => inBook('accepted'),
          )}
        {elsewhere > 0 &&
          button(
            'Reject All in Book',
            `Reject every change still to decide, on every page (${elsewhere} more on other pages)`,
            () => inBook('rejected'),
          )}
      </div>
    </section>
  )
}
