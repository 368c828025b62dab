import { type Line, receiverOf } from './calls'
import { type Handlers, makePeer, type Peer } from './peer'
import { PAGE_GONE, type Session, whenEnded } from './pipe'

interface LineOptions {
  name: Line
  /** Only this frame's document is listened to, not its subframes. */
  frameId: string
  /** The isolated world that holds the line; by default the page's own. */
  world?: string
  /** Messages count as user gestures, so that the page may use the clipboard and `beforeunload`. */
  asUser?: boolean
  /** A new document is listening. */
  onOpen?(): void
}

/** The main process's end of a line to a page. Each document gets a peer of its own, so no answer outlives a reload. */
export function openLine(
  session: Session,
  { name, frameId, world, asUser, onOpen }: LineOptions,
  handlers: Handlers,
): Pick<Peer, 'request' | 'send'> {
  const contexts = new Map<number, string>()
  let current: { context: number; peer: Peer } | undefined

  function hangUp() {
    current?.peer.end(PAGE_GONE)
    current = undefined
  }

  function connect(context: number, uniqueContextId: string) {
    hangUp()
    const post = (piece: string) =>
      session.tell('Runtime.callFunctionOn', {
        uniqueContextId,
        functionDeclaration: `piece => ${receiverOf(name)}(piece)`,
        arguments: [{ value: piece }],
        userGesture: asUser,
      })
    current = { context, peer: makePeer(post, handlers) }
    onOpen?.()
  }

  session.on('Runtime.executionContextCreated', ({ context }) => {
    const inWorld = world ? context.name === world : context.auxData?.isDefault
    if (inWorld && context.auxData?.frameId === frameId) contexts.set(context.id, context.uniqueId)
  })
  session.on('Runtime.executionContextsCleared', () => {
    contexts.clear()
    hangUp()
  })
  session.on('Runtime.bindingCalled', ({ name: called, payload, executionContextId: context }) => {
    const uniqueId = contexts.get(context)
    if (called !== name || !uniqueId) return
    // A document opens the line by posting nothing.
    if (payload === '') connect(context, uniqueId)
    else if (current?.context === context) receive(current.peer, payload)
  })
  whenEnded(session, hangUp)
  session.tell('Runtime.enable')
  // Or V8 records stacks for a debugger, and parses scripts again to find their positions.
  session.tell('Runtime.setMaxCallStackSizeToCapture', { size: 0 })
  session.tell('Runtime.addBinding', { name, executionContextName: world })

  return {
    request: (channel, args) => current?.peer.request(channel, args) ?? Promise.reject(new Error(PAGE_GONE)),
    send: (channel, args) => current?.peer.send(channel, args),
  }
}

function receive(peer: Peer, piece: string): void {
  try {
    peer.receive(piece)
  } catch (failure) {
    // No message from a page may crash the process that saves its words.
    console.error(failure)
  }
}
