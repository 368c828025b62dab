import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { builtInAppId } from './bundle'

test('reads the identifier of the bundle around an executable', () => {
  const plist = `<key>CFBundleName</key><string>F</string>
    <key>CFBundleIdentifier</key>
    <string>app.folvane.penmark.beta</string>`
  const folder = tempFolder({ 'F.app/Contents/Info.plist': plist })
  expect(builtInAppId(`${folder}/F.app/Contents/MacOS/F`)).toBe('app.folvane.penmark.beta')
  expect(builtInAppId(`${folder}/Other.app/Contents/MacOS/F`)).toBe('')
})
