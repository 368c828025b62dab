/*
 * Draws a checkbox for each card of the Today page and a switch for the monthly prompt, and stores
 * each change as soon as it is made. The settings list the cards that are hidden, not those shown,
 * so with nothing stored every box is checked.
 */
import { DASHBOARD_WIDGETS, type DashboardWidget } from '../../shared/settings/dashboardWidgets'
import { Check } from '../design/fields'
import { useGetRoot, useRoot } from '../root/useRoot'

const CLUB_CARD_OFF =
  'Not on the page while the monthly prompt is hidden: Show the monthly prompt, below, brings it back.'

export function DashboardTab() {
  const { storeLayout, amendLayout } = useGetRoot()()
  const { dashboardHidden: hidden = [], clubHidden = false } = useRoot((root) => root.settings)

  function show(card: DashboardWidget, shown: boolean): Promise<void> {
    // Starts from the list amendLayout hands in, not from `hidden` of this render, so cards that
    // are stored but not yet known here are kept. Showing 'challenge' again with ['words-written',
    // 'challenge'] stored leaves ['words-written'].
    return amendLayout(({ dashboardHidden = [] }) => ({
      dashboardHidden: shown ? dashboardHidden.filter((id) => id !== card) : [...dashboardHidden, card],
    }))
  }

  return (
    <>
      <h3 className="heading">On the Today page</h3>
      <p className="note">
        Choose the cards the Dashboard’s Today page shows. A card you hide is only out of sight: nothing is lost, and
        checking it again brings it back. Printed copies on the way, and the Dashboard’s other pages, are always shown,
        since they may need an answer from you.
      </p>
      {DASHBOARD_WIDGETS.map(({ id, label, text }) => {
        // Only the box is disabled. The card's own entry in `dashboardHidden` is untouched, so its
        // earlier state returns with the prompt.
        const off = id === 'club-snippet' && clubHidden
        return (
          <Check
            key={id}
            checked={!hidden.includes(id)}
            disabled={off}
            note={<i>{off ? CLUB_CARD_OFF : text}</i>}
            onChange={(shown) => show(id, shown)}
          >
            <span className="strong">{label}</span>
          </Check>
        )
      })}

      <h3 className="heading">Lantern Circle</h3>
      <p className="note">
        Pellow Press’s book club for the voices of women of the past. Each month: one woman’s work to read, and one
        question to answer in My Journal.
      </p>
      <Check checked={!clubHidden} onChange={(shown) => storeLayout({ clubHidden: !shown })}>
        Show the monthly prompt (on the Welcome screen, the Dashboard and My Journal)
      </Check>
    </>
  )
}
