import { cleanProfile } from '../../shared/account/profile'
import { errorText } from '../../shared/errors'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { keepOnlyPhotos } from './profilePhotos'
import { photosInUse, profileFor, saveProfile } from './profiles'

export function registerAccount(host: Host): void {
  const { account, settings, env } = host

  host.handle('account-status', (fresh) => account.accountStatus(fresh !== false))
  host.handle('account-send-code', account.sendCode)
  host.handle('account-verify', async (email, code) => {
    const status = await account.verifyCode(email, code)
    account.sessionWritten().catch((failure) => tellNotKept(host, failure))
    return status
  })
  host.handle('account-sign-out', account.signOut)
  host.handle('accounts-kept', account.keptAccounts)
  host.handle('account-switch', account.switchTo)
  host.handle('account-add', account.addAnother)
  host.handle('account-forget', account.forget)

  host.handle('get-profile', account.currentProfile)
  host.handle('set-profile', async (given) => {
    const key = await account.profileKey()
    const profile = cleanProfile(given)
    const saved = await saveProfile(settings, key, profile)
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
  await account.sendNameToServer(key, name, { onlyIfMissing: true })
}
