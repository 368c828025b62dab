// Reads the XML of a Word file in one pass, without building a tree. Whatever is wrong with the XML, no character is
// looked at more than a few times.

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
const REFERENCE = /&(?:#(\d{1,8})|#[xX]([\da-fA-F]{1,8})|(amp|lt|gt|quot|apos));/g
const NAME_END = /[\s/<>]|$/g
/** The prefixes that Word gives to namespaces, which another program may call "ns0". */
const USUAL_PREFIXES: [string, RegExp][] = [
  ['w', /\/wordprocessingml\/(2006\/)?main$/],
  ['r', /\/officeDocument\/(2006\/)?relationships$/],
  ['a', /\/drawingml\/(2006\/)?main$/],
  ['wp', /\/drawingml\/(2006\/)?wordprocessingDrawing$/],
  ['m', /\/officeDocument\/(2006\/)?math$/],
  ['mc', /\/markup-compatibility\/2006$/],
  ['v', /:vml$/],
  ['o', /:office:office$/],
  ['dc', /\/dc\/elements\/1\.1\/?$/],
]
const DECLARATION = /\sxmlns(?::([^\s=]+))?\s*=\s*["']([^"']*)["']/g
/** Where the root element declares its namespaces. */
const ROOT_CHARS = 8000
const TAG_STOP = /["'<>]|$/g
const ATTRIBUTE = /(?<=\s)([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

function decodeReferences(text: string): string {
  return text.replace(REFERENCE, (reference, decimal, hex, name) => {
    if (name) return ENTITIES[name] ?? reference
    const code = decimal ? Number(decimal) : Number.parseInt(hex, 16)
    return code <= 0x10ffff ? String.fromCodePoint(code) : reference
  })
}

/**
 * Stands on one element at a time, and only moves forward. Names have the prefix that Word writes ("w:p").
 * `<a/>` and `<a></a>` read alike.
 */
export class XmlScanner {
  /** Of the element that was opened last. */
  private name = ''
  private attributesAt = 0
  private attributesEnd = 0
  private at = 0
  private depth = 0
  private closesItself = false
  /** The character data passed, while `text` asks for it. */
  private collected: string | undefined

  /** By the prefix that the file has, with its colon, the usual one. */
  private readonly prefixes = new Map<string, string>()

  constructor(private readonly xml: string) {
    const root = xml.slice(0, ROOT_CHARS)
    for (const [, prefix = '', uri = ''] of root.matchAll(DECLARATION)) {
      const usual = USUAL_PREFIXES.find(([, name]) => name.test(uri))?.[0]
      if (usual && usual !== prefix) this.prefixes.set(prefix && `${prefix}:`, `${usual}:`)
    }
  }

  private usualName(name: string): string {
    if (this.prefixes.size === 0) return name
    const own = name.slice(0, name.indexOf(':') + 1)
    return (this.prefixes.get(own) ?? own) + name.slice(own.length)
  }

  /**
   * Moves to each element inside the present one, at any depth, and yields its name; at first, to every element of
   * the document. The loop's body may read that element with `inside`, `text` or `skip`, and so pass its content.
   */
  *inside(): Generator<string, void> {
    const depth = this.depth
    while (this.depth >= depth && this.at < this.xml.length) if (this.step()) yield this.name
  }

  /** Moves to the end of the present element. */
  skip(): void {
    const depth = this.depth
    while (this.depth >= depth && this.at < this.xml.length) this.step()
  }

  /** All the text in the present element. Moves to its end. */
  text(): string {
    this.collected = ''
    this.skip()
    const text = this.collected
    this.collected = undefined
    return text
  }

  attr(name: string): string | undefined {
    for (const [, key, double, single = ''] of this.xml
      .slice(this.attributesAt, this.attributesEnd)
      .matchAll(ATTRIBUTE))
      if (key && this.usualAttribute(key) === name) return decodeReferences(double ?? single)
    return undefined
  }

  /** Without a prefix, an attribute is in no namespace. */
  private usualAttribute(key: string): string {
    return key.includes(':') ? this.usualName(key) : key
  }

  /** The value of a switch such as `<w:b/>`, which is on unless it says otherwise. */
  toggled(): boolean {
    return !/^(0|false|off|none)$/.test(this.attr('w:val') ?? '')
  }

  /** Passes one tag. Returns whether it opened an element. */
  private step(): boolean {
    const { xml } = this
    if (this.closesItself) {
      this.closesItself = false
      this.depth--
      return false
    }
    const start = this.find('<', this.at)
    if (this.collected !== undefined) this.collected += decodeReferences(xml.slice(this.at, start))
    const sign = xml[start + 1]
    if (sign === '/') {
      this.depth = Math.max(0, this.depth - 1)
      this.at = this.find('>', start) + 1
    } else if (sign === '!' || sign === '?' || sign === undefined) this.passOther(start)
    else {
      this.open(start)
      return true
    }
    return false
  }

  private open(start: number): void {
    const { xml } = this
    this.attributesAt = this.search(NAME_END, start + 1)
    this.name = this.usualName(xml.slice(start + 1, this.attributesAt))
    // A value may hold ">".
    let end = this.search(TAG_STOP, this.attributesAt)
    for (let sign = xml[end]; sign === '"' || sign === "'"; sign = xml[end])
      end = this.search(TAG_STOP, Math.min(xml.length, this.find(sign, end + 1) + 1))
    this.attributesEnd = end
    this.closesItself = xml[end - 1] === '/'
    this.at = xml[end] === '<' ? end : end + 1
    this.depth++
  }

  /** A comment, a declaration or literal text. */
  private passOther(start: number): void {
    const isLiteral = this.xml.startsWith('<![CDATA[', start)
    const closing = isLiteral ? ']]>' : this.xml.startsWith('<!--', start) ? '-->' : '>'
    const end = this.find(closing, start)
    if (isLiteral && this.collected !== undefined) this.collected += this.xml.slice(start + '<![CDATA['.length, end)
    this.at = end + closing.length
  }

  /** These two return the end of the XML when there is no match. */
  private find(text: string, from: number): number {
    const at = this.xml.indexOf(text, from)
    return at < 0 ? this.xml.length : at
  }

  private search(pattern: RegExp, from: number): number {
    pattern.lastIndex = from
    return pattern.exec(this.xml)?.index ?? this.xml.length
  }
}
