import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import type { IconName } from '../../shared/icons'
import { Button, IconButton } from './Button'
import { Icon } from './Icon'
import { useAttempt } from './useAttempt'

interface BarProps extends Omit<ComponentProps<'div'>, 'className'> {
  says: ReactNode
  tone?: 'warning' | 'failed' | 'good'
  /** In place of the tone's own. */
  icon?: IconName
  /** Floats over the window as a notice, for when no page is open. */
  floating?: boolean
  /** The buttons. */
  children?: ReactNode
}

/** Something to say about the open page, between the tools and the page. */
export function Bar({ says, tone, icon, floating = false, children, ...rest }: BarProps) {
  const alarming = tone === 'warning' || tone === 'failed'
  const mark = icon ?? (alarming ? 'warning' : tone)
  return (
    <div className={`${floating ? 'notice' : 'bar'} ${tone ?? ''}`} role={alarming ? 'alert' : 'status'} {...rest}>
      {mark && <Icon name={mark} />}
      <BarSays whole={floating || !!tone}>{says}</BarSays>
      {children && <div className="actions">{children}</div>}
    </div>
  )
}

interface BarSaysProps {
  /** Never folds: it must be read now. */
  whole?: boolean
  children: ReactNode
}

/** The words of a bar fold to one line, so that they cover little of the page, and open on demand. */
export function BarSays({ whole = false, children }: BarSaysProps) {
  const says = useRef<HTMLParagraphElement>(null)
  const [unfolded, setUnfolded] = useState(false)
  const [cut, setCut] = useState(false)
  const folds = !whole && !unfolded
  const measure = () => setCut(!!says.current && says.current.scrollWidth > says.current.clientWidth)

  useLayoutEffect(measure)
  useLayoutEffect(() => {
    const observer = new ResizeObserver(measure)
    if (says.current) observer.observe(says.current)
    return () => observer.disconnect()
  }, [])

  return (
    <>
      <p ref={says} className={folds ? 'say cut' : 'say'}>
        {children}
      </p>
      {!whole && (cut || unfolded) && (
        <IconButton
          icon={unfolded ? 'chevron-down' : 'chevron-right'}
          label={unfolded ? 'Show one line' : 'Show all of it'}
          aria-expanded={unfolded}
          onClick={() => setUnfolded(!unfolded)}
        />
      )}
    </>
  )
}

interface EmptyProps {
  icon?: IconName
  title?: string
  says?: ReactNode
  /** The buttons that bring what is missing. */
  children?: ReactNode
}

/** Nothing to show, or with the `warning` icon a failure to load. */
export function Empty({ icon, title, says, children }: EmptyProps) {
  return (
    <div className="empty">
      {icon && <Icon name={icon} />}
      {title && <h2 className="heading">{title}</h2>}
      {says && <p>{says}</p>}
      {children && <div className="actions">{children}</div>}
    </div>
  )
}

/** Stands in the place of what is loading. It stays invisible for the first half second. */
export function Waiting({ says }: { says: string }) {
  return (
    <div className="empty waiting">
      <p role="status">{says}</p>
      <progress aria-label={says} />
    </div>
  )
}

export function TryAgain({ reload }: Pick<NotLoadedProps, 'reload'>) {
  const { busy, attempt } = useAttempt()
  return (
    <Button disabled={busy} onClick={() => attempt(async () => reload())}>
      {busy ? 'Trying…' : 'Try Again'}
    </Button>
  )
}

interface NotLoadedProps {
  /** The words of the wait. */
  says: string
  /** Why it did not come. */
  problem: string | null
  reload(): unknown
}

/** Stands in the place of what has never been loaded. */
export function NotLoaded({ says, problem, reload }: NotLoadedProps) {
  if (!problem) return <Waiting says={says} />
  return (
    <Empty icon="warning" says={<span role="alert">{problem}</span>}>
      <TryAgain reload={reload} />
    </Empty>
  )
}
