// Long work that has no waits of its own is written as a generator, and its caller decides whether to pause.

/** Yields wherever other work may come in between. */
export type Steps<Result> = Generator<void, Result, void>

export function atOnce<Result>(steps: Steps<Result>): Result {
  for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value
}
