import type { BookStyle } from '../../bookStyle/bookStyle'

/** The ornaments offered under a heading. */
export const ORNAMENTS = ['diamond', 'rule', 'asterisks', 'fleuron'] as const

export const ORNAMENT_LABELS: Readonly<Record<BookStyle['ornament'], string>> = {
  diamond: 'Rule and diamond',
  rule: 'A short rule',
  asterisks: 'Three asterisks',
  fleuron: 'Fleuron ❦',
  own: 'Your own',
}

export const SCENE_BREAKS = ['diamond', 'ruleDiamond', 'asterisks', 'fleuron', 'asterism', 'dots', 'rule'] as const
export type SceneBreak = (typeof SCENE_BREAKS)[number]

export const SCENE_BREAK_MARKS: Readonly<Record<SceneBreak, string>> = {
  diamond: '◇',
  ruleDiamond: '―――― ◇ ――――',
  asterisks: '* * *',
  fleuron: '❦',
  asterism: '⁂',
  dots: '• • •',
  rule: '———',
}

/** Whether a line is one of these, or typed like one. Uncentred, it would be indented in print like a line of prose. */
export function readsAsSceneBreak(line: string): boolean {
  return Object.values(SCENE_BREAK_MARKS).includes(line) || /^(#|([*~] ?){3,})$/.test(line)
}

export const SCENE_BREAK_LABELS: Readonly<Record<SceneBreak, string>> = {
  diamond: 'Diamond ◇',
  ruleDiamond: 'Rule, diamond, rule ―――― ◇ ――――',
  asterisks: 'Three asterisks * * *',
  fleuron: 'Fleuron ❦',
  asterism: 'Asterism ⁂',
  dots: 'Three dots • • •',
  rule: 'A short rule',
}

export function sceneBreakKind({ sceneBreak, headingOrnament, ornament }: BookStyle): SceneBreak {
  if (sceneBreak !== 'match' && sceneBreak !== 'own') return sceneBreak
  return headingOrnament && ornament !== 'own' ? ornament : 'asterisks'
}

/** What a scene break shows. With a picture, the text stands in where pictures cannot. */
export function sceneBreakMark(style: BookStyle): { text: string; image?: string } {
  if (style.sceneBreak === 'own') {
    if (style.sceneBreakImage) return { text: SCENE_BREAK_MARKS.asterisks, image: style.sceneBreakImage }
    if (style.sceneBreakText) return { text: style.sceneBreakText }
  }
  return { text: SCENE_BREAK_MARKS[sceneBreakKind(style)] }
}
