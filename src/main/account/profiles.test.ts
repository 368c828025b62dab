/*
 * Checks through whole hosts that profiles, names and photos stay with their own account. Some
 * tests use a faked sign-in with two accounts and look at the settings and the photo folder;
 * others use a stubbed backend and look at the name in its rows. A second host on the same home
 * stands for a later run.
 */
import { readdirSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { onlineHost } from '../../../test/support/backend/onlineHost'
import { tempFolder } from '../../../test/support/tempFolder'
import { type TestHost, testHost } from '../../../test/support/testHost'
import { EMPTY_PROFILE, type Profile } from '../../shared/account/profile'

const ADA = 'ada@books.example'
const BO = 'bo@books.example'

const named = (name: string): Profile => ({ ...EMPTY_PROFILE, name })
const withPhoto = (id: string): Profile => ({ ...EMPTY_PROFILE, picture: { kind: 'photo', id } })

/**
 * Ada is signed in and Bo is kept beside her, so switching to him needs no code.
 */
function asAdaWithBoKept(options: { settings?: object; home?: string } = {}) {
  const variables = { MRVA_ACCOUNT_FAKE: '1', MRVA_ACCOUNT_FAKE_EMAIL: ADA, MRVA_ACCOUNT_FAKE_OTHERS: BO }
  return testHost({ variables, ...options })
}

async function choosePhoto({ api, shell }: TestHost) {
  // The stub turns any file into the bytes "jpeg", so an empty me.png will do and the resulting
  // URL is known beforehand.
  shell.pictures = { size: async () => ({ width: 9, height: 9 }), toJpeg: async () => Buffer.from('jpeg') }
  shell.openAnswers.push([join(tempFolder({ 'me.png': '' }), 'me.png')])
  return (await api.profilePhotoChoose())!
}

test('each account has a profile of its own, cleaned when saved and removed when empty', async () => {
  const { api, host } = await asAdaWithBoKept()
  // Nothing is stored yet: the address and the role come from the default that profileFor builds
  // for a key.
  expect(await api.getProfile()).toEqual({ name: '', email: ADA, company: '', role: 'author' })
  // Asked before the switch, so it is Ada's though nobody waits for it.
  const saving = api.setProfile(named(' Ada\tLane\n'))
  await api.accountSwitch(BO)
  expect(await saving).toEqual(named('Ada Lane'))
  expect(await api.getProfile()).toMatchObject({ name: '', email: BO })

  await api.setProfile(named('Bo'))
  // An empty profile takes Bo's entry out of the record instead of storing a blank one.
  await api.setProfile(EMPTY_PROFILE)
  expect((await host.settings.get()).profiles).toEqual({ [ADA]: named('Ada Lane') })
})

// Each row gives older settings and the account that must receive them. In the second, the empty
// legacyOwner counts as no owner, so the key that asks first wins.
test.each([
  ['the first account that asks', { profile: { name: 'Old' } }, ADA],
  ['the same when no owner was recorded', { profile: { name: 'Old' }, legacyOwner: '' }, ADA],
  ['the address it names', { profile: { name: 'Old', email: BO } }, BO],
  ['its recorded owner', { profile: { name: 'Old' }, legacyOwner: BO }, BO],
])('the profile and shelf of the time before accounts go to %s', async (_, older, owner) => {
  const { api, host } = await asAdaWithBoKept({ settings: { ...older, shelf: ['/old'] } })
  // Ada asks first in each case, so where Bo is the owner her question must leave the old profile
  // for him.
  for (const email of [ADA, BO]) {
    if (email === BO) await api.accountSwitch(BO)
    expect(await api.getProfile()).toMatchObject({ email, name: email === owner ? 'Old' : '' })
    expect((await api.getSettings()).shelf).toEqual(email === owner ? ['/old'] : [])
  }
  // The claim clears the old field in the same update that files it under the owner, so it cannot
  // be claimed twice.
  expect((await host.settings.get()).profile).toBeUndefined()
})

test('a sign-in and a start fill in a missing name on the backend; only a save replaces one', async () => {
  const { api, backend, home, signIn } = await onlineHost({
    settings: { profiles: { [ADA]: named('Ada'), [BO]: named('Bo') } },
  })
  await signIn(BO)
  expect(backend.profileOf(BO).name).toBe('Bo')
  await api.accountSignOut()

  // Object.assign returns the row itself, so the checks below see later changes to it.
  const row = Object.assign(backend.profileOf(ADA), { name: 'Chosen online' })
  await signIn(ADA)
  expect(row.name).toBe('Chosen online')
  await api.setProfile(named('Ada Lane'))
  // Polled, because setProfile answers without waiting for the name to be sent.
  await expect.poll(() => row.name).toBe('Ada Lane')

  row.name = ''
  // With the row blank again, a mere start on the same home sends the stored name.
  await onlineHost({ home, backend })
  await expect.poll(() => row.name).toBe('Ada Lane')
})

test('the name of one account never reaches the row of another', async () => {
  const { host, backend, signIn } = await onlineHost()
  await signIn(BO)
  // Bo is signed in while the key is Ada's, so sendName finds another address and sends no update.
  await host.account.sendNameToServer(ADA, 'Ada')
  expect(backend.log.filter(({ method }) => method === 'PATCH')).toEqual([])
})

test('a photo is served to its own account only, and lasts while a profile names it', async () => {
  const first = await asAdaWithBoKept()
  const [kept, unsaved] = [await choosePhoto(first), await choosePhoto(first)]
  expect(first.shell.openDialogs[0]).toMatchObject({ title: 'Choose a Photo', filters: [{ name: 'Pictures' }] })
  // No profile names this photo yet; it is served because it was chosen in this run.
  expect(await first.api.profilePhoto(unsaved.id)).toBe(`data:image/jpeg;base64,${btoa('jpeg')}`)
  await first.api.setProfile(withPhoto(kept.id))

  // The new host has chosen nothing itself, so from here on access rests on the profile alone.
  const { api, dataFolder } = await asAdaWithBoKept({ home: first.home })
  const photos = () => readdirSync(join(dataFolder, 'profile'))
  expect(await api.profilePhoto(kept.id)).toBe(kept.url)
  await api.accountSwitch(BO)
  expect([await api.profilePhoto(kept.id), await api.profilePhoto('../settings')]).toEqual([null, null])
  // Bo's save also tidies the folder, and must spare the photo that Ada's profile names.
  await api.setProfile(named('Bo'))
  expect(photos()).toEqual([`${kept.id}.jpg`])

  await api.accountSwitch(ADA)
  await api.setProfile(named('Ada'))
  expect(photos()).toEqual([])
})

test('a cancelled choice is nothing, and a file over 40 MB is refused unread', async () => {
  const { api, shell } = await testHost()
  expect(await api.profilePhotoChoose()).toBeNull()

  const path = join(tempFolder({ 'me.png': '' }), 'me.png')
  const size = vi.spyOn(shell.pictures, 'size').mockResolvedValue(undefined)
  shell.openAnswers.push([path], [path])
  // Grows the empty file to one byte over the limit.
  truncateSync(path, 40 * 1024 * 1024 + 1)
  await expect(api.profilePhotoChoose()).rejects.toThrow(
    'That picture is too large (over 40 MB). Choose a smaller one.',
  )
  expect(size).not.toHaveBeenCalled()
  // Exactly at the limit the size check passes, and the refusal comes from the picture that has no
  // dimensions.
  truncateSync(path, 40 * 1024 * 1024)
  await expect(api.profilePhotoChoose()).rejects.toThrow('That file could not be read as a picture.')
})
