import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { jpegHeader } from '../../../test/support/printedBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { assetUrl, screenUrl } from '../../shared/book/pictures/assetUrl'
import { assetHandler } from './assetScheme'
import { withScreenPictures } from './screenPictures'

const copy = Buffer.from('copy')

function served(width: number, height: number) {
  const folder = tempFolder({ 'a.jpg': jpegHeader(width, height) })
  const toJpeg = vi.fn(async () => copy)
  const serve = withScreenPictures(
    assetHandler(() => folder),
    { size: vi.fn(), toJpeg },
  )
  return { file: join(folder, 'a.jpg'), toJpeg, serve: (url: string) => serve(url) }
}

test('the page in the editor gets a small copy of a large photo, made once for each version of the file', async () => {
  const { file, toJpeg, serve } = served(7000, 5000)
  const url = assetUrl('a.jpg')
  expect(await serve(`${url}?1`)).toEqual({ file })
  const shown = () => serve(screenUrl(`${url}?1`))
  expect(await Promise.all([shown(), shown()])).toMatchObject([{ body: copy }, { body: copy }])
  expect(toJpeg.mock.calls).toEqual([[expect.anything(), { size: { width: 3000, height: 2143 }, quality: 88 }]])
  writeFileSync(file, jpegHeader(5000, 8000))
  await shown()
  expect(toJpeg).toHaveBeenLastCalledWith(expect.anything(), { size: { width: 1875, height: 3000 }, quality: 88 })
})

test('the file itself is served when it is small, or when no copy can be made', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const small = served(4000, 3000)
  const broken = served(7000, 5000)
  broken.toJpeg.mockRejectedValue(new Error('The browser has died.'))
  for (const { file, serve } of [small, broken])
    expect(await serve(screenUrl(`${assetUrl('a.jpg')}?1`))).toEqual({ file })
  expect(small.toJpeg).not.toHaveBeenCalled()
})
