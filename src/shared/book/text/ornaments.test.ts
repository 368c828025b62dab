import { expect, test } from 'vitest'
import { type BookStyle, DEFAULT_BOOK_STYLE } from '../../bookStyle/bookStyle'
import { sceneBreakMark } from './ornaments'

test.each<[Partial<BookStyle>, object]>([
  [{ sceneBreak: 'dots', headingOrnament: true }, { text: '• • •' }],
  [{ ornament: 'fleuron', headingOrnament: true }, { text: '❦' }],
  [{ ornament: 'fleuron' }, { text: '* * *' }],
  [{ ornament: 'own', headingOrnament: true, sceneBreakText: '~' }, { text: '* * *' }],
  [{ sceneBreak: 'own', sceneBreakText: '~' }, { text: '~' }],
  [
    { sceneBreak: 'own', sceneBreakText: '~', sceneBreakImage: 'a.png' },
    { text: '* * *', image: 'a.png' },
  ],
  [{ sceneBreak: 'own', headingOrnament: true }, { text: '◇' }],
])('the scene break of %j', (style, mark) => {
  expect(sceneBreakMark({ ...DEFAULT_BOOK_STYLE, ...style })).toEqual(mark)
})
