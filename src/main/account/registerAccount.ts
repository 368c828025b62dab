/*
 * Connects the page's account, profile and photo requests to the account service, the settings and
 * the photo folder. Most account requests pass straight through; verifying a code and saving a
 * profile start further work whose failure does not undo the answer. At a start with accounts on,
 * the stored name is offered to the backend as well.
 */
import { cleanProfile } from '../../shared/account/profile'
import { errorText } from '../../shared/errors'
import { chooseOne } from '../book/dialogs'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { keepOnlyPhotos, makePhoto, photoUrl } from './profilePhotos'
import { photoOf, photosInUse, profileFor, saveProfile } from './profiles'

export function registerAccount(host: Host): void {
  const { account, settings, env } = host

  // Anything but false asks for a fresh status, a call without an argument included.
  host.handle('accountStatus', (fresh) => account.accountStatus(fresh !== false))
  host.handle('accountSendCode', account.sendCode)
  host.handle('accountVerify', async (email, code) => {
    const status = await account.verifyCode(email, code)
    // Not awaited: the page gets its status while the session may still be being written, and a
    // failed write is told in a box.
    account.sessionWritten().catch((failure) => tellNotKept(host, failure))
    return status
  })
  host.handle('accountSignOut', account.signOut)
  host.handle('accountsKept', account.keptAccounts)
  host.handle('accountSwitch', account.switchTo)
  host.handle('accountAdd', account.addAnother)
  host.handle('accountForget', account.forget)

  host.handle('getProfile', account.currentProfile)
  host.handle('setProfile', async (given) => {
    // One key serves both the save and the name sent, so an account switch in between cannot split
    // them.
    const key = await account.profileKey()
    const profile = cleanProfile(given)
    const saved = await saveProfile(settings, key, profile)
    // Uses the photos of all profiles just saved, so a replaced photo goes and another account's
    // stays. A failure is only logged, since the profile is already stored.
    await keepOnlyPhotos(env.dataFolder, photosInUse(saved)).catch(logFailure)
    account.sendNameToServer(key, profile.name).catch(logFailure)
    return profile
  })

  host.beforeQuit(account.settleAccountForQuit)
  if (env.accountsOn) offerName(host).catch(logFailure)
}

/** The sign-in still succeeds: a full disk must not lock anyone out of their books. */
function tellNotKept({ shell, window }: Host, failure: unknown): void {
  const message = 'You are signed in, but the sign-in could not be kept on this computer.'
  const detail = `You may need a new code the next time you open Folvane.\n\n${errorText(failure)}`
  shell.showBox({ kind: 'warning', message, detail, buttons: ['OK'] }, window.get()).catch(logFailure)
}

/** For an account whose name never reached the backend, having been saved without the internet. */
async function offerName({ account, settings }: Host): Promise<void> {
  const key = await account.profileKey()
  const { name } = await profileFor(settings, key)
  // The option keeps a start from replacing a name that the backend has already.
  await account.sendNameToServer(key, name, { onlyIfMissing: true })
}

const PHOTO_TYPES = ['jpg', 'jpeg', 'png', 'heic', 'webp', 'gif', 'tif', 'tiff']

export function registerProfilePhoto(host: Host): void {
  const { dataFolder } = host.env
  const chosenHere = new Set<string>()

  host.handle('profilePhotoChoose', async () => {
    const filters = [{ name: 'Pictures', extensions: PHOTO_TYPES }]
    const path = await chooseOne(host, { title: 'Choose a Photo', pick: 'file', filters })
    if (!path) return null
    const photo = await makePhoto(dataFolder, host.shell.pictures, path)
    // Lets the page show the photo before a profile naming it is saved.
    chosenHere.add(photo.id)
    return photo
  })

  host.handle('profilePhoto', async (id) => {
    // Without the test for an id, an undefined one would equal the photo of a profile that has
    // none.
    const own = chosenHere.has(id) || (!!id && id === photoOf(await host.account.currentProfile()))
    return own ? photoUrl(dataFolder, id) : null
  })
}
