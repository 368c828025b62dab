// Loading the dictionary takes half a second and a suggestion a tenth: too long to block the main thread.

import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import { englishDictionary } from './dictionary'
import { makePeer, serving } from './peer'
import type { SpellingCalls } from './spelling'

const learnedFile: string = workerData
const { isRight, suggest, add } = englishDictionary()
if (existsSync(learnedFile)) for (const word of readFileSync(learnedFile, 'utf8').split('\n')) add(word)

const calls: SpellingCalls = {
  misspelled: (words) => words.filter((word) => !isRight(word)),
  judge: (word) => (isRight(word) ? undefined : { word, suggestions: suggest(word) }),
  learn(word) {
    add(word)
    appendFileSync(learnedFile, `${word}\n`)
  },
}

const peer = makePeer((piece) => parentPort?.postMessage(piece), serving(calls))
parentPort?.on('message', peer.receive)
