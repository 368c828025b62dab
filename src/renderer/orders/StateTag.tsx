import { Icon } from '../design/Icon'

/** Whose move it is: the author's (`waiting`), the maker's (`moving`), or nobody's. */
export type StateLook = 'waiting' | 'moving' | 'done' | 'problem' | 'quiet'

const DOTS: Partial<Record<StateLook, string>> = { waiting: 'review', moving: 'work', done: 'done' }

/** The state of an order or of an editing request. */
export function StateTag({ look, children }: { look: StateLook; children: string }) {
  return (
    <span className="inline">
      {DOTS[look] && <i className={`dot ${DOTS[look]}`} />}
      {look === 'problem' && <Icon name="warning" />}
      <span className="tag">{children}</span>
    </span>
  )
}
