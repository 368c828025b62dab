// What the window needs of the suggestions on the page before there is a review. The plugin itself is in
// `suggestions.ts`, which is loaded, and joins the editor, with the first suggestion.

import type { Editor } from '@tiptap/core'
import { type EditorState, PluginKey } from '@tiptap/pm/state'
import type { SuggestionItem } from './suggestionItem'

export interface SuggestionOutcome {
  id: string
  /** `gone`: its words were changed. `placed`: an undo brought it back. */
  outcome: 'accepted' | 'rejected' | 'gone' | 'placed'
}

declare module '@tiptap/core' {
  interface EditorEvents {
    /** Of suggestions, and of highlights that were taken off. `before` is the page as it was. */
    suggestionOutcomes: [outcomes: SuggestionOutcome[], before: EditorState]
    /** The author asks for a change to the words of a highlight. */
    editWanted: [id: string, words: string]
  }
}

export interface LiveSuggestions {
  items: readonly SuggestionItem[]
  /** By decision, since the document last changed. The latest is the last. */
  rejected: readonly (readonly SuggestionItem[])[]
}

export const suggestionsKey = new PluginKey<LiveSuggestions>('suggestions')

const NONE: readonly SuggestionItem[] = []

export function suggestionItems(state: EditorState): readonly SuggestionItem[] {
  return suggestionsKey.getState(state)?.items ?? NONE
}

export function liveIds(state: EditorState): ReadonlySet<string> {
  return new Set(suggestionItems(state).map(({ id }) => id))
}

/** A rejection changes no text, so the history knows nothing of it. Undo tries this first. */
export function restoreRejectedSuggestion({ state, view }: Editor): boolean {
  if (!suggestionsKey.getState(state)?.rejected.length) return false
  view.dispatch(state.tr.setMeta(suggestionsKey, { restore: true }).setMeta('addToHistory', false))
  return true
}

/**
 * The author pauses. A suggestion in whose words she has been writing is gone if nothing of it can be made any more, until
 * she writes those words again, or the suggested ones.
 */
export function pauseWriting({ state, view }: Editor): void {
  if (!suggestionsKey.getState(state)?.items.length) return
  view.dispatch(state.tr.setMeta(suggestionsKey, { pause: true }).setMeta('addToHistory', false))
}
