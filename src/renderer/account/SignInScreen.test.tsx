import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { fakeAccounts, MAILED_CODE, MARIAN, PRESS } from '../../../test/support/fakeAccounts'
import { renderWindow } from '../../../test/support/renderWindow'
import { accountError, UNREACHABLE, WRONG_CODE } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import { PRIVACY_PAGE, TERMS_PAGE } from '../../shared/shell/site'

const button = (name: string) => screen.getByRole('button', { name })
const emailField = () => screen.getByLabelText('Email address')
const codeField = () => screen.getByLabelText(/^The code sent to/)

async function signedOut() {
  const main = fakeAccounts({ email: '' })
  return { main, ...(await renderWindow(main)) }
}

async function atTheCode() {
  const window = await signedOut()
  await userEvent.keyboard(`${MARIAN}{Enter}`)
  return window
}

test('an address and a code, by keyboard alone, lead to the last book', async () => {
  const { main } = await signedOut()
  expect(screen.getByRole('dialog')).toHaveAccessibleName('Sign in to start writing')
  await userEvent.keyboard(' Marian@Thorne{Enter}')
  expect(button('Email Me a Code')).toBeDisabled()
  await userEvent.keyboard('.example {Enter}')
  expect(main.calls('accountSendCode')).toEqual([[MARIAN]])

  await userEvent.paste('246-81')
  await userEvent.keyboard('{Enter}')
  expect(button('Sign In')).toBeDisabled()
  await userEvent.keyboard('09{Enter}')
  expect(main.calls('accountVerify')).toEqual([[MARIAN, MAILED_CODE]])
  await screen.findByText('Low water')
  expect(screen.queryByRole('dialog')).toBeNull()
})

test.each([UNREACHABLE, accountError('too many requests')])('no code could be sent: “%s”', async (sentence) => {
  const { main } = await signedOut()
  main.answer({ accountSendCode: () => refuse(sentence) })
  const letGo = main.hold('accountSendCode')
  await userEvent.keyboard(`${MARIAN}{Enter}{Enter}`)
  expect(button('Sending…')).toBeDisabled()
  letGo()
  expect(await screen.findByRole('alert')).toHaveTextContent(sentence)
  expect(emailField()).toHaveValue(MARIAN)
  expect(button('Email Me a Code')).toBeEnabled()
  expect(main.calls('accountSendCode')).toHaveLength(1)
})

test.each([WRONG_CODE, UNREACHABLE])('a code that is refused stays in its field: “%s”', async (sentence) => {
  const { main } = await atTheCode()
  main.answer({ accountVerify: () => refuse(sentence) })
  const letGo = main.hold('accountVerify')
  await userEvent.keyboard('111111{Enter}')
  for (const name of ['Signing in…', 'Send another', 'Use a different address', `Continue to ${PRESS}`])
    expect(button(name)).toBeDisabled()
  letGo()
  expect(await screen.findByRole('alert')).toHaveTextContent(sentence)
  expect(codeField()).toHaveValue('111111')
  expect(button('Sign In')).toBeEnabled()
})

test('another code goes to the same address, and another address starts afresh', async () => {
  const { main } = await atTheCode()
  await userEvent.keyboard('111111{Enter}')
  await userEvent.click(button('Send another'))
  expect(main.calls('accountSendCode')).toEqual([[MARIAN], [MARIAN]])
  expect(codeField()).toHaveValue('')
  expect(codeField()).toHaveFocus()

  await userEvent.keyboard('111111{Enter}')
  await screen.findByRole('alert')
  await userEvent.click(button('Use a different address'))
  expect(screen.queryByRole('alert')).toBeNull()
  expect(emailField()).toHaveValue(MARIAN)
  expect(emailField()).toHaveFocus()
})

test('going back to a session that has ended is told, though it was the last on the list', async () => {
  const { main } = await signedOut()
  const sentence = `${PRESS} is no longer signed in on this computer. Sign in to it again.`
  main.answer({ accountSwitch: () => refuse(sentence), accountsKept: () => [] })
  await userEvent.click(button(`Continue to ${PRESS}`))
  await waitFor(() => expect(screen.queryByText('Still signed in on this computer:')).toBeNull())
  expect(screen.getByRole('alert')).toHaveTextContent(sentence)
})

test('the address of the profile from before accounts is offered, even when it comes late', async () => {
  const main = fakeAccounts({ email: '' })
  main.profiles[''] = { email: MARIAN }
  const letGo = main.hold('getProfile')
  await renderWindow(main)
  letGo()
  await waitFor(() => expect(emailField()).toHaveValue(MARIAN))
})

test('the screen cannot be closed or got round, and its links lead to the maker’s site', async () => {
  const { main, menu } = await signedOut()
  await userEvent.keyboard('{Escape}')
  await menu('profile')
  act(() => screen.getByTitle(/^Your profile, what’s new/).focus())
  expect(emailField()).toHaveFocus()
  expect(screen.getByRole('dialog')).toHaveAccessibleName('Sign in to start writing')

  await userEvent.click(button('Terms'))
  await userEvent.click(button('Privacy Policy'))
  expect(main.calls('openSite')).toEqual([[TERMS_PAGE], [PRIVACY_PAGE]])
})
