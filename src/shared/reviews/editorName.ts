const MOST = 28

/** Short enough to stand beside a change: without a trailing "(...)", and cut at a word. */
export function shortEditorName(fullName: string): string {
  const trimmed = fullName.trim()
  const name = trimmed.replace(/\([^()]*\)$/, '').trim() || trimmed
  if (name.length <= MOST) return name
  const start = name.slice(0, MOST - 1)
  const space = start.lastIndexOf(' ')
  return `${(space > 12 ? start.slice(0, space) : start).trim()}…`
}
