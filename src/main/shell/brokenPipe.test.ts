import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { ignoreBrokenPipe } from './brokenPipe'

test('a broken pipe is ignored every time, and no other failure of the stream', () => {
  const stream = new PassThrough()
  const fail = (code: string) => () => stream.emit('error', Object.assign(new Error(code), { code }))
  ignoreBrokenPipe(stream)
  expect(fail('EPIPE')).not.toThrow()
  expect(fail('EPIPE')).not.toThrow()
  expect(fail('ENOSPC')).toThrow('ENOSPC')
})
