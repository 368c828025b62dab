import { type Platform, platformWords } from '../../shared/platformWords'

const PLATFORM: Platform = /^Mac/.test(navigator.platform)
  ? 'mac'
  : /^Win/.test(navigator.platform)
    ? 'windows'
    : 'linux'

export const ON_MAC = PLATFORM === 'mac'

/** Rewords the keys and the Finder in a text for this computer: "Bold (⌘B)" becomes "Bold (Ctrl+B)". */
export function forPlatform(text: string): string {
  return platformWords(text, PLATFORM)
}
