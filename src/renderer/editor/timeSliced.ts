/** Short enough for a key pressed meanwhile to show in the next frame or two. */
const STRETCH_MS = 10

/** Hands out the items, and between two of them lets the window take keys and draw when the work has gone on a while. */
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

/** By a message, since a timer that is set from a timer waits four milliseconds. */
function nextTask(): Promise<unknown> {
  const { port1, port2 } = new MessageChannel()
  port2.postMessage(null)
  return new Promise((resolve) => (port1.onmessage = resolve)).finally(() => port1.close())
}
