import { keysWaitFor } from '../design/keysWait'
import type { Root } from '../root/store'
import { viewOf } from '../root/view'

export async function openPrepare(root: Root): Promise<void> {
  if (viewOf(root) === 'author')
    return root.showRefusal('Prepare Manuscript is for Editor view, which editor and publisher accounts have.')
  await keysWaitFor(root.beforeLeave)
  root.openDialog('prepare')
}
