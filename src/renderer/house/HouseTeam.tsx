/*
 * Shows a house's publisher who is on the team, with email, account state and roles. The list is
 * read for the house of the current area and drawn as a plain table; anyone who is not a publisher
 * gets an explanation in its place. Changes are left to the account portal, which the link opens.
 */
import { ROLE_LABELS } from '../../shared/house/vocabulary'
import { ACCOUNT_ADMIN } from '../../shared/shell/site'
import { Empty } from '../design/messages'
import { OutsideLink } from '../design/OutsideLink'
import { NotRead, TableHead } from './parts'
import { useArea } from './useArea'
import { useReading } from './useLoaded'

/** The team is only read here. It is changed in the account portal. */
export function HouseTeam() {
  const { house } = useArea()
  // Stands before the role check because React hooks must run in the same order on every render.
  // The reading is therefore set up for other roles too, and its result goes unused.
  const { value: team, problem, reload } = useReading(({ api }) => api.houseTeam(house.id))
  if (!house.roles.includes('publisher'))
    return <Empty icon="house" says={`Only ${house.name}’s publisher builds the team.`} />
  // Only a missing list counts as not read; an empty one draws a table without rows. People
  // invited but without an account may have no `userId`, so their row is keyed by email.
  if (!team) return <NotRead says="Reading the team…" problem={problem} reload={reload} />

  return (
    <section className="house-team" aria-label="Team">
      <header className="inline">
        <h2 className="heading">The {house.name} team</h2>
        <OutsideLink
          href={ACCOUNT_ADMIN}
          title="Accounts, what they hold, and the team's roles, in the account portal's admin area (opens in your web browser)"
        >
          Manage accounts online
        </OutsideLink>
      </header>
      <p className="note">
        People are added to the team, and their roles changed, in the admin area of the account portal, behind its
        two-step sign-in (it keeps a log of every change).
      </p>
      <table className="table">
        <TableHead columns={[['Name'], ['Email', 240], ['Account', 170], ['Roles']]} />
        <tbody>
          {team.map(({ userId, name, email, waiting, roles }) => (
            <tr key={userId ?? email}>
              <td className="strong">{name || email}</td>
              <td>{email}</td>
              <td>{waiting && 'Invited (no account yet)'}</td>
              <td>
                <div className="actions">
                  {roles.map((role) => (
                    <span key={role} className="tag">
                      {ROLE_LABELS[role]}
                    </span>
                  ))}
                </div>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  )
}
