// The bare editor kit in a window like ours, and the time that a key takes in either.
import { buildSync } from 'esbuild'
import { buildWithPage } from '../test/support/builtApp'
import { type App, launchApp } from '../test/support/launchApp'

const BARE_KIT = `
  import { Editor } from '@tiptap/core'
  import { StarterKit } from '@tiptap/starter-kit'
  import MarkdownIt from 'markdown-it'
  const markdown = new MarkdownIt()
  const editor = new Editor({ element: document.body, extensions: [StarterKit] })
  window.openText = (text) => editor.chain().setContent(markdown.render(text)).setTextSelection(1).run() && editor.view.focus()`

export function launchBareKit(): Promise<App> {
  const stdin = { contents: BARE_KIT, resolveDir: import.meta.dirname }
  const script = buildSync({ stdin, bundle: true, minify: true, write: false }).outputFiles[0]!.text
  const html = `<!doctype html><meta charset="utf-8"><body style="width: 4.5in; margin: auto"><script>${script}</script>`
  return launchApp({ outFolder: buildWithPage(html) })
}

/** The mean time from a key to the end of the frame that shows it. */
export async function timeKeys(app: App, paragraph = 50): Promise<number> {
  const keys = ' and the boats came in one by one'
  await app.page.locator('.ProseMirror > p').nth(paragraph).click()
  const measuring = await app.page.evaluateHandle(() => {
    const times: number[] = []
    document.body.onkeydown = ({ timeStamp }) =>
      requestAnimationFrame(() => scheduler.postTask(() => times.push(performance.now() - timeStamp)))
    return times
  })
  await app.frame.keyboard.type(keys, { delay: 40 })
  const times = await measuring.jsonValue()
  return times.reduce((sum, time) => sum + time) / times.length
}
