// Runs in the page's own world, just before the page's bridge, and gives it the transport.

import type { BridgeShell } from '../../../shared/channels/api'
import { FROM_PAGE, HAND_OVER, TO_PAGE } from '../calls'
import { makePeer } from '../peer'

declare const shell: BridgeShell

const listeners = new EventTarget()
const node = document.createComment('')
// Captured now, before the page could patch them and so get hold of the node.
const dispatch = node.dispatchEvent.bind(node)
const Letter = CustomEvent

const peer = makePeer((detail) => dispatch(new Letter(FROM_PAGE, { detail })), {
  onRequest() {},
  onMessage: (channel, [payload]) => listeners.dispatchEvent(new Letter(channel, { detail: { payload } })),
})
node.addEventListener(TO_PAGE, (event) => peer.receive((event as CustomEvent<string>).detail))
dispatchEvent(new FocusEvent(HAND_OVER, { relatedTarget: node }))

shell.transport = {
  request: peer.request,
  send: peer.send,
  listen(channel, listener) {
    const hear = (event: Event) => listener((event as CustomEvent<{ payload: unknown }>).detail.payload)
    listeners.addEventListener(channel, hear)
    return () => listeners.removeEventListener(channel, hear)
  },
}
