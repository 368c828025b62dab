import { expect, test } from 'vitest'
import { cleanReview } from '../reviews/review'
import { aiAppName, CONNECTOR_SIGNATURE } from './aiApps'

test.each([
  ['Claude Desktop', 'Claude'],
  ['cursor-vscode', 'Cursor'],
  ['Visual_Studio_Code', 'Copilot'],
  ['ollama', 'Ollama'],
  ['january.writer', 'January.writer'],
  ['My Story Partner', 'My Story Partner'],
  [' — ', 'An AI'],
  ['mcp-client', 'Mcp Client'],
  ['some-mcp-client v1.0', 'Some'],
])('%j is shown as %s', (client, name) => {
  expect(aiAppName(client)).toBe(name)
})

test('a review is renamed only when the connector signed it', () => {
  const editorOf = (editor: string) => cleanReview({ format: 2, edits: [], editor }).editor
  expect(editorOf(`claude-ai${CONNECTOR_SIGNATURE}`)).toBe(`Claude${CONNECTOR_SIGNATURE}`)
  expect(editorOf('Jan Kowalski')).toBe('Jan Kowalski')
})
