/** What the work answers, or nothing when it fails or is late. Late work goes on unheard. */
export function answerWithin<T>(milliseconds: number, work: PromiseLike<T>): Promise<T | undefined> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(undefined), milliseconds).unref()
    Promise.resolve(work)
      .then(resolve, () => resolve(undefined))
      .finally(() => clearTimeout(timer))
  })
}
