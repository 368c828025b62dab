import type { ShellWindow } from '../../desktop/port'
import { cleanAppTextSize, minWindowFor } from '../../shared/settings/textSize'
import type { AppTheme } from '../../shared/settings/theme'
import type { Host } from '../host'
import { logFailure } from '../logFailure'

export function setTheme({ shell, window, settings }: Host, theme: AppTheme): void {
  shell.setThemeSource(theme)
  window.send('theme', theme)
  settings.update({ theme }).catch(logFailure)
}

/** Answers the size that was kept. */
export async function setTextSize({ window, settings }: Host, wanted: unknown): Promise<number> {
  const factor = cleanAppTextSize(wanted)
  await settings.update({ textSize: factor === 1 ? undefined : factor })
  const shown = window.get()
  if (shown) await applyTextSize(shown, factor)
  window.send('text-size', factor)
  return factor
}

export async function applyTextSize(window: ShellWindow, factor: number): Promise<void> {
  if (window.closed) return
  window.setZoom(factor)
  // A window that can't be measured or moved just stays as it is.
  await roomForTextSize(window, factor).catch(() => {})
}

async function roomForTextSize(window: ShellWindow, factor: number): Promise<void> {
  const least = minWindowFor(factor, await window.workArea())
  window.setLeastSize(least)
  const { width, height } = await window.size()
  if (width < least.width || height < least.height)
    await window.setSize({ width: Math.max(width, least.width), height: Math.max(height, least.height) })
}
