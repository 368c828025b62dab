// The browser ships no dictionary and keeps its suggestions to itself, so spelling is checked here.

import { appendFile, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ContextMenuRequest } from '../port'

export interface Spelling {
  /** Nothing for a word that is spelled right. */
  judge(word: string): Promise<ContextMenuRequest['misspelled']>
  learn(word: string): Promise<void>
}

export function makeSpelling(dataFolder: string): Spelling {
  const learnedFile = join(dataFolder, 'learned-words.txt')
  let loading: ReturnType<typeof load> | undefined

  async function load() {
    const [{ default: nspell }, { default: english }] = await Promise.all([import('nspell'), import('dictionary-en')])
    const learned = await readFile(learnedFile, 'utf8').catch(() => '')
    return nspell(Buffer.from(english.aff), Buffer.from(english.dic)).personal(learned)
  }
  const checker = () => (loading ??= load())

  return {
    async judge(word) {
      const spell = await checker()
      return spell.correct(word) ? undefined : { word, suggestions: spell.suggest(word) }
    },
    async learn(word) {
      ;(await checker()).add(word)
      await appendFile(learnedFile, `${word}\n`).catch(console.error)
    },
  }
}
