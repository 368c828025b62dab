// What the Publish dialog says about the print file.

import { ISBN_HELP, isbnProblem } from '../../shared/book/details/isbn'
import { BINDING_LABELS, bindingOf, isOneSidedSpiral, isSpiral } from '../../shared/book/paper/bindings'
import type { PageSetup } from '../../shared/book/paper/pageSetup'
import { sizeName } from '../../shared/book/paper/pageSizes'
import { kdpSpines, spiralSheets } from '../../shared/print/figures'
import { type PodSpec, sizesOf } from '../../shared/print/podSpec'

export function paperName({ size }: PageSetup): string {
  return size === 'letter' ? 'US Letter' : size === 'a4' ? 'A4' : sizeName(size)
}

export function bindingName(setup: PageSetup): string {
  return BINDING_LABELS[bindingOf(setup)]
}

export function printTarget(setup: PageSetup): { title: string; description: string } {
  const paper = paperName(setup)
  if (isSpiral(setup))
    return {
      title: `Spiral-bound print (${paper})`,
      description: `A print-ready PDF for a home printer or a copy shop: ${paper} sheets printed on ${isOneSidedSpiral(setup) ? 'one side' : 'both sides'}, with room on the binding edge for a coil or rings. Change the binding in Settings → Page.`,
    }
  return {
    title: `${bindingName(setup)} interior, ${paper} (KDP Print)`,
    description:
      'A print-ready PDF of the pages in Print Proof: trim size, margins, fonts and page numbers from Settings. The size and binding were chosen when the book was made; an editor changes them under Publishing → Page.',
  }
}

export function copiesTarget(pod: PodSpec): { title: string; description: string } {
  const sizes = sizesOf(pod).map(sizeName).join(' or ')
  return {
    title: 'Printed copies, shipped to you',
    description: `A ${sizes} paperback${pod.printer === 'lulu' ? ' on cream paper' : ''} (the book’s size), printed and posted by ${pod.name}. The cost, with shipping, is shown before you pay. Your own copies, with no ISBN: nothing goes on sale. Pay on Stripe’s page; the tracking number comes by email.`,
  }
}

/** The page count, and what follows from it for the cover or the coil. */
export function pageLine(pages: number, setup: PageSetup): string {
  if (setup.binding === 'hardcover')
    return `${pages} pages. For the cover, KDP’s cover calculator gives the hardcover template for this page count.`
  if (!isSpiral(setup)) return `${pages} pages; spine ≈ ${kdpSpines(pages)} (for the cover).`
  const { sheets, thickness, coil } = spiralSheets(pages, setup)
  const fits = coil ? `: a ${coil} in coil, with room for covers` : ''
  return `${pages} pages on ${sheets} sheets, about ${thickness.toFixed(2)} in thick on ordinary office paper${fits}.`
}

export function isbnAfterwards(isbn: string): string | undefined {
  if (!isbn.trim()) return `No paperback ISBN in Book Details, so the copyright page went out without one. ${ISBN_HELP}`
  const problem = isbnProblem(isbn)
  return problem && `Paperback ISBN: ${problem}`
}
