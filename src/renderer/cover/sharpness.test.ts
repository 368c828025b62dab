import { expect, test } from 'vitest'
import { geometryOf } from '../../shared/cover/geometry'
import { spreadFor } from '../../shared/cover/printedCover'
import { softPhotoWarning } from './sharpness'

test.each([
  ['narrower than the front', 1500, 2500, '245 dots per inch', 'at least 1838 pixels wide'],
  ['a wide one, which is cropped', 3000, 1500, '162 dots per inch', 'at least 5550 pixels wide'],
])('the warning about a photo that prints soft: %s', (_, width, height, dpi, wanted) => {
  const wrap = geometryOf('trade6x9', spreadFor({ pages: 200 }), 'wrap')
  const warning = softPhotoWarning({ file: 'a.jpg', width, height }, 'front', wrap)
  expect(warning).toContain(dpi)
  expect(warning).toContain(wanted)
})
