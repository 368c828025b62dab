import { screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, test } from 'vitest'
import { fakeAccounts, MARIAN } from '../../../test/support/fakeAccounts'
import type { FakeApi } from '../../../test/support/fakeApi'
import { fakeBook } from '../../../test/support/fakeBooks'
import { renderWindow } from '../../../test/support/renderWindow'
import { NOT_AN_EMAIL } from '../../shared/account/accountError'
import { EDIT_COLORS } from '../../shared/account/profile'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { noteAuthor } from '../editor/noteAuthor'

const button = (name: string) => screen.getByRole('button', { name })
const press = (name: string) => userEvent.click(button(name))
const choose = (name: string) => userEvent.click(screen.getByRole('radio', { name }))

async function openProfile(main: FakeApi) {
  await (await renderWindow(main)).menu('profile')
  return screen.getByRole('dialog')
}

test('without accounts it says so, and offers nothing that needs one', async () => {
  const card = await openProfile(fakeBook({}))
  expect(card).toHaveAccessibleName('Your profile')
  expect(card).toHaveTextContent(
    'NameNo name yetEmailNoneCompanyNoneRoleNot saidAccountNo accounts server in this copy',
  )
  expect(card).toHaveTextContent('Books go to an editor as files.')
  expect(within(card).getAllByRole('button')).toEqual([button('Edit profile'), button('Close')])
  expect(screen.queryByRole('link')).toBeNull()
})

test.each([
  ['author', 'Author account', false],
  ['editor', 'Editor account', false],
  ['publisher', 'Publisher account', true],
] as const)('only a publisher may add an account: %s', async (kind, label, mayAdd) => {
  const card = await openProfile(fakeAccounts({ kind, kept: [] }))
  expect(card).toHaveAccessibleName('Hello, Marian')
  expect(card).toHaveTextContent(`${label}Manage your account onlineSigned in as ${MARIAN}`)
  expect(/Accounts on this computer.*Add Another Account…/.test(card.textContent)).toBe(mayAdd)
})

const handoff = { id: '', version: 3, title: 'Neaps', author: '', sentAt: 0 }

test.each<[Partial<ProjectRecord>, string]>([
  [{}, '“Tides” has not been sent to an editor.'],
  [{ sentVersion: 2 }, 'Version 2 of “Tides” has gone to an editor.'],
  [{ handoff, sentVersion: 2 }, 'You are the editor of version 3 of “Neaps”, for its author.'],
])('who edits the open book: %j', async (more, sentence) => {
  expect(await openProfile(fakeBook({}, more))).toHaveTextContent(sentence)
})

describe('editing the profile', () => {
  async function editing() {
    const main = fakeAccounts()
    await openProfile(main)
    await press('Edit profile')
    return main
  }

  test('Save waits for a change and a sound address, and the window follows', async () => {
    const main = await editing()
    await userEvent.keyboard('  ')
    expect(button('Save')).toBeDisabled()
    await userEvent.keyboard('Vale')
    await userEvent.type(screen.getByLabelText('Email'), '@vale')
    expect(screen.getByRole('alert')).toHaveTextContent(NOT_AN_EMAIL)
    expect(button('Save')).toBeDisabled()

    await choose('teal')
    await userEvent.selectOptions(screen.getByLabelText('Role'), 'Editor')
    await userEvent.clear(screen.getByLabelText('Email'))
    await press('Save')
    const name = 'Marian Thorne Vale'
    expect(main.calls('setProfile')).toEqual([[{ name, email: '', company: '', role: 'editor', editColor: 'teal' }]])
    await waitFor(() => expect(button('Edit profile')).toHaveFocus())
    expect(screen.getByTitle(/^Your profile, what’s new/)).toHaveTextContent(`MV${name}`)
    expect(noteAuthor()).toEqual({ by: name, role: 'editor', color: EDIT_COLORS.teal })
  })

  test('a save that fails keeps the fields until Cancel, and then Escape closes the profile', async () => {
    const main = await editing()
    main.answer({ setProfile: () => refuse('The disk is full.') })
    await userEvent.keyboard('s')
    await press('Save')
    expect(await screen.findByRole('alert')).toHaveTextContent('The disk is full.')
    await userEvent.keyboard('{Escape}')
    expect(screen.getByLabelText('Name')).toHaveValue('Marian Thornes')
    await press('Cancel')
    expect(screen.getByRole('dialog')).toHaveTextContent('NameMarian ThorneEmail')
    await userEvent.keyboard('{Escape}')
    expect(screen.queryByRole('dialog')).toBeNull()
  })

  test('a drawing keeps its colour when the arrows choose another', async () => {
    const main = await editing()
    await choose('bird')
    expect(screen.getByRole('radio', { name: 'ink' })).toBeChecked()
    await choose('ink')
    await userEvent.keyboard('{ArrowLeft}')
    await choose('bird')
    await userEvent.keyboard('{ArrowRight}')
    await press('Save')
    expect(main.profiles[MARIAN]?.picture).toEqual({ kind: 'icon', icon: 'cat', color: 'gold' })
  })

  test('a photo shows as soon as it is chosen, and outlasts a choice that is cancelled or refused', async () => {
    const main = await editing()
    const photo = { id: crypto.randomUUID(), url: 'data:image/jpeg;base64,AA' }
    const preview = () => screen.getByRole('dialog', { name: 'Edit Profile' }).querySelector('img')?.src
    main.answer({ profilePhotoChoose: () => photo })
    await press('Upload a Photo…')
    main.answer({ profilePhotoChoose: () => null })
    await press('Choose Another Photo…')
    main.answer({ profilePhotoChoose: () => refuse('That picture is too large.') })
    await press('Choose Another Photo…')
    expect(screen.getByRole('alert')).toHaveTextContent('That picture is too large.')
    expect(preview()).toBe(photo.url)
    expect(main.calls('profilePhoto')).toEqual([])

    await press('Remove photo')
    expect(screen.getByRole('radio', { name: 'Your initials' })).toBeChecked()
    expect(preview()).toBeUndefined()
  })
})
