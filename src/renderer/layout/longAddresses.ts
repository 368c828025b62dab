import { CLASS } from '../../shared/book/markup'
import { breaksInAddresses } from '../../shared/book/text/lineBreaks'
import { textsIn } from './dom'

/** Unlike a `wbr`, it leaves the letters beside it their kerning, so that the address is as long as on screen. */
const ZERO_WIDTH_SPACE = '\u200b'

/** Lets lines end where `breaksInAddresses` finds that they may. */
export function breakLongUrls(root: Node): void {
  for (const text of textsIn(root, `pre, code, script, style, .${CLASS.runningTitle}`))
    for (const at of breaksInAddresses(text.data).reverse()) text.insertData(at, ZERO_WIDTH_SPACE)
}
