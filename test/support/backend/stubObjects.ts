import { asList, asRecord } from '../../../src/shared/values'
import { type Call, failure } from './call'

export interface StoredObject {
  type: string
  bytes: Uint8Array
}

/** By "bucket/name". */
export type Objects = Map<string, StoredObject>

/** Anyone may read below "public/"; everything else needs a signed-in user. */
export function answerObjects(objects: Objects, call: Call, place: string, signedIn: boolean): Response {
  const { method, headers, body } = call
  const key = decodeURIComponent(place.replace(/^public\//, ''))
  if (!signedIn && !(method === 'GET' && place.startsWith('public/'))) return failure(403, 'Unauthorized')

  if (method === 'GET') {
    const object = objects.get(key)
    if (!object) return failure(404, 'Object not found')
    return new Response(Buffer.from(object.bytes), { headers: { 'content-type': object.type } })
  }
  if (method === 'DELETE') {
    const removed = asList(asRecord(body).prefixes).filter((name) => objects.delete(`${key}/${name}`))
    return Response.json(removed.map((name) => ({ name })))
  }
  if (method === 'POST' && objects.has(key) && headers.get('x-upsert') !== 'true')
    return failure(409, 'The resource already exists')
  const bytes = body instanceof Uint8Array ? body : Buffer.from(JSON.stringify(body))
  objects.set(key, { type: headers.get('content-type') ?? '', bytes })
  return Response.json({ Key: key })
}
