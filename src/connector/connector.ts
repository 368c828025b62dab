// The methods of the Model Context Protocol that the connector serves.

import { errorText } from '../shared/errors'
import { asRecord, oneOf, plainText } from '../shared/values'
import { InvalidParams, type Methods } from './jsonRpc'

const SERVER_INFO = { name: 'folvane', title: 'Folvane', version: '1.1.0' }
const PROTOCOL = '2025-06-18'
/**
 * A client that asks for one of these versions gets it back from `initialize`; any other request
 * is answered with `PROTOCOL`. So '2024-11-05' stays as it is, while '2031-01-01' becomes
 * '2025-06-18'.
 */
const KNOWN = ['2024-11-05', '2025-03-26', PROTOCOL]
const MAX_NAME = 80

const INSTRUCTIONS = [
  'Folvane is the author’s book-writing app. These tools read the author’s books and suggest changes to them.',
  'Nothing you send changes the book: every change reaches the author in Folvane, and the author decides.',
  'Edit, question and point things out; do not write the book for the author.',
  'The one exception is a translation that the author asks you to draft with the translate_book prompt, and that draft also comes as suggestions.',
  'Read the author’s private pages only when the author asks you to, and only once they have allowed it in Folvane’s Settings; until then such a call is refused.',
  'A publishing house’s book, which list_books marks, is the other exception: the house lets this person’s AI work on it, so your changes go straight into the parts the person has checked out, with nothing to accept. The rest of it can only be read.',
].join(' ')

/**
 * Returning `never` lets this stand to the right of `??`, so the callers go on with a value that
 * is surely defined. The name comes from the request, hence the cut to `MAX_NAME` characters.
 */
function unknown(what: string, name: unknown): never {
  throw new InvalidParams(`Unknown ${what}: ${plainText(name).slice(0, MAX_NAME)}`)
}

export function makeConnector(dataFolder: string): Methods {
  // Set by `initialize` and handed to each tool call; it stays empty if a client calls a tool
  // without that step.
  let client = ''
  const privateRead = new Set<string>()
  // Like `privateRead`, this one object is passed to every tool call, so it outlives the books,
  // which are loaded anew for each request. It holds the text of pages by their path, against
  // which later changes are compared with what the AI app had read.
  const pagesRead = new Map<string, string>()

  /** Imported late, since the AI app waits for `initialize` at each of its starts. */
  async function load() {
    const [catalogue, { readBooks }] = await Promise.all([import('./catalogue'), import('./books')])
    return { ...catalogue, books: await readBooks(dataFolder) }
  }

  return {
    initialize({ protocolVersion, clientInfo }) {
      const { title, name } = asRecord(clientInfo)
      client = plainText(title ?? name)
        .trim()
        .slice(0, MAX_NAME)
      return {
        protocolVersion: oneOf(KNOWN, protocolVersion) ?? PROTOCOL,
        capabilities: { tools: {}, prompts: {} },
        serverInfo: SERVER_INFO,
        instructions: INSTRUCTIONS,
      }
    },

    ping: () => ({}),

    async 'tools/list'() {
      const { TOOLS, offered, books } = await load()
      return { tools: offered(TOOLS, books).map(({ listed }) => listed) }
    },

    async 'tools/call'({ name, arguments: args }) {
      const { TOOLS, offered, books } = await load()
      // Looked up among the offered tools only, so a tool whose preference is off gets the same
      // answer as one that doesn't exist. This stands outside the `try` on purpose: an unknown
      // name has to become a protocol error, not a tool result.
      const tool = offered(TOOLS, books).find(({ listed }) => listed.name === name) ?? unknown('tool', name)
      try {
        const text = await tool.run({ books, args: asRecord(args), client, now: Date.now(), privateRead, pagesRead })
        return { content: [{ type: 'text', text }] }
      } catch (failure) {
        // A result, not a protocol error, so that the model reads the sentence.
        return { content: [{ type: 'text', text: errorText(failure) }], isError: true }
      }
    },

    async 'prompts/list'() {
      const { PROMPTS, offered, books } = await load()
      return { prompts: offered(PROMPTS, books).map(({ listed }) => listed) }
    },

    async 'prompts/get'({ name, arguments: args }) {
      const { PROMPTS, books } = await load()
      // Also one that is not offered: its builder says which right is missing.
      const prompt = PROMPTS.find(({ listed }) => listed.name === name) ?? unknown('prompt', name)
      // A prompt's reply has no `isError` as a tool's has, so a refusal goes out as a protocol
      // error. Wrapped in `InvalidParams` it gets the code -32602; unwrapped, it would count as an
      // internal error.
      const text = await prompt.build(books, asRecord(args)).catch((failure) => {
        throw new InvalidParams(errorText(failure))
      })
      const description = prompt.summary ?? prompt.listed.description
      return { description, messages: [{ role: 'user', content: { type: 'text', text } }] }
    },
  }
}
