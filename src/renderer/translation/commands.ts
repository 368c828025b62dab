/*
 * Starts a translation or switches the comparison on and off, or else shows a refusal with its
 * reason.
 */
import { cannotTranslate, TRANSLATOR_ONLY } from '../../shared/translation/original'
import { compareAllowed, comparing, translationShown } from '../root/compare'
import type { Root } from '../root/store'

/**
 * Undefined means it may go ahead. A missing project is ruled out first, since `cannotTranslate`
 * is given the project.
 */
function whyNoTranslation(root: Root): string | undefined {
  if (!root.project) return 'Open the book to translate first (File > Open Book…).'
  return translationShown(root).translate ? cannotTranslate(root.project) : TRANSLATOR_ONLY
}

export function openMakeTranslation(root: Root): void {
  const why = whyNoTranslation(root)
  if (why) root.showRefusal(why)
  else root.openDialog('make-translation')
}

export async function toggleCompare(root: Root): Promise<void> {
  if (!root.project?.translation)
    return root.showRefusal(
      'Compare with Original is for a translation: it shows the book it was made from beside it. Make one with File > Make a Translation….',
    )
  if (!compareAllowed(root)) return root.showRefusal(TRANSLATOR_ONLY)
  const on = !comparing(root)
  root.setComparing(on)
  // Only switching on leads back to the book page; switching off leaves an open area as it is.
  if (on && root.area) await root.showBookPage()
}
