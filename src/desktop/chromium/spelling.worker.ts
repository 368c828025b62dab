// Loading the dictionary takes half a second and a suggestion a tenth: too long to block the main thread.

import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import english from 'dictionary-en'
import nspell from 'nspell'
import { makePeer, serving } from './peer'
import type { SpellingCalls } from './spelling'

const learnedFile: string = workerData
const checker = nspell(Buffer.from(english.aff), Buffer.from(english.dic))
if (existsSync(learnedFile)) for (const word of readFileSync(learnedFile, 'utf8').split('\n')) checker.add(word)

/** A learned name is right in the possessive too. */
const isRight = (word: string) => checker.correct(word) || checker.correct(word.replace(/['’]s$/, ''))

const calls: SpellingCalls = {
  misspelled: (words) => words.filter((word) => !isRight(word)),
  judge: (word) => (isRight(word) ? undefined : { word, suggestions: checker.suggest(word) }),
  learn(word) {
    checker.add(word)
    appendFileSync(learnedFile, `${word}\n`)
  },
}

const peer = makePeer((piece) => parentPort?.postMessage(piece), serving(calls))
parentPort?.on('message', peer.receive)
