// An AI app introduces itself by a client id such as "claude-ai". The author should read the name she knows it by.
import { capitalized } from '../values'

/** Follows the app's name in everything that comes through the connector. */
export const CONNECTOR_SIGNATURE = ' (your AI, through the Folvane connector)'

const MAX_NAME = 40

/** The first match wins: Cursor's id also says "vscode". */
const APPS: [words: string, name: string][] = [
  ['claude', 'Claude'],
  ['chatgpt|chat gpt|codex|openai', 'ChatGPT'],
  ['grok|xai', 'Grok'],
  ['gemini|google', 'Gemini'],
  ['meta|llama|muse', 'Meta AI'],
  ['cursor', 'Cursor'],
  ['windsurf|codeium', 'Windsurf'],
  ['copilot|vscode|vs code|visual studio code', 'Copilot'],
  ['mistral|le chat', 'Mistral'],
  ['perplexity', 'Perplexity'],
  ['deepseek', 'DeepSeek'],
  ['qwen', 'Qwen'],
  ['lmstudio|lm studio', 'LM Studio'],
  ['ollama', 'Ollama'],
  ['zed', 'Zed'],
  ['cline', 'Cline'],
  ['goose', 'Goose'],
  ['jan', 'Jan'],
]

const NOISE = /\b(mcp|client|app|desktop|cli|ai|agent|host|v?\d+(\.\d+)*)\b/g

export function aiAppName(raw: string): string {
  const given = raw.trim().slice(0, 80)
  const words = given
    .toLowerCase()
    .replace(/[^a-z\d.]+/g, ' ')
    .trim()
  if (!words) return 'An AI'
  const known = APPS.find(([ids]) => new RegExp(`\\b(${ids})\\b`).test(words))
  if (known) return known[1]
  const isProperTitle = /[A-Z]/.test(given) && /\s/.test(given)
  if (isProperTitle) return given.slice(0, MAX_NAME)
  return (words.replace(NOISE, '').trim() || words).split(/ +/).map(capitalized).join(' ').slice(0, MAX_NAME)
}

/** A review that another version of the connector signed names its app as this version would. */
export function connectorEditorName(editor: string): string {
  if (!editor.endsWith(CONNECTOR_SIGNATURE)) return editor
  return aiAppName(editor.slice(0, -CONNECTOR_SIGNATURE.length)) + CONNECTOR_SIGNATURE
}

/** The name with which a suggestion is signed, without what follows a comma or a bracket. */
export function signerName(signature: string): string {
  return signature.replace(/\s*[(,].*/s, '')
}
