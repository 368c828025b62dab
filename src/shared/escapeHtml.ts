const REFERENCES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', '\n': '&#10;' }

function reference(char: string): string {
  return REFERENCES[char] ?? char
}

/** Text for the inside of an element, in HTML or XML. */
export function escapeHtml(text: string): string {
  return text.replace(/[&<>]/g, reference)
}

/** Text for the inside of double quotes, on one line. */
export function escapeAttribute(text: string): string {
  return text.replace(/[&<>"\n]/g, reference)
}

/** Takes back what these two write. */
export function unescapeHtml(text: string): string {
  const [chars, written] = [Object.keys(REFERENCES), Object.values(REFERENCES)]
  return text.replace(/&#?\w+;/g, (found) => chars[written.indexOf(found)] ?? found)
}
