import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { squeeze } from '../../shared/values'
import { EDITING_REQUEST_TOPICS, MANUAL_MARKDOWN, parseManual } from './manual'

const SRC = join(import.meta.dirname, '..', '..')
const topics = parseManual(MANUAL_MARKDOWN)

/** Every string, and every run of JSX text, in the application's source. */
const labels = new Set(
  readdirSync(SRC, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.tsx?$/.test(file))
    .flatMap((file) => readFileSync(join(SRC, file), 'utf8').split(/['"`<>{}]|\$(?=\{)/))
    .map(squeeze),
)

/** Bold words that begin a paragraph or an item and end as a sentence does are a sub-heading, not a label. */
const LEAD_IN = /(?<=^|\n\n|\n *(?:-|\d+\.) )\*\*[^*]+[.?:]”?\*\*/g

test('no two topics have one id', () => {
  expect(new Set(topics.map(({ id }) => id)).size).toBe(topics.length)
})

describe.each(topics)('$title', ({ id, body }) => {
  test('its links lead to topics that are there whenever it is', () => {
    const hidden = EDITING_REQUEST_TOPICS.includes(id) ? [] : EDITING_REQUEST_TOPICS
    const reachable = topics.filter(({ id }) => !hidden.includes(id)).map(({ id }) => `#${id}`)
    const targets = [...body.matchAll(/\]\(([^)]*)\)/g)].map(([, target = '']) => target)
    expect(targets.filter((target) => !reachable.includes(target))).toEqual([])
  })

  test('what it sets in bold are labels of the application', () => {
    const bold = [...body.replace(LEAD_IN, '').matchAll(/\*\*([^*]+)\*\*/g)]
    const steps = bold.flatMap(([, path = '']) => squeeze(path).split(/ [>›] /))
    expect(steps.filter((label) => !labels.has(label))).toEqual([])
  })
})
