/** Short enough for a key pressed meanwhile to show in the next frame or two. */
const STRETCH_MS = 10

/** Yields the items, and lets the window handle input and paint whenever the loop has run for `STRETCH_MS`. */
export async function* timeSliced<T>(items: Iterable<T>): AsyncGenerator<T> {
  let since = performance.now()
  for (const item of items) {
    if (performance.now() - since > STRETCH_MS) {
      await nextTask()
      since = performance.now()
    }
    yield item
  }
}

/** Uses a MessageChannel, since nested `setTimeout` calls are clamped to 4 ms. */
function nextTask(): Promise<unknown> {
  const { port1, port2 } = new MessageChannel()
  port2.postMessage(null)
  return new Promise((resolve) => (port1.onmessage = resolve)).finally(() => port1.close())
}
