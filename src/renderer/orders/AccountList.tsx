// The frame of the Dashboard's pages of orders and of editing requests. Each reads its list afresh when it is shown.
import { type ReactNode, useEffect } from 'react'
import { ACCOUNTS_OFF } from '../../shared/account/accountError'
import { Empty, NotLoaded } from '../design/messages'
import { Problem } from '../design/Problem'
import type { Loaded } from '../root/keepLoaded'
import { useRoot } from '../root/useRoot'
import './orders.css'

interface Props<Item> {
  heading: string
  note: string
  signedOut: string
  waiting: string
  list: Loaded<Item[]>
  children(items: Item[]): ReactNode
}

export function AccountList<Item>({ heading, note, signedOut, waiting, list, children }: Props<Item>) {
  const { value, problem, reload } = list
  const { on, signedIn } = useRoot(({ account }) => account)
  useEffect(() => void (signedIn && reload()), [signedIn, reload])

  function content(): ReactNode {
    if (!signedIn) return <Empty says={on ? signedOut : ACCOUNTS_OFF} />
    if (value)
      return (
        <div className="stack">
          <Problem says={problem} />
          {children(value)}
        </div>
      )
    return <NotLoaded says={waiting} problem={problem} reload={reload} />
  }

  return (
    <div className="account-list">
      <h2 className="heading">{heading}</h2>
      <p className="note">{note}</p>
      {content()}
    </div>
  )
}
