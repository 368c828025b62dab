import { useEffect, useState } from 'react'
import { withSyllables } from '../../shared/cover/longWords'

/** A box's words as they are drawn: in a box that fits them, long ones may break. */
export function useSyllables(words: string, language: string, fit = false): string {
  const [drawn, setDrawn] = useState({ words, syllables: words })
  useEffect(() => {
    if (fit) void withSyllables(words, language).then((syllables) => setDrawn({ words, syllables }))
  }, [words, language, fit])
  return fit && drawn.words === words ? drawn.syllables : words
}
