// The browser ships no dictionary and keeps its suggestions to itself, so spelling is checked here. English only.

import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { ContextMenuRequest } from '../port'
import { makePeer, type Peer, type Remote, remote, serving } from './peer'

export interface SpellingCalls {
  misspelled(words: string[]): string[]
  /** Nothing for a word that is spelled right. */
  judge(word: string): ContextMenuRequest['misspelled']
  learn(word: string): void
}

/** The checker starts when it is first asked, and again after it has failed. */
export function spellChecker(outFolder: string, dataFolder: string): Remote<SpellingCalls> {
  let running: Peer | undefined

  function checker(): Peer {
    if (running) return running
    const workerData = join(dataFolder, 'learned-words.txt')
    const worker = new Worker(join(outFolder, 'workers', 'spelling.js'), { workerData })
    const peer = makePeer((piece) => worker.postMessage(piece), serving({}))
    worker.on('message', peer.receive).on('error', (failure) => {
      running = undefined
      peer.end(failure.message)
    })
    worker.unref()
    running = peer
    return peer
  }

  return remote({ request: (...call) => checker().request(...call), send: (...call) => checker().send(...call) })
}
