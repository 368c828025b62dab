import { test } from 'vitest'
import { bookStyleCss } from '../src/shared/bookStyleCss/bookStyleCss'
import { buildWithPage } from '../test/support/builtApp'
import { BUSY_STYLE } from '../test/support/busyStyle'
import { launchApp } from '../test/support/launchApp'
import { compare } from './ratio'

const TIMES = 1000

test('the stylesheet of a style that sets everything', async () => {
  const { page } = await launchApp({ outFolder: buildWithPage('<!doctype html>') })
  const css = bookStyleCss(BUSY_STYLE, 'print')
  await compare('writing a style’s CSS, against the browser’s parsing it', {
    ours() {
      const start = performance.now()
      for (let n = 0; n < TIMES; n++) bookStyleCss(BUSY_STYLE, 'print')
      return (performance.now() - start) / TIMES
    },
    yardstick: () =>
      page.evaluate(
        ([css, times]) => {
          const start = performance.now()
          for (let n = 0; n < times; n++) new CSSStyleSheet().replaceSync(css)
          return (performance.now() - start) / times
        },
        [css, TIMES] as const,
      ),
    limit: 1,
  })
})
