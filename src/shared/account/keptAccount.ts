import type { ProfilePicture } from './profile'
import type { AccountStatus } from './status'

/** An account that stays signed in on this computer while another is in use. */
export interface KeptAccount {
  email: string
  name: string
  /** Only an icon: the photo of another account is never shown. */
  picture: ProfilePicture | null
}

export function mayKeepSeveral({ on, signedIn, kind }: AccountStatus): boolean {
  return on && signedIn && kind === 'publisher'
}
