import { isUuid } from '../ids'
import type { ServerName } from '../shell/backend'
import { ACCOUNT_SITE } from '../shell/site'
import type { AccountStatus } from './status'

/** The account is named in the URL fragment, which a browser never sends to a server. */
export function accountSiteLink({ signedIn, id }: AccountStatus, server: ServerName, page?: string): string {
  const parts = [page, signedIn && isUuid(id) && `for=${id}`, `server=${server}`]
  return `${ACCOUNT_SITE}/#${parts.filter(Boolean).join('&')}`
}
