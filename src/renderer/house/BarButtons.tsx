/*
 * Chooses the buttons for a house copy from the account’s standing: what it holds, who asks for
 * it, what is free and what others hold. A button either opens a form or hands a step to the
 * parent, which runs it and passes back `busy` and `running`. Nothing is kept here, so the same
 * props give the same bar.
 */
import { Fragment } from 'react'
import type { HouseCopy } from '../../shared/house/houseCopy'
import { houseSaid } from '../../shared/house/houseName'
import { partsSaid } from '../../shared/house/wording'
import { Button } from '../design/Button'
import { useGetRoot } from '../root/useRoot'
import * as actions from './barActions'
import { suggestChanges } from './openCopy'
import { accessRequestOf, type Standing } from './standing'

export type Form = 'checkin' | 'return' | 'denied' | 'message'
/**
 * Each form’s name is an action’s name as well, so one type covers both.
 */
export type Action = Form | 'refresh' | 'checkout' | 'save' | 'request' | 'suggest' | 'ai'

interface Props {
  copy: HouseCopy
  standing: Standing
  /** The form that is open under the buttons. */
  form: Form | null
  /** The label of the button that asks for the AI permission. */
  aiAction?: string
  /**
   * Disables every button, whichever step is under way.
   */
  busy: boolean
  /**
   * Changes only the label of the matching button, as `save` turns “Save Version” into “Saving…”.
   */
  running?: string
  onForm(form: Form): void
  /** Gets a step that returns the line to say. */
  onRun(action: Action, step: () => Promise<string>): void
}

/** What the bar of a house copy offers, as the account stands with it. */
export function BarButtons({ copy, standing, form, aiAction, busy, running, onForm, onRun }: Props) {
  const root = useGetRoot()
  const { bookId } = copy
  const house = houseSaid(copy.houseName)
  const { holding, asking, heldByOthers, free, closed, onlySuggests } = standing
  // Divides the bar: checking in, saving and returning need a held part, while requesting and
  // suggesting need that there is none.
  const isHolding = holding.length > 0
  const parts = partsSaid(holding)
  const request = accessRequestOf(heldByOthers)
  // Props for a button that only asks the parent to open a form; no step is run.
  const opens = (form: Form) => ({ disabled: busy, onClick: () => onForm(form) })
  // Props for a button with a step. The step goes to `onRun` uncalled, so the parent decides when
  // it starts. Props written after the spread win, which is how the request button also stays
  // disabled while a request is pending.
  const runs = (action: Action, step: () => Promise<string>) => ({ disabled: busy, onClick: () => onRun(action, step) })

  // Each entry is a button, a group or a falsy value. With one part held, another free and
  // somebody asking, the bar shows the answers to the request, then saving and returning, then a
  // quiet “Check Out the …”; the plain “Check In” is left out because the first group has one. An
  // open form hides the check-in, save, return and check-out buttons, but not the AI button.
  const buttons = [
    isHolding && !form && asking.length > 0 && (
      <Fragment key="asked">
        <Button
          look="primary"
          title="What you typed is saved first; then it becomes the newest version, and your checkout ends"
          {...opens('checkin')}
        >
          Check In the {parts}
        </Button>
        <Button {...opens('denied')}>Deny Request</Button>
        <Button {...opens('message')}>Send Message</Button>
      </Fragment>
    ),
    isHolding && !form && (
      <Fragment key="editing">
        <Button
          look="quiet"
          title={`Your work on the ${parts} becomes its next version at ${house}; it stays checked out to you`}
          {...runs('save', () => actions.saveVersion(root(), bookId))}
        >
          {running === 'save' ? 'Saving…' : 'Save Version'}
        </Button>
        {asking.length === 0 && (
          <Button
            look="primary"
            title={`Your work becomes ${house}’s newest version, and your checkout ends`}
            {...opens('checkin')}
          >
            Check In
          </Button>
        )}
        <Button look="quiet" {...opens('return')}>
          Return Without Changes
        </Button>
      </Fragment>
    ),
    !isHolding && !closed && !onlySuggests && heldByOthers.length > 0 && (
      <Button
        key="request"
        look={free.length > 0 ? undefined : 'primary'}
        title={`Asks ${request.names} to check it in; you are told when it is free`}
        {...runs('request', () => actions.requestAccess(root(), bookId, standing))}
        disabled={busy || request.pending}
      >
        {running === 'request' ? 'Asking…' : request.label}
      </Button>
    ),
    !form && free.length > 0 && (
      <Button
        key="checkout"
        look={isHolding ? 'quiet' : 'primary'}
        title="Nobody else can edit it while it is checked out to you"
        {...runs('checkout', () => actions.checkOut(root(), bookId, standing))}
      >
        {running === 'checkout' ? 'Checking out…' : isHolding ? `Check Out the ${partsSaid(free)}` : 'Check Out'}
      </Button>
    ),
    !isHolding && !closed && onlySuggests && (
      <Button
        key="suggest"
        look="primary"
        {...runs('suggest', () => suggestChanges(root(), bookId, 'proofreader', house).then(() => ''))}
      >
        Suggest Changes
      </Button>
    ),
    aiAction && !closed && (
      <Button
        key="ai"
        look="quiet"
        title="Asks the book’s project managers to let your own AI app work on it"
        {...runs('ai', () => actions.requestAi(root(), bookId))}
      >
        {running === 'ai' ? 'Asking…' : aiAction}
      </Button>
    ),
  ].filter(Boolean)
  // The falsy entries were filtered out above, so the length counts real buttons. With none, the
  // result is `false`, which React draws as nothing, and no empty bar is left.
  return buttons.length > 0 && <div className="actions">{buttons}</div>
}
