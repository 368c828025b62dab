// Who makes the application, and where its links may lead.

import { asText } from '../values'
import { BUILD, editionOfBuild } from './build'

export const APP_NAMES = { penmark: 'Folvane Penmark', typhane: 'Folvane Typhane' }
export const APP_NAME = APP_NAMES[editionOfBuild(BUILD)]
export const COPYRIGHT = 'Copyright © Pellow Press'

// The maker's own addresses are settings of the build. The placeholders lead nowhere.
export const MAKER_SITE = BUILD.env.MRVA_MAKER_SITE ?? 'https://pellowpress.example'
export const APP_SITE = BUILD.env.MRVA_APP_SITE ?? 'https://folvane.example'
export const ACCOUNT_SITE = BUILD.env.MRVA_ACCOUNT_SITE ?? 'https://account.pellowpress.example'
export const ACCOUNT_ADMIN = BUILD.env.MRVA_ACCOUNT_ADMIN ?? `${ACCOUNT_SITE}/admin`
export const FEED_HOST = BUILD.env.MRVA_FEED_HOST ?? 'updates.folvane.example'
export const SUPPORT_EMAIL = BUILD.env.MRVA_SUPPORT_EMAIL ?? 'support@pellowpress.example'
export const PAYMENT_HOST = BUILD.env.MRVA_PAYMENT_HOST ?? 'stripe.com'
export const WEBINARS_PLAYLIST =
  BUILD.env.MRVA_WEBINARS_PLAYLIST ?? 'https://www.youtube.com/playlist?list=pellow-press-webinars'

export const TERMS_PAGE = `${MAKER_SITE}/terms`
export const PRIVACY_PAGE = `${MAKER_SITE}/privacy`
/** As the Terms ask. */
export const MINIMUM_AGE = 16
export const CLAUDE_DOWNLOAD = BUILD.env.MRVA_CLAUDE_DOWNLOAD ?? 'https://claude.ai/download'
export const KDP_HOST = 'kdp.amazon.com'
export const KDP_SITE = `https://${KDP_HOST}`
export const KDP_BOOKSHELF = `${KDP_SITE}/bookshelf`
export const ISBN_SHOPS = { us: 'https://www.myidentifiers.com', uk: 'https://www.nielsenisbnstore.com' }

/** These hosts, and those below them, open without a question. */
const OPEN_HOSTS = [
  new URL(MAKER_SITE).hostname,
  'amazon.com',
  'myidentifiers.com',
  'nielsenisbnstore.com',
  PAYMENT_HOST,
  'youtube.com',
  'youtu.be',
]
const MAX_URL = 2000

/** Only of an https address, and not of one that hides its host behind a user name. */
export function hostOf(address: string): string | undefined {
  try {
    const { protocol, username, password, hostname } = new URL(address)
    return protocol === 'https:' && !username && !password ? hostname : undefined
  } catch {
    return undefined
  }
}

/** An https address in its usual written form, else the empty text. */
export function safeUrl(value: unknown): string {
  const address = asText(value)
  return address.length <= MAX_URL && hostOf(address.trim())?.includes('.') ? new URL(address.trim()).href : ''
}

/** On one of these hosts, or on one below it. */
export function onHosts(address: string, hosts: string[]): boolean {
  const host = hostOf(address)
  return hosts.some((known) => host === known || host?.endsWith(`.${known}`))
}

export function knownHost(address: string): boolean {
  return onHosts(address, OPEN_HOSTS)
}

export function onSite(value: unknown): boolean {
  return typeof value === 'string' && [MAKER_SITE, APP_SITE].some((site) => `${value}/`.startsWith(`${site}/`))
}
