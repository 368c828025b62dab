import { ATTRIBUTE, CLASS } from '../../shared/book/markup'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { chapterHeadLabel } from '../../shared/bookStyle/chapterNumbers'
import type { Direction, Target } from '../../shared/bookStyleCss/rules'
import { dropCapClass } from '../editor/look/dropCap'

const WORDS = {
  ltr: {
    title: 'The Second Bell',
    opening:
      'By the time the second bell went, the tide had already decided. It came in behind the sandbar without any fuss, and filled the channel until the road to the mainland was a road only if you knew where to look.',
    body: 'She sat on the step of the pilot house with the <em>almanac</em> open on her knees and wrote the time in the margin. Ten past four. The printed column said four exactly.',
    section: 'What the Almanac Said',
    quote: 'The sea keeps no appointments.',
    task: 'Note the hour of high water',
  },
  rtl: {
    title: 'הפעמון השני',
    opening:
      'כשצלצל הפעמון השני, הגאות כבר החליטה. היא נכנסה מאחורי השרטון בלי שום מהומה, ומילאה את התעלה עד שהדרך אל היבשה הייתה דרך רק למי שידע היכן לחפש אותה בין הגלים האפורים של שעת אחר הצהריים.',
    body: 'היא ישבה על מדרגת בית הנתב, <em>הלוח</em> פתוח על ברכיה, ורשמה את השעה בשוליים. ארבע ועשרה. בטור המודפס נכתב ארבע בדיוק.',
    section: 'מה אמר הלוח',
    quote: 'הים אינו קובע פגישות.',
    task: 'רשמו את שעת הגאות',
  },
}

/** One chapter, marked up as the editor does it for the screen, and as the book does it otherwise. */
export function sampleChapter(style: BookStyle, target: Target, direction: Direction): string {
  const { title, opening, body, section, quote, task } = WORDS[direction]
  const number = chapterHeadLabel(5, style)
  const head =
    target === 'screen'
      ? `<h1 ${ATTRIBUTE.chapterNumber}="${number}">${title}</h1>`
      : `${number && `<p class="${CLASS.chapterNumber}">${number}</p>`}<h1>${title}</h1>`
  const first = target === 'ebook' ? opening.replace(/./, `<span class="${CLASS.dropCap}">$&</span>`) : opening
  const blocks = [
    `${head}<p class="${style.dropCap ? dropCapClass(style.dropCap) : ''}">${first}</p><p>${body}</p>`,
    `<h2>${section}</h2><p>${body}</p><blockquote><p>${quote}</p></blockquote>`,
  ]
  if (style.workbook) {
    const callout = (kind: string, lead: string) =>
      `<blockquote class="${CLASS.callout} ${kind}"><p><strong>${lead}</strong> ${quote}</p></blockquote>`
    blocks.push(
      callout(CLASS.calloutDefinition, 'DEFINITION'),
      callout(CLASS.calloutNote, 'TIP'),
      `<p class="${CLASS.labelCaps}"><strong>YOUR TURN</strong></p><div class="${CLASS.writeLine}"></div>`,
      `<ul><li class="${CLASS.check}"><p>☐ ${task}</p></li><li><p>${task}</p></li></ul>`,
      `<table><tr><th><p>${section}</p></th></tr><tr><td><p>${quote}</p></td></tr></table>`,
    )
  }
  return blocks.join('')
}
