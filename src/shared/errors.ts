/** A failure that is meant for the author's eyes: its message is a whole sentence. */
export class Refusal extends Error {}

export function refuse(sentence: string): never {
  throw new Refusal(sentence)
}

/** What to show for a failure. Only the message crosses the bridge, and it arrives as it was raised. */
export function errorText(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure)
}
