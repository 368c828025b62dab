// Finds what stands between an opening and a closing, in linear time. Past the last closing, a pattern such as
// `<!--.*?-->` would search to the end of the text from every opening, so a stranger's page could freeze the application.

const COMMENT = /<!--.*?-->/gs

function endOfLast(closing: string, text: string): number {
  const at = text.lastIndexOf(closing)
  return at < 0 ? 0 : at + closing.length
}

/** `text.replace`, for a pattern whose matches end in `closing`. */
export function replaceDelimited(text: string, pattern: RegExp, closing: string, replacement: string): string {
  const end = endOfLast(closing, text)
  return text.slice(0, end).replace(pattern, replacement) + text.slice(end)
}

export function replaceComments(text: string, replacement: string): string {
  return replaceDelimited(text, COMMENT, '-->', replacement)
}

export function commentsIn(text: string): string[] {
  return text.slice(0, endOfLast('-->', text)).match(COMMENT) ?? []
}
