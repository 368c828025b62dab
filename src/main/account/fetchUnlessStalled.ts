// A request that gives up when its connection has gone dead. Node would wait five minutes for one.

const PART_BYTES = 64 * 1024

/**
 * Gives up once nothing has moved for `limit` milliseconds, since a large file takes as long as a slow line needs. A late
 * answer is a gateway's timeout rather than an error, which supabase-js would retry.
 */
export async function fetchUnlessStalled(
  fetch: typeof globalThis.fetch,
  address: string,
  request: RequestInit = {},
  limit: number,
): Promise<Response> {
  const stalled = new AbortController()
  const timer = setTimeout(() => stalled.abort(), limit).unref()

  function* inParts(bytes: Uint8Array) {
    for (let start = 0; start < bytes.length; start += PART_BYTES) {
      timer.refresh()
      yield bytes.subarray(start, start + PART_BYTES)
    }
  }
  const counted = new TransformStream<Uint8Array, Uint8Array>({
    transform(part, rest) {
      timer.refresh()
      rest.enqueue(part)
    },
    flush: () => clearTimeout(timer),
  })

  const { body } = request
  const sent = { ...request, signal: stalled.signal }
  if (body instanceof Uint8Array) {
    sent.headers = new Headers(request.headers)
    sent.headers.set('content-length', String(body.length))
    Object.assign(sent, { body: ReadableStream.from(inParts(body)), duplex: 'half' })
  }
  try {
    const answer = await fetch(address, sent)
    return new Response(answer.body?.pipeThrough(counted), answer)
  } catch (failure) {
    if (!stalled.signal.aborted) throw failure
    return Response.json({ message: 'The network request took too long.' }, { status: 504 })
  }
}
