// Who is on a house book: its staff, and its author.

import { useState } from 'react'
import { cleanEmail } from '../../shared/account/profile'
import type { BookPerson, HouseBook, TeamMember } from '../../shared/house/records'
import { type AuthorMode, ROLE_LABELS, STAFF_ROLES, type StaffRole } from '../../shared/house/vocabulary'
import { assigneeSaid, roleListText } from '../../shared/house/wording'
import { Button, LinkButton } from '../design/Button'
import { Check, Field, Input, optionsOf, Select } from '../design/fields'
import { useGetRoot } from '../root/useRoot'
import { AuthorModeChoice, CHECK_THE_ADDRESS, EXAMPLE_EMAIL, Form } from './parts'
import type { Run } from './useArea'
import { useLoaded } from './useLoaded'

/**
 * `act` gets a key for the action and a function that does it with the root. The components here
 * neither wait for it nor handle a failure themselves.
 */
interface Props {
  book: HouseBook
  act: Run
}

/**
 * Lists one line per person and role. Unassign shows for a manager on staff lines that have a user
 * id, because the call needs that id. The author's line has no such button.
 */
export function People({ book, people, managing, act }: Props & { people: BookPerson[]; managing: boolean }) {
  // The list key joins user and role, since one person may be on the book in two roles and the id
  // alone would then occur twice.
  function line({ userId, name, email, role, proofDirect }: BookPerson) {
    // The first of these that is not empty names the person. With no name but an email, the email
    // becomes `who`, and the quiet email after it is left out because that one needs both.
    const who = name || email || (role === 'author' ? '(no account yet)' : '(no name yet)')
    return (
      <li key={`${userId} ${role}`}>
        {role === 'author' ? `${who}, author` : assigneeSaid({ name: who, role, direct: proofDirect })}
        {name && email && <span className="quiet"> · {email}</span>}{' '}
        {managing && role !== 'author' && userId && (
          <LinkButton
            aria-label={`Take ${who} off this book as ${roleListText([role])}`}
            onClick={() => act(`un-${userId}-${role}`, ({ api }) => api.houseUnassign(book.id, userId, role))}
          >
            Unassign
          </LinkButton>
        )}
      </li>
    )
  }

  return (
    <div>
      <h3 className="heading">People</h3>
      <ul>{people.map(line)}</ul>
    </div>
  )
}

/**
 * Role and person depend on each other: the people offered are those of the team who hold the
 * chosen role. The form starts with proofreader and nobody chosen, and Assign stays disabled until
 * someone is.
 */
export function AssignForm({ book, team, act }: Props & { team: TeamMember[] }) {
  const [person, setPerson] = useState('')
  const [role, setRole] = useState<StaffRole>('proofreader')
  const [direct, setDirect] = useState(false)
  // Returning an empty array makes `flatMap` drop the member, so filtering and mapping happen in
  // one pass. Members without a user id go too, as there would be nothing to assign.
  const candidates = team.flatMap(({ userId, name, email, roles }) =>
    userId && roles.includes(role) ? { value: userId, label: name || email } : [],
  )

  function assign(): void {
    // An empty string is the value of the “Choose someone” option, so nothing is sent while that
    // one is selected.
    if (person) act('assign', ({ api }) => api.houseAssign(book.id, person, role, direct))
  }

  return (
    <Form className="fields-inline" onSubmit={assign}>
      <Select
        label="Person to assign to this book"
        value={person}
        options={[{ value: '', label: 'Choose someone on the team…' }, ...candidates]}
        onChange={setPerson}
      />
      <Select
        label="Their role on this book"
        value={role}
        options={optionsOf<StaffRole>(ROLE_LABELS, STAFF_ROLES)}
        onChange={(role) => {
          setRole(role)
          // The person chosen before may not hold the new role. Kept, the id would still be sent
          // although the list no longer offers it.
          setPerson('')
        }}
      />
      {role === 'proofreader' && (
        <Check checked={direct} onChange={setDirect}>
          Edits the text directly
        </Check>
      )}
      <Button type="submit" disabled={!person}>
        Assign
      </Button>
    </Form>
  )
}

/**
 * Shown for a book that has no author of its own yet. The form to name one is there for managers;
 * others see just the note about the publisher.
 */
export function OwnBookNote({ book, managing, act }: Props & { managing: boolean }) {
  const { id, title, houseName } = book
  const [email, setEmail] = useState('')
  const [mode, setMode] = useState<AuthorMode>('suggest')
  // What is typed is kept apart from the cleaned address. The button, its title, the request and
  // the good news all go by the cleaned one, so the manager sees the exact address that will be
  // used before pressing.
  const address = cleanEmail(email)

  function giveAuthor(): void {
    // The form's submit handler comes here too, so the missing address is checked again and not
    // left to the disabled button.
    if (!address) return
    // The good news comes after the awaited call, so a refused request does not announce an
    // author.
    act('author', async ({ api, showGoodNews }) => {
      await api.houseSetAuthor(id, address, mode)
      showGoodNews(`“${title}” has an author now: ${address}. If they have no account yet, the book waits for them.`)
    })
  }

  return (
    <div className="card stack">
      <p>
        <b>Publisher: {houseName}.</b> {houseName}’s own book: nothing is sent to its author, and it is not handed back
        to one.
      </p>
      {managing && (
        <Form className="fields-inline" onSubmit={giveAuthor}>
          <Field label="Give it an author">
            <Input
              type="email"
              label={`Give it an author: the email, for “${title}”`}
              placeholder={EXAMPLE_EMAIL}
              value={email}
              onChange={setEmail}
            />
          </Field>
          <Field label="The author">
            <AuthorModeChoice label={`The author of “${title}”: what they may do`} value={mode} onChange={setMode} />
          </Field>
          <Button
            type="submit"
            disabled={!address}
            title={
              address
                ? 'They see the book and what the house sends them. An author is not changed for another here afterwards.'
                : 'Type their email address first'
            }
          >
            {address ? `Make ${address} Its Author` : 'Make Them Its Author'}
          </Button>
        </Form>
      )}
      {managing && <p className="note">{CHECK_THE_ADDRESS}</p>}
    </div>
  )
}

/** Without `author` only the choice shows: the list of people then names the author. */
export function AuthorSettings({ book, author, act }: Props & { author?: BookPerson }) {
  // The choice shows `book.authorMode` and keeps no state of its own. After a change it stays at
  // the old mode until a book with the new one is passed in, so a failed request leaves it as it
  // was.
  return (
    <>
      {author && (
        <p>
          <b>Author:</b> {author.name || '(no account yet)'}
          {author.email && <span className="quiet"> · {author.email}</span>}
        </p>
      )}
      <div className="fields-inline">
        <Field label="The author">
          <AuthorModeChoice
            value={book.authorMode}
            onChange={(mode) => act('mode', ({ api }) => api.houseSetAuthorMode(book.id, mode))}
          />
        </Field>
      </div>
    </>
  )
}

/** Without this, the book bar's "waits for the author’s OK" and "A project manager answers" would wait for ever. */
export function AiConsent({ book, act }: Props) {
  // The hook returns a function, and the second pair of brackets calls it to get the root at this
  // render.
  const { api } = useGetRoot()()
  // A server that knows nothing of AI help shows nothing.
  const { value: permission, reload } = useLoaded(() => api.houseAiOf(book.id))
  // From here on `permission` is known, so the tick and the list of requests need no case for its
  // absence.
  if (!permission) return null
  // Ticking, allowing and declining all go through here under the one key 'ai'. `finally` reloads
  // after a failure as well as a success, so the tick goes back to what the server holds, and an
  // answered request leaves the list because the filter below keeps those without an answer.
  const change = (request: () => Promise<unknown>) => act('ai', () => request().finally(reload))
  return (
    <>
      <Check checked={permission.authorOk} onChange={(ok) => change(() => api.houseAiAuthorOk(book.id, ok))}>
        The author has agreed to AI help on this book
      </Check>
      {permission.requests
        .filter(({ answer }) => !answer)
        .map(({ id, by, byEmail }) => (
          <div key={id} className="inline">
            <p>{by || byEmail} asks to use an AI app on this book.</p>
            <Button onClick={() => change(() => api.houseAiAnswer(id, 'allowed', book.id))}>Allow</Button>
            <Button onClick={() => change(() => api.houseAiAnswer(id, 'declined', book.id))}>Decline</Button>
          </div>
        ))}
    </>
  )
}
