/*
 * Runs a whole host on sign-ins made of environment variables, with a mock `fetch` that must stay
 * uncalled. The first test is one long session whose steps build on each other: who is in use and
 * who is kept carries over from call to call, so their order matters. The second turns on the
 * owner flag, then shows that a packaged build ignores the same variables.
 */
import { readdirSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { testHost } from '../../../test/support/testHost'
import { WRONG_CODE } from '../../shared/account/accountError'
import { DEVELOPMENT_CODE } from '../../shared/account/signInCode'
import { NOBODY_SIGNED_IN, SIGNED_OUT_STATUS } from '../../shared/account/status'

/**
 * The others include a capital letter, a space and the account in use, so that only bo and cy may
 * come out of them. Ada alone has an entry in the kinds; the rest fall back to editor.
 */
const variables = {
  MRVA_ACCOUNT_FAKE: '1',
  MRVA_ACCOUNT_FAKE_EMAIL: 'ada@b.c',
  MRVA_ACCOUNT_FAKE_KINDS: '{"ada@b.c":"publisher"}',
  MRVA_ACCOUNT_FAKE_KIND: 'editor',
  MRVA_ACCOUNT_FAKE_OTHERS: 'Bo@b.c, ada@b.c,cy@b.c',
}

test('signs in, adds, switches, forgets and signs out without a network or a session file', async () => {
  const fetch = vi.fn()
  const { api, host, dataFolder } = await testHost({ variables, fetch })
  const kept = async () => (await api.accountsKept()).map(({ email }) => email)
  expect(await api.accountStatus()).toEqual({ on: true, signedIn: true, email: 'ada@b.c', kind: 'publisher' })
  await host.settings.update({ lastBookFont: 'Lora' })

  expect(await api.accountAdd()).toEqual(NOBODY_SIGNED_IN)
  expect(await kept()).toEqual(['ada@b.c', 'bo@b.c', 'cy@b.c'])
  await api.accountSendCode('cy@b.c')
  await expect(api.accountVerify('cy@b.c', '000000')).rejects.toThrow(WRONG_CODE)
  expect(await api.accountVerify('cy@b.c', DEVELOPMENT_CODE)).toMatchObject({ email: 'cy@b.c', kind: 'editor' })
  // The font was set in ada's slot, so cy must not see it. It is back after the switch below.
  expect((await api.getSettings()).lastBookFont).toBeUndefined()
  await expect(api.accountAdd()).rejects.toThrow('Only a publisher account')
  await expect(api.accountSwitch('di@b.c')).rejects.toThrow('di@b.c is not kept signed in on this computer.')

  await api.accountSwitch('ada@b.c')
  expect((await api.getSettings()).lastBookFont).toBe('Lora')
  expect(host.account.fakeAccount()?.kind()).toBe('publisher')
  expect(await api.accountForget('bo@b.c')).toMatchObject([{ email: 'cy@b.c' }])
  expect(await api.accountSignOut()).toEqual(NOBODY_SIGNED_IN)

  // The add, the accepted code, the switch and the sign-out raise it by one each. The wrong code,
  // the two refusals and the forgetting do not.
  expect(host.account.accountEpoch()).toBe(4)
  expect(fetch).not.toHaveBeenCalled()
  expect(readdirSync(dataFolder)).toEqual(['connector-key', 'connector.json', 'settings.json'])
})

test('may be the maker’s own house, but never in a packaged build', async () => {
  const asOwner = { ...variables, MRVA_ACCOUNT_FAKE_OWNER: '1' }
  expect(await (await testHost({ variables: asOwner })).api.accountStatus()).toMatchObject({ owner: true })
  const { api } = await testHost({ variables: asOwner, build: { packaged: true } })
  expect(await api.accountStatus()).toEqual(SIGNED_OUT_STATUS)
})
