import type { ReactNode } from 'react'
import { bringIntoView } from '../design/bringIntoView'
import { chooseItemTab, chooseRow, type Navigation, type NavRow } from '../root/navigation'
import { useGetRoot } from '../root/useRoot'

interface Props extends Navigation {
  /** The open item's pages, shown under it where the area has a single row. */
  bookPanel: ReactNode
  onPick(row: string, id: string): unknown
}

/** The sidebar while an area is in front: its rows, and under the current row what stands on it. */
export function AreaList(props: Props) {
  const { area, rows, row, children } = props
  const root = useGetRoot()
  const flat = rows.length === 1 && children
  return (
    <div className="side-body sb-area-list">
      {flat && (children.length > 0 ? <Children {...props} /> : <p className="note">Nothing here yet.</p>)}
      {!flat &&
        rows.map((each) => (
          <div key={each.id}>
            <button
              type="button"
              className="row"
              aria-current={each.id === row || undefined}
              onClick={() => chooseRow(root(), area.id, each.id)}
            >
              <span className="name cut">{each.label}</span>
              <Figures {...each} />
            </button>
            {each.id === row && <Children {...props} className="under" />}
          </div>
        ))}
      <WhereItemIs {...props} />
    </div>
  )
}

/** For the open item, when none of these rows lists it. */
function WhereItemIs({ area, areas, item }: Navigation) {
  const home = areas.find(({ id }) => id === item?.home)
  if (!item || !home) return null
  if (home.id === area.id)
    return (
      !item.row && (
        <p className="note">The open copy, “{item.title}”, is archived. Sent to Me &gt; Archived shows it.</p>
      )
    )
  return (
    <p className="note">
      The open {item.journal ? 'journal' : 'book'}, “{item.title}”, is under {home.label}.
    </p>
  )
}

function Figures({ count, dot, mark }: NavRow) {
  if (mark && count)
    return (
      <span className="badge" role="img" title={mark} aria-label={`(${mark})`}>
        {count}
      </span>
    )
  return (
    <>
      {dot && <i className="dot review" role="img" title={dot} aria-label={`(${dot})`} />}
      {!!count && <span className="count">{count}</span>}
    </>
  )
}

function Children({ className, ...props }: Props & { className?: string }) {
  const { area, rows, row = '', children = [], item, bookPanel, onPick } = props
  const root = useGetRoot()
  const isUnlisted = item?.home === area.id && item.row === row && !children.some(({ current }) => current)
  if (!isUnlisted && children.length === 0) return null
  return (
    <ul className={className}>
      {isUnlisted && (
        <li>
          <button
            type="button"
            className="row"
            title={item.folder}
            aria-current
            onClick={() => chooseItemTab(root(), 'book')}
          >
            <span className="name cut">{item.title}</span>
          </button>
        </li>
      )}
      {children.map(({ id, label, current, tag }) => (
        <li key={id}>
          <button
            ref={current ? bringIntoView : undefined}
            type="button"
            className="row"
            title={tag ? `${label}: ${tag}` : label}
            aria-current={current || undefined}
            onClick={() => onPick(row, id)}
          >
            <span className="name cut">{label}</span>
            {tag && <span className="tag">{tag}</span>}
          </button>
          {id === item?.folder && rows.length === 1 && bookPanel}
          {id === item?.folder && item.tabs.length > 1 && (
            <ul className="under" aria-label={`${label}: its pages`}>
              {item.tabs.map((tab) => (
                <li key={tab.id}>
                  <button type="button" className="row" onClick={() => chooseItemTab(root(), tab.id)}>
                    {tab.label}
                  </button>
                </li>
              ))}
            </ul>
          )}
        </li>
      ))}
    </ul>
  )
}
