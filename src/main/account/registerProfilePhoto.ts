/*
 * Lets the page choose a profile photo and read it back, but only one chosen in this run or named
 * by the current account's profile.
 */
import { chooseOne } from '../book/dialogs'
import type { Host } from '../host'
import { makePhoto, photoUrl } from './profilePhotos'
import { photoOf } from './profiles'

const PHOTO_TYPES = ['jpg', 'jpeg', 'png', 'heic', 'webp', 'gif', 'tif', 'tiff']

export function registerProfilePhoto(host: Host): void {
  const { dataFolder } = host.env
  const chosenHere = new Set<string>()

  host.handle('profile-photo-choose', async () => {
    const filters = [{ name: 'Pictures', extensions: PHOTO_TYPES }]
    const path = await chooseOne(host, { title: 'Choose a Photo', pick: 'file', filters })
    if (!path) return null
    const photo = await makePhoto(dataFolder, host.shell.pictures, path)
    // No saved profile names the photo yet, so this entry is what lets the page show it.
    chosenHere.add(photo.id)
    return photo
  })

  host.handle('profile-photo', async (id) => {
    // An absent id is ruled out first, as it would equal the undefined photo of a profile without
    // one.
    const own = chosenHere.has(id) || (!!id && id === photoOf(await host.account.currentProfile()))
    return own ? photoUrl(dataFolder, id) : null
  })
}
