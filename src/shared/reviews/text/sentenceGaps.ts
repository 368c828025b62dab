/** Put before a stop, it leaves out those of titles and initials. */
const NO_TITLE = String.raw`(?<!\b(?:Mrs?|Ms|Dr|St|Prof|Mme|Mlle|Hr|Fr|\p{Lu}))`
/** French has a space before it, and others between two. One that opens a speech, as in »German«, has a word behind it. */
const CLOSING = '[”’»›]+'
/** What ends a sentence. Any number of speeches that close there would take seconds to look back over. */
export const STOP = String.raw`${NO_TITLE}[.!?…]["”’“»')\]]*(?:\s${CLOSING}){0,3}`
/** The mark of its footnote may stand behind it. */
const ENDS_SENTENCE = new RegExp(String.raw`${STOP}[\s\ufffc]*$`)
/** The white space before a sentence. Behind a speech, "he said" still belongs to it. */
export const GAP_BEFORE = String.raw`\s+(?!\p{Ll}|${CLOSING}(?:[\s.,;:!?)\ufffc]|$))`
/** What parts two sentences. Looking back only from white space keeps it fast. */
export const SENTENCE_GAP = new RegExp(String.raw`(?=\s)(?<=${STOP})${GAP_BEFORE}`, 'gu')

/** Whether a sentence ends with these words, or none is before them. */
export function endsSentence(before: string): boolean {
  return !before.trim() || ENDS_SENTENCE.test(before)
}
