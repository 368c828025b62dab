/*
 * Turns a stored record of unknown content into `Settings`. Each key is read by name and passed
 * through its own check, so unknown keys drop out and one bad value does not affect its
 * neighbours. `computerSettings` and `accountSettings` each build one half with undefined for what
 * failed, and `cleanSettings` joins the halves and strips those keys.
 */
import { cleanProfile, hasProfile, MAX_EMAIL, type Profile } from '../account/profile'
import { ACCOUNT_KINDS } from '../account/status'
import { cleanLooks, cleanOwnThemes, cleanSlots } from '../bookStyle/savedLooks'
import { cleanSeriesLooks } from '../cover/seriesLooks'
import { cleanWatermarkChoice } from '../exchange/watermark'
import { cleanOrderBooks } from '../orders/orderBooks'
import { cleanShipTo } from '../orders/shipTo'
import { cleanOpened, cleanShelf } from '../shelf/shelf'
import { asFlag, asRecord, asText, compact, oneOf, onlyTrue } from '../values'
import { cleanDashboardHidden } from './dashboardWidgets'
import { cleanEditMarks } from './editMarks'
import { type AccountSettings, type ComputerSettings, DEFAULTS, type Settings } from './settings'
import { cleanAiPerHour, cleanFontsShown, cleanMonth, cleanPaneWidth, cleanTourVersion } from './settingValues'
import { cleanAppTextSize } from './textSize'
import { cleanAppTheme } from './theme'

/** A value that fails its check is left out; the others stay. */
export function cleanSettings(stored: Record<string, unknown>): Settings {
  // The halves have no key in common, so neither can overwrite the other. Without `compact`,
  // failed values would stay behind as keys holding undefined.
  return compact({ ...computerSettings(stored), ...accountSettings(stored) })
}

function computerSettings(stored: Record<string, unknown>): ComputerSettings {
  // Size 1 is the default and is expressed by an absent key, so the checked value is compared once
  // more below.
  const textSize = cleanAppTextSize(stored.textSize)
  // The flags fall back with `??`, because a stored false is a choice and must survive. The old
  // pane names are used at different moments: `assistantVisible` steps in when the new flag fails
  // its check, `assistantWidth` only when the new width is null or missing, before any check.
  return {
    theme: cleanAppTheme(stored.theme),
    sidebarVisible: asFlag(stored.sidebarVisible) ?? DEFAULTS.sidebarVisible,
    sidebarWidth: cleanPaneWidth(stored.sidebarWidth),
    // The right pane was once called the assistant.
    rightPaneVisible: asFlag(stored.rightPaneVisible) ?? asFlag(stored.assistantVisible),
    rightPaneWidth: cleanPaneWidth(stored.rightPaneWidth ?? stored.assistantWidth),
    layoutMode: asFlag(stored.layoutMode),
    showChanges: asFlag(stored.showChanges),
    curlyQuotes: stored.curlyQuotes === false ? false : undefined,
    updatesOff: onlyTrue(stored.updatesOff),
    scheme: oneOf(['slate', 'sage'] as const, stored.scheme),
    lightSides: onlyTrue(stored.lightSides),
    textSize: textSize === 1 ? undefined : textSize,
    plainFileWarningOff: onlyTrue(stored.plainFileWarningOff),
    clubHidden: onlyTrue(stored.clubHidden),
    clubSeen: cleanMonth(stored.clubSeen),
    fontsShown: cleanFontsShown(stored.fontsShown),
    profile: storedProfile(stored.profile),
    profiles: storedProfiles(stored.profiles),
    legacyOwner: typeof stored.legacyOwner === 'string' ? stored.legacyOwner.slice(0, MAX_EMAIL) : undefined,
  }
}

function accountSettings(stored: Record<string, unknown>): AccountSettings {
  // The address check answers with a result object, and its `shipTo` is taken only if `ok` is set.
  const address = cleanShipTo(stored.printAddress)
  const hidden = cleanDashboardHidden(stored.dashboardHidden)
  // With `|| undefined` an empty text counts as no value, so its key disappears. `editMarks` is
  // checked only if something is stored, because `cleanEditMarks` answers any input with a full
  // set of defaults, which would otherwise be written for every account. `cleanTourVersion` gets
  // the whole record, since a version counts only beside `tourSeen: true`.
  return {
    accountId: asText(stored.accountId) || undefined,
    lastFolder: asText(stored.lastFolder) || undefined,
    lastImageDir: asText(stored.lastImageDir) || undefined,
    lastBookFont: asText(stored.lastBookFont) || undefined,
    edition: oneOf(ACCOUNT_KINDS, stored.edition),
    customLooks: cleanLooks(stored.customLooks),
    styleSlots: cleanSlots(stored.styleSlots),
    ownThemes: cleanOwnThemes(stored.ownThemes),
    seriesLooks: cleanSeriesLooks(stored.seriesLooks),
    shelf: cleanShelf(stored.shelf),
    shelfOpened: cleanOpened(stored.shelfOpened),
    tourSeen: onlyTrue(stored.tourSeen),
    tourVersion: cleanTourVersion(stored),
    accountKind: oneOf(ACCOUNT_KINDS, stored.accountKind),
    editingFolder: asText(stored.editingFolder) || undefined,
    editMarks: stored.editMarks ? cleanEditMarks(stored.editMarks) : undefined,
    outsideBold: onlyTrue(stored.outsideBold),
    aiPrivate: onlyTrue(stored.aiPrivate),
    aiPerHour: cleanAiPerHour(stored.aiPerHour),
    printAddress: address.ok ? address.shipTo : undefined,
    orderBooks: cleanOrderBooks(stored.orderBooks),
    watermark: stored.watermark ? cleanWatermarkChoice(stored.watermark) : undefined,
    dashboardHidden: hidden.length ? hidden : undefined,
  }
}

/**
 * `hasProfile` decides after cleaning, so a stored `{}` yields undefined rather than a profile of
 * empty fields.
 */
function storedProfile(value: unknown): Profile | undefined {
  const profile = cleanProfile(value)
  return hasProfile(profile) ? profile : undefined
}

function storedProfiles(value: unknown): Record<string, Profile> | undefined {
  const kept = Object.entries(asRecord(value)).flatMap(([email, entry]) => {
    const profile = storedProfile(entry)
    return profile && email.length <= MAX_EMAIL ? [[email.toLowerCase(), profile] as const] : []
  })
  // Without any usable profile the key is left out instead of holding an empty record.
  return kept.length ? Object.fromEntries(kept) : undefined
}
