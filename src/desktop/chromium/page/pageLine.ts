import { type Line, receiverOf } from '../calls'
import { type Handlers, makePeer, type Peer } from '../peer'

/** Removes a line's binding from the global scope and opens it. Returns the function that posts on it. */
export function takeLine(line: Line, receive: (piece: string) => void): (piece: string) => void {
  const post: (piece: string) => void = Reflect.get(globalThis, line)
  Reflect.deleteProperty(globalThis, line)
  Object.defineProperty(globalThis, receiverOf(line), { value: receive })
  post('')
  return post
}

export function connectToShell(handlers: Handlers): Peer {
  const peer = makePeer(
    takeLine('toShell', (piece) => peer.receive(piece)),
    handlers,
  )
  return peer
}
