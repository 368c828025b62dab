/*
 * Turns one storage request into a read, a removal or a write on the bucket that its path names.
 * Sign-in and the bucket's existence are checked first, then size and duplicates before a write.
 * The caller is handed on to each bucket call, so rules about single paths are left to the bucket,
 * and what it throws goes on to whoever called.
 */
import { asList, asRecord } from '../../../src/shared/values'
import { type Call, failure } from './call'
import type { Bucket, Caller } from './schema'

const MAX_FILE_BYTES = 50 * 1024 * 1024

/** Anyone may read below "public/"; everything else needs a signed-in user. */
export async function answerObjects(buckets: Record<string, Bucket>, call: Call, place: string, user: Caller) {
  const { method, headers, body } = call
  // `public/packs/mine/b%20c` gives the bucket `packs` and the path `mine/b c`.
  const [name = '', ...steps] = decodeURIComponent(place.replace(/^public\//, '')).split('/')
  const [bucket, path] = [buckets[name], steps.join('/')]
  if (!user && !(method === 'GET' && place.startsWith('public/'))) return failure(403, 'Unauthorized')
  if (!bucket) return failure(404, 'Bucket not found')

  if (method === 'GET') {
    const object = await bucket.read(path, user)
    if (!object) return failure(404, 'Object not found')
    return new Response(Buffer.from(object.bytes), { headers: { 'content-type': object.type } })
  }
  if (method === 'DELETE') {
    const removed = []
    // A name that the bucket does not remove is left out of the answer and causes no error.
    for (const name of asList(asRecord(body).prefixes))
      if (await bucket.remove(String(name), user)) removed.push({ name })
    return Response.json(removed)
  }
  if (call.bytes.length > MAX_FILE_BYTES) return failure(413, 'The object exceeded the maximum allowed size')
  if (method === 'POST' && headers.get('x-upsert') !== 'true' && (await bucket.read(path, user)))
    return failure(409, 'The resource already exists')
  await bucket.write(path, { type: headers.get('content-type') ?? '', bytes: call.bytes }, user)
  return Response.json({ Key: `${name}/${path}` })
}
