import { Refusal } from '../shared/errors'

/** The result of the work, or a refusal with `sentence` when it takes too long. Late work is not cancelled. */
export function withTime<T>(milliseconds: number, work: PromiseLike<T>, sentence: string): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Refusal(sentence)), milliseconds).unref()
    Promise.resolve(work)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer))
  })
}

/** The result of the work, or undefined if it rejects or times out. */
export function answerWithin<T>(milliseconds: number, work: PromiseLike<T>): Promise<T | undefined> {
  return withTime(milliseconds, work, '').catch(() => undefined)
}
