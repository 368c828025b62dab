/** The result of the work, or undefined if it rejects or times out. Late work is not cancelled. */
export function answerWithin<T>(milliseconds: number, work: PromiseLike<T>): Promise<T | undefined> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(undefined), milliseconds).unref()
    Promise.resolve(work)
      .then(resolve, () => resolve(undefined))
      .finally(() => clearTimeout(timer))
  })
}
