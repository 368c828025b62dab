import { type ManualTopic, withoutAccents } from './manual'

const SNIPPET_LENGTH = 130
const SNIPPET_LEAD = 40
const WEIGHTS = { title: 10, keywords: 5, mostForText: 3 }

export interface ManualHit {
  topic: ManualTopic
  score: number
  snippet: string
}

const foldForSearch = (text: string) => withoutAccents(text).normalize('NFC').toLowerCase()

/** Without the marks of a quotation or a question, which no word of the manual has in it. */
export const searchWords = (query: string) => query.toLowerCase().match(/[^\s"“”?!,;]+/g) ?? []

/** A plain word matches the start of a word, and one of two letters only a whole word. Any other matches anywhere. */
function searchWordPattern(word: string): string {
  const folded = foldForSearch(word)
  // The keyboard types a straight apostrophe, and the manual has curly ones.
  if (!/^[a-z0-9]+$/.test(folded)) return folded.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&').replace(/['’]/g, "['’]")
  return `(?<![a-z0-9])${folded}${word.length < 3 ? '(?![a-z0-9])' : ''}`
}

function snippetAt(text: string, position: number): string {
  const start = position > SNIPPET_LEAD ? Math.max(0, text.lastIndexOf(' ', position - SNIPPET_LEAD)) : 0
  const end = start + SNIPPET_LENGTH
  return (start > 0 ? '…' : '') + text.slice(start, end).trim() + (end < text.length ? '…' : '')
}

function hitOf(topic: ManualTopic, patterns: RegExp[]): (ManualHit & { uses: number })[] {
  const folded = [topic.title, `${topic.keywords} ${topic.part}`, topic.text].map(foldForSearch)
  let score = 0
  let uses = 0
  let position: number | undefined
  for (const pattern of patterns) {
    const [title = [], keywords = [], text = []] = folded.map((words) => [...words.matchAll(pattern)])
    if (title.length + keywords.length + text.length === 0) return []
    if (title.length > 0) score += WEIGHTS.title
    if (keywords.length > 0) score += WEIGHTS.keywords
    score += Math.min(text.length, WEIGHTS.mostForText)
    uses += title.length + text.length
    position ??= text[0]?.index
  }
  return [{ topic, score, uses, snippet: snippetAt(topic.text, position ?? 0) }]
}

/** The topics that hold every word of the query, best first. */
export function searchManual(topics: ManualTopic[], query: string): ManualHit[] {
  const patterns = searchWords(query).map((word) => new RegExp(searchWordPattern(word), 'g'))
  if (patterns.length === 0) return []
  return topics.flatMap((topic) => hitOf(topic, patterns)).sort((a, b) => b.score - a.score || b.uses - a.uses)
}

/** Marks each match to the end of its word. Tags and character references are left alone. */
export function highlightWords(html: string, words: string[]): string {
  const patterns = words
    .filter((word) => word.length > 1)
    .map(searchWordPattern)
    .filter(Boolean)
  if (patterns.length === 0) return html
  const match = new RegExp(`(?:${patterns.join('|')})[a-z0-9]*`, 'gi')
  const pieces = html.split(/(<[^>]*>|&\w+;)/)
  return pieces.map((piece, index) => (index % 2 ? piece : piece.replace(match, '<mark>$&</mark>'))).join('')
}
