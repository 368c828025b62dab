/** Put before a stop, it leaves out those of titles. */
const NO_TITLE = String.raw`(?<!\b(?:Mrs?|Ms|Dr|St|Prof|Mme|Mlle|Hr|Fr))`
/** What ends a sentence. */
export const STOP = String.raw`${NO_TITLE}[.!?…]["”’“»')\]]*`
const ENDS_SENTENCE = new RegExp(`${STOP}$`)
/** What parts two sentences. Behind a speech, "he said" still belongs to it. Looking back only from white space keeps it fast. */
export const SENTENCE_GAP = new RegExp(String.raw`(?=\s)(?<=${STOP})\s+(?!\p{Ll})`, 'gu')

/** Whether a sentence ends with these words, or none is before them. */
export function endsSentence(before: string): boolean {
  return !before.trim() || ENDS_SENTENCE.test(before.trimEnd())
}
