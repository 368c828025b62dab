import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { expect, test } from 'vitest'
import { bundledScript } from '../support/bundledScript'
import { chapterFiles, tempBook } from '../support/tempBook'
import type { Typed } from './typist'

/** To hunt for longer: SURVIVAL_SECONDS=600 npx vitest run test/survival/overwriting.test.ts */
const SECONDS = Number(process.env.SURVIVAL_SECONDS ?? 5)

const random = (below: number) => Math.floor(Math.random() * below)
const pick = <T>(choices: T[]) => choices[random(choices.length)]

/** Every text of the book and its History. The recovery copies do not count: each save replaces one. */
function allWords(root: string): Set<string> {
  const files = readdirSync(root, { recursive: true, encoding: 'utf8' })
  const texts = files
    .filter((file) => file.endsWith('.md') && !file.includes('recovery'))
    .map((file) => readFileSync(join(root, file), 'utf8'))
  return new Set(texts.join('\n').match(/word-\w+-\d+/g))
}

/** A sync client with a grudge: it brings back older versions, in bursts, and takes pages away. */
function disturb(root: string): () => void {
  const folder = join(root, 'Chapters')
  const versions = ['']
  let timer: NodeJS.Timeout
  function step() {
    const names = readdirSync(folder).filter((name) => name.endsWith('.md'))
    const path = join(folder, pick(names) ?? 'Dusk.md')
    try {
      if (existsSync(path)) versions.push(readFileSync(path, 'utf8'))
      const older = versions[Math.max(0, versions.length - random(12) - 1)]!
      if (random(10) === 0) rmSync(path, { force: true })
      else if (random(2)) writeFileSync(path, older)
      else {
        writeFileSync(`${path}.sync`, older)
        renameSync(`${path}.sync`, path)
      }
    } catch {}
    timer = setTimeout(step, random(4) ? random(15) : random(300))
  }
  step()
  return () => clearTimeout(timer)
}

test('no saved word is lost to kills, another program’s writes and page operations', {
  timeout: 60_000 + SECONDS * 2000,
}, async () => {
  const script = await bundledScript(join(import.meta.dirname, 'typist.ts'))
  const { root } = await tempBook(chapterFiles('Chapter 1', 'Chapter 2', 'Chapter 3', 'Dusk', 'Ebb'))
  const missed = new Set<string>()
  let saved = 0
  let last: Typed = { word: '' }
  for (const [round, end] = [{ count: 0 }, Date.now() + SECONDS * 1000]; Date.now() < end; round.count++) {
    const child = spawn(process.execPath, [script, root, String(round.count)], { stdio: ['ignore', 'pipe', 'inherit'] })
    const closed = once(child, 'close')
    const stop = disturb(root)
    const killWithin = (ms: number) => setTimeout(() => child.kill('SIGKILL'), random(ms))
    // Now and then while it still opens the book. A slow machine needs long to begin to write.
    let dying = random(5) === 0
    if (dying) killWithin(1000)
    for await (const line of createInterface(child.stdout)) {
      if (!dying) killWithin(4000)
      dying = true
      last = JSON.parse(line)
      if (last.begun) continue
      missed.add(last.word)
      if (last.replaced) missed.delete(last.replaced)
      saved++
    }
    await closed
    stop()
    const there = allWords(root)
    // The kill may have come between a save and the word of it.
    if (last.begun && last.replaced && there.has(last.word)) missed.delete(last.replaced)
    expect(
      [...missed].filter((word) => !there.has(word)),
      `after ${saved} saves`,
    ).toEqual([])
  }
  // The run proves something only if there was something to lose.
  expect(saved).toBeGreaterThan(0)
})
