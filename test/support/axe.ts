import axe from 'axe-core'
import type { Frame, Page } from 'playwright-core'

/** What axe-core finds wrong with the screen in front, a line for each element: `expect(await axeFaults(app.page)).toEqual([])`. */
export async function axeFaults(page: Page | Frame): Promise<string[]> {
  // Evaluated by the driver, since the pages' content policy refuses a script tag.
  await page.evaluate(`${axe.source}; undefined`)
  const violations = await page.evaluate(async () => {
    // Colours that are still fading in would be judged half-way.
    // An animation that follows the scroll position never ends.
    const timed = document.getAnimations().filter(({ timeline }) => timeline === document.timeline)
    const ending = timed.filter(({ effect }) => effect?.getTiming().iterations !== Infinity)
    await Promise.allSettled(ending.map(({ finished }) => finished))
    const injected = (globalThis as unknown as { axe: typeof axe }).axe
    return (await injected.run(document, { iframes: false, resultTypes: ['violations'] })).violations
  })
  return violations.flatMap(({ id, help, nodes }) => nodes.map(({ html }) => `${id}: ${help}: ${html.slice(0, 160)}`))
}
