// How an AI app starts the connector, in the forms in which such apps take it.

export interface ConnectorSetup {
  /** The key under which the AI app knows the connector. */
  name: string
  command: string
  args: string[]
  env: Record<string, string>
}

export interface AiConnectStatus {
  setup: ConnectorSetup
  /** The path of Claude Desktop's settings file. */
  claudeConfig: string
  claudeFound: boolean
  /** "other" is an entry under our name that starts something else, such as another copy of the application. */
  added: 'no' | 'yes' | 'other'
  /** How many books the connector is given. */
  books: number
  claudeCode: string
}

/** The setup as a member of `mcpServers`. */
export function serverEntry({ name, command, args, env }: ConnectorSetup): Record<string, object> {
  return { [name]: { command, args, env } }
}

/** Quoted for a POSIX shell where it needs to be. */
function shellWord(word: string): string {
  return /^[\w./=:@%+-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`
}

export function claudeCodeLine({ name, command, args, env }: ConnectorSetup): string {
  const variables = Object.entries(env).flatMap((variable) => ['-e', variable.join('=')])
  return ['claude', 'mcp', 'add', name, ...variables, '--', command, ...args].map(shellWord).join(' ')
}
