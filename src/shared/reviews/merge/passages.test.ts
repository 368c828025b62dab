import { expect, test } from 'vitest'
import { partedLine } from './passages'

test.each(['”', '” ', '’ ', '”” '])('a long row of “%s” is parted in no time', (mark) => {
  const start = performance.now()
  partedLine(mark.repeat(80_000))
  expect(performance.now() - start).toBeLessThan(3000)
})
