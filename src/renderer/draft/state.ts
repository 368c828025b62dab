import { keysWaitFor } from '../design/keysWait'
import type { Root } from '../root/store'
import { inEditorView } from '../root/view'

export async function openPrepare(root: Root): Promise<void> {
  if (!inEditorView(root))
    return root.showRefusal('Prepare Manuscript is for Editor view, which editor and publisher accounts have.')
  await keysWaitFor(root.beforeLeave)
  root.openDialog('prepare')
}
