import { type ComponentProps, type ReactNode, useState } from 'react'

interface Props extends Omit<ComponentProps<'section'>, 'title' | 'className' | 'onToggle'> {
  title: ReactNode
  /** Quiet words after the title. */
  hint?: ReactNode
  /** One of the top groups of a pane, whose title is set as a label. */
  major?: boolean
  /** A button or a count at the end of the head. */
  end?: ReactNode
  /** Without it the fold holds its own state, and starts as `startsOpen` says. */
  open?: boolean
  startsOpen?: boolean
  onToggle?(open: boolean): void
}

/** Things grouped under a name that shuts them away. They stay mounted while it is shut. */
export function Fold({ title, hint, major, end, open, startsOpen = true, onToggle, children, ...rest }: Props) {
  const [ownOpen, setOwnOpen] = useState(startsOpen)
  const isOpen = open ?? ownOpen

  function toggle(): void {
    setOwnOpen(!isOpen)
    onToggle?.(!isOpen)
  }

  return (
    <section className="fold" {...rest}>
      <div className={major ? 'fold-head label' : 'fold-head'}>
        <button type="button" aria-expanded={isOpen} onClick={toggle}>
          <span className="cut">{title}</span> {hint && <span className="hint cut">{hint}</span>}
        </button>
        {end}
      </div>
      {children}
    </section>
  )
}
