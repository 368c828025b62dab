// What note-taking programs write in signs of their own, as a page has it.

import { hasPictureName } from '../book/pictures/pictures'

/** "![[IMG.jpg|400]]", "[[Vegetable Stock]]", "[[Roast Chicken#Gravy|the gravy]]" */
const LINK = /(!?)\[\[([^[\]\n|]+)(?:\|([^[\]\n]*))?\]\]/g
/** "![Kit](photos/At the weir (1).jpg)", but not "![Kit](weir.jpg 'At the weir')" */
const SPACED_PICTURE =
  /(!\[[^[\]\n]*\]\()((?:[^\s()<>]|\([^\s()]*\))+(?: +(?:[^\s()<>]|\([^\s()]*\))+)+)(?=\))(?<=\.\w+)/g
/** "> [!note]- Where it comes from" */
const CALLOUT = /^((?:> ?)+)\[![\w-]+\][+-]?[^\S\n]*(.*)$/gm
/** "- [ ] 2 eggs" */
const TASK = /^(\s*[-*+] )\[[ x]\] /gim
/** "%% ask Mother %%" */
const PRIVATE = /%%([^%]+)%%/g
const HIGHLIGHT = /(?<![=\w])==(?=[^\s=])([^=\n]*[^\s=])==(?![=\w])/g

export function withoutNoteMarks(text: string): string {
  return text
    .replace(PRIVATE, (_, words: string) => `<!--${words.replaceAll('-->', '- ->')}-->`)
    .replace(TASK, '$1')
    .replace(HIGHLIGHT, '<mark>$1</mark>')
    .replace(CALLOUT, (_, quote: string, title: string) =>
      title ? `${quote}**${title.trim()}**\n${quote.trimEnd()}` : quote.trimEnd(),
    )
    .replace(SPACED_PICTURE, '$1<$2>')
    .replace(LINK, (_, embeds: string, target: string, words?: string) =>
      embeds && hasPictureName(target.trim())
        ? `![](<${target.trim()}>)`
        : words || target.split('#').filter(Boolean).join(', '),
    )
}
