// What a build is told through environment variables. Without a backend it has no accounts; without an address it
// has the placeholder of `src/shared/shell/site.ts`.

const TEXT = { form: /./, says: 'a text' }
const HOST = { form: /^[a-z0-9.-]+$/, says: 'a host name' }
/**
 * A closing slash, a port or a capital letter fails this form.
 */
const SITE = { form: /^https:\/\/[a-z0-9.-]+$/, says: 'an https address without a path' }
const LINK = { form: /^https:\/\/\S+$/, says: 'an https address' }
const EMAIL = { form: /^[^\s@]+@[^\s@]+$/, says: 'an e-mail address' }

const SETTINGS = {
  MRVA_EDITION: { form: /^(penmark|typhane)$/, says: 'penmark or typhane' },
  MRVA_SERVER: TEXT,
  MRVA_PRODUCTION_URL: TEXT,
  MRVA_PRODUCTION_KEY: TEXT,
  MRVA_STAGING_URL: TEXT,
  MRVA_STAGING_KEY: TEXT,
  MRVA_MAKER_SITE: SITE,
  MRVA_APP_SITE: SITE,
  MRVA_ACCOUNT_SITE: SITE,
  MRVA_ACCOUNT_ADMIN: LINK,
  MRVA_FEED_HOST: HOST,
  MRVA_PAYMENT_HOST: HOST,
  MRVA_WEBINARS_PLAYLIST: LINK,
  MRVA_CLAUDE_DOWNLOAD: LINK,
  MRVA_SUPPORT_EMAIL: EMAIL,
  MRVA_EDITING_REQUESTS: { form: /^[01]$/, says: '0 or 1' },
}

/**
 * Throws at the first wrong value, naming the variable but not what it held. The result follows
 * the order of SETTINGS, not the environment's, so equal settings give equal text in the build's
 * stamp.
 */
export function buildSettings(variables) {
  // An empty variable counts as not given, and is neither tested nor passed on. "0" stays, since a
  // string that isn't empty is truthy.
  const given = Object.keys(SETTINGS).filter((name) => variables[name])
  for (const name of given)
    if (!SETTINGS[name].form.test(variables[name])) throw new Error(`${name} must be ${SETTINGS[name].says}.`)
  return Object.fromEntries(given.map((name) => [name, variables[name]]))
}
