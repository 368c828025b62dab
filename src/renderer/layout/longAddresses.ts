import { CLASS } from '../../shared/book/markup'
import { breaksInAddresses } from '../../shared/book/text/lineBreaks'
import { textsIn } from './dom'

/** Lets lines end where `breaksInAddresses` finds that they may. */
export function breakLongUrls(root: Node): void {
  for (const text of textsIn(root, `pre, code, script, style, .${CLASS.runningTitle}`))
    for (const at of breaksInAddresses(text.data).reverse()) text.splitText(at).before(document.createElement('wbr'))
}
