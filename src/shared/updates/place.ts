// Where a macOS bundle runs from. An update can go in only in an Applications folder.

export type Place = 'applications' | 'disk-image' | 'elsewhere'

export const APPLICATIONS = '/Applications'

/** The bundle that holds this executable, or the empty text. */
export function bundleOf(executable: string): string {
  return /^(.*\.app)\/Contents\/MacOS\//s.exec(executable)?.[1] ?? ''
}

function homeApplications(home: string): string {
  return home.replace(/\/+$/, '') + APPLICATIONS
}

export function runningFrom(bundle: string, home: string): Place {
  const inside = (folder: string) => bundle.startsWith(`${folder}/`)
  if (inside(APPLICATIONS) || inside(homeApplications(home))) return 'applications'
  return inside('/Volumes') ? 'disk-image' : 'elsewhere'
}

export function moveTarget(canWriteApplications: boolean, home: string): string {
  return canWriteApplications ? APPLICATIONS : homeApplications(home)
}

export function moveQuestion(place: Place, bundle: string): { message: string; detail: string } | undefined {
  if (place === 'applications') return undefined
  if (place === 'disk-image')
    return question(
      'Folvane is running from its disk image.',
      'The disk image can’t be ejected while Folvane runs from it, and Folvane can’t update itself there.',
    )
  if (bundle.includes('/AppTranslocation/'))
    return question(
      'Folvane was opened without being moved to Applications.',
      'macOS is running it from a hidden copy of its disk image or download folder. While it runs, its disk image can’t be ejected, and Folvane can’t update itself.',
    )
  return question('Folvane is running from outside Applications.', 'Folvane can’t update itself from here.')
}

function question(message: string, why: string) {
  return {
    message,
    detail: `${why} Move it to Applications? It opens again from there; your books stay where they are.`,
  }
}
