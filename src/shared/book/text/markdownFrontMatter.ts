// The YAML or TOML block that other programs put at the top of a Markdown file. Not a book's front pages.

const FRONT_MATTER = /^(---|\+\+\+)[ \t]*\r?\n((?:[^\n]*\n)*?)(?:\1|\.\.\.)[ \t]*(?=\r?\n|$)/

export function isFrontMatter(block: string): boolean {
  return FRONT_MATTER.test(block)
}

/** The block with which the page begins, without its last line break. */
export function frontMatterOf(text: string): string | undefined {
  const [matter, , keys = ''] = FRONT_MATTER.exec(text) ?? []
  // A page may also begin with a rule. Then no keys follow, or a blank line does and another ends the block after it.
  const isRule = (keys && !/[:=]/.test(keys)) || /^[ \t\r]*\n.*\n[ \t\r]*\n/s.test(keys)
  return isRule ? undefined : matter
}

/** What the block says of such a key as "title", where that is one line. */
export function frontMatterValue(text: string, key: string): string | undefined {
  const line = new RegExp(String.raw`^${key}[ \t]*[:=][ \t]*(.*\S)`, 'im').exec(frontMatterOf(text) ?? '')?.[1]
  return line?.replace(/^(["'])(.*)\1$/, '$2')
}
