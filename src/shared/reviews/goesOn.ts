import { wordsIn } from './text/phrases'

type Text = readonly string[]

/**
 * Whether an editor who returns his copy once more went on in what he had returned `last`, and has not begun anew in another
 * copy: by its words, it is no more like what he was `sent`.
 */
export function goesOn(sent: Text, last: Text, now: Text): boolean {
  const counts = new Map<string, { sent: number; last: number; now: number }>()
  for (const [side, text] of Object.entries({ sent, last, now }) as ['sent' | 'last' | 'now', Text][])
    for (const word of wordsIn(text.join('\n'))) {
      const count = counts.get(word) ?? { sent: 0, last: 0, now: 0 }
      count[side]++
      counts.set(word, count)
    }
  let nearer = 0
  for (const { sent, last, now } of counts.values()) nearer += Math.abs(now - sent) - Math.abs(now - last)
  return nearer >= 0
}
