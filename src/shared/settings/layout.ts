/*
 * Turns what a page sends into a patch for the stored settings. `layoutPatch` works in two passes:
 * the first collects checked values and drops whatever failed, the second adds the keys for which
 * choosing the default must remove what is stored. An absent key in the result therefore means
 * "leave alone", an undefined one "remove".
 */
import { ACCOUNT_KINDS } from '../account/status'
import { cleanWatermarkChoice } from '../exchange/watermark'
import { asFlag, asRecord, compact, isRecord, oneOf, onlyTrue } from '../values'
import { cleanDashboardHidden } from './dashboardWidgets'
import { cleanEditMarks } from './editMarks'
import { DEFAULT_AI_PER_HOUR, type Settings, type SettingsPatch } from './settings'
import { cleanAiPerHour, cleanFontsShown, cleanMonth, cleanPaneWidth, cleanTourVersion } from './settingValues'
import { COLOR_SCHEMES, type ColorScheme } from './theme'

/**
 * Keys whose type is the same in a page's choice and in `Settings`.
 */
type AsKept =
  | 'sidebarWidth'
  | 'rightPaneWidth'
  | 'rightPaneVisible'
  | 'watermark'
  | 'dashboardHidden'
  | 'aiPerHour'
  | 'layoutMode'
  | 'showChanges'
  | 'editMarks'
  | 'fontsShown'
  | 'edition'
  | 'tourSeen'
  | 'tourVersion'
  | 'clubSeen'

/** The choices that a page may store. Choosing a default removes its key. */
export interface Layout extends Pick<Settings, AsKept> {
  /**
   * `Settings` admits only the value that differs from the default, such as `true`, but a page
   * must also be able to send the default.
   */
  outsideBold?: boolean
  aiPrivate?: boolean
  curlyQuotes?: boolean
  lightSides?: boolean
  clubHidden?: boolean
  scheme?: ColorScheme
}

/** What is to be stored of a page's choices. Unknown keys and bad values are ignored one by one. */
export function layoutPatch(value: unknown): SettingsPatch {
  const layout = asRecord(value)
  // `compact` has to run before the removals are added, since it would strip them too.
  const patch = compact<SettingsPatch>({
    sidebarWidth: cleanPaneWidth(layout.sidebarWidth),
    rightPaneWidth: cleanPaneWidth(layout.rightPaneWidth),
    rightPaneVisible: asFlag(layout.rightPaneVisible),
    watermark: isRecord(layout.watermark) ? cleanWatermarkChoice(layout.watermark) : undefined,
    layoutMode: asFlag(layout.layoutMode),
    showChanges: asFlag(layout.showChanges),
    editMarks: isRecord(layout.editMarks) ? cleanEditMarks(layout.editMarks) : undefined,
    fontsShown: cleanFontsShown(layout.fontsShown),
    edition: oneOf(ACCOUNT_KINDS, layout.edition),
    tourSeen: onlyTrue(layout.tourSeen),
    tourVersion: cleanTourVersion(layout),
    clubSeen: cleanMonth(layout.clubSeen),
  })

  // From here on, undefined stands for the default and removes the key.
  for (const key of ['outsideBold', 'aiPrivate', 'lightSides', 'clubHidden'] as const)
    if (typeof layout[key] === 'boolean') patch[key] = onlyTrue(layout[key])
  // Only false is ever stored; true removes the key, and anything but a boolean changes nothing.
  if (typeof layout.curlyQuotes === 'boolean') patch.curlyQuotes = layout.curlyQuotes ? undefined : false
  // An empty list, or one with unknown ids only, removes the key; a value that is no list leaves
  // it alone.
  if (Array.isArray(layout.dashboardHidden)) {
    const hidden = cleanDashboardHidden(layout.dashboardHidden)
    patch.dashboardHidden = hidden.length ? hidden : undefined
  }
  const perHour = cleanAiPerHour(layout.aiPerHour)
  // 0 is a valid choice, hence the comparison with undefined: 0 is stored, 200 removes the key, -1
  // does nothing.
  if (perHour !== undefined) patch.aiPerHour = perHour === DEFAULT_AI_PER_HOUR ? undefined : perHour
  const scheme = oneOf(COLOR_SCHEMES, layout.scheme)
  if (scheme) patch.scheme = scheme === 'warm' ? undefined : scheme
  return patch
}
