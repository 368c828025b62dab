// Both ends of a call to a worker thread, for work so long that the main process would stop saving meanwhile.

import { join } from 'node:path'
import { parentPort, Worker } from 'node:worker_threads'
import { errorText } from '../shared/errors'
import { exists } from './files/exists'

/** Arguments and results are copied between the threads, so they must be plain data. */
type Calls = Record<string, (...args: never[]) => Promise<unknown>>

interface Request {
  id: number
  name: string
  args: never[]
}

interface Reply {
  id: number
  value?: unknown
  /** As `errorText` words it: an error's class and code do not survive the copy. */
  failure?: string
}

/** Where the build puts `name.worker.ts`. */
export function workerFile(outFolder: string, name: string): string {
  return join(outFolder, 'workers', `${name}.js`)
}

/** What a `*.worker.ts` file ends with. */
export function serveCalls(calls: Calls): void {
  parentPort?.on('message', async ({ id, name, args }: Request) => {
    try {
      parentPort?.postMessage({ id, value: await calls[name]?.(...args) } satisfies Reply)
    } catch (failure) {
      parentPort?.postMessage({ id, failure: errorText(failure) } satisfies Reply)
    }
  })
}

/**
 * Gives `job` the functions that a worker serves. The worker starts at the first call and ends with the job, which
 * frees its memory. When it dies or `signal` aborts, its calls reject.
 */
export async function withWorker<Served extends Calls, Result>(
  file: string,
  job: (worker: Served) => Promise<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  const waiting = new Map<number, (reply: Reply) => void>()
  let lastId = 0
  let worker: Worker | undefined
  let stop: (reason: unknown) => void
  const stopped = new Promise<never>((_, reject) => {
    stop = reject
  })
  // It may reject while no call waits.
  stopped.catch(() => {})

  async function call(name: string, args: never[]): Promise<unknown> {
    signal?.throwIfAborted()
    worker ??= new Worker(file)
      .on('message', (reply: Reply) => waiting.get(reply.id)?.(reply))
      .on('error', stop)
      .on('exit', () => stop(new Error('The work stopped before it was done.')))
    const id = ++lastId
    worker.postMessage({ id, name, args } satisfies Request)
    const { value, failure } = await new Promise<Reply>((resolve, reject) => {
      waiting.set(id, resolve)
      stopped.catch(reject)
    })
    waiting.delete(id)
    if (failure !== undefined) throw new Error(failure)
    return value
  }

  const abort = () => stop(signal?.reason)
  signal?.addEventListener('abort', abort)
  try {
    return await job(
      new Proxy({} as Served, {
        get:
          (_, name: string) =>
          (...args: never[]) =>
            call(name, args),
      }),
    )
  } finally {
    signal?.removeEventListener('abort', abort)
    void worker?.terminate()
  }
}

/** Unit tests have no build, and run `calls` in their own thread. */
export async function withWorkerIfBuilt<Served extends Calls, Result>(
  file: string,
  calls: Served,
  job: (worker: Served) => Promise<Result>,
): Promise<Result> {
  return (await exists(file)) ? withWorker(file, job) : job(calls)
}
