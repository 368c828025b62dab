// For developers: a theme's looks on one chapter, for screen, print and e-book side by side.
// What is shown comes from the address: ?kind=memoir&theme=dark&dir=rtl&numbers=on
import { createRoot } from 'react-dom/client'
import { CLASS } from '../../shared/book/markup'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { THEMES } from '../../shared/bookStyle/themes'
import type { Look } from '../../shared/bookStyle/themes/theme'
import { BASE_CSS } from '../../shared/bookStyleCss/baseCss'
import { bookStyleCss } from '../../shared/bookStyleCss/bookStyleCss'
import { PageSheet } from '../editor/PageSheet'
import { sampleChapter } from './sampleChapter'

const chosen = new URLSearchParams(location.search)
const theme = THEMES.find(({ id }) => id === chosen.get('kind')) ?? THEMES[0]
const direction = chosen.has('dir') ? 'rtl' : 'ltr'
const language = direction === 'rtl' ? 'he' : 'en'
const output: Partial<BookStyle> = chosen.has('numbers') ? { chapterNumbers: 'number', dropCap: 3 } : {}

function Choice({ name, value, label }: { name: string; value: string; label: string }) {
  const next = new URLSearchParams(chosen)
  if (chosen.get(name) === value) next.delete(name)
  else next.set(name, value)
  return (
    <a href={`?${next}`} className={chosen.get(name) === value ? 'strong' : 'quiet'}>
      {label}
    </a>
  )
}

function LookRow({ look }: { look: Look }) {
  const { fontFamily, fontSize } = look
  const style = { ...look.style, ...output }
  const html = sampleChapter(style, 'screen', direction)
  // What the printed page and the reader's device would set themselves.
  const paper = `body { margin: 0; padding: ${0.75 + style.chapterDrop}in 0.75in 0; font: ${fontSize}/${style.lineSpacing} ${fontFamily}; text-align: ${style.justify ? 'justify' : 'start'} }`
  const reader = 'body { margin: 0.3in; font: 11pt/1.3 serif }'
  return (
    <section className="look">
      <h2 className="heading">
        {look.label} <span className="note">{look.note}</span>
      </h2>
      <PageSheet
        pageSetup={{ ...DEFAULT_PAGE_SETUP, fontFamily, fontSize }}
        bookStyle={style}
        language={language}
        look="book"
        content={<div className="ProseMirror" dangerouslySetInnerHTML={{ __html: html }} />}
      />
      <BookPage style={style} target="print" around={paper} />
      <BookPage style={style} target="ebook" around={reader} />
    </section>
  )
}

function BookPage({ style, target, around }: { style: BookStyle; target: 'print' | 'ebook'; around: string }) {
  const frame = `<!doctype html><html lang="${language}" dir="${direction}"><link rel="stylesheet" href="/fonts/fonts.css">
    <style></style><section class="${CLASS.chapter}">${sampleChapter(style, target, direction)}</section>`
  const css = around + BASE_CSS + bookStyleCss(style, target, direction)
  return (
    <iframe
      title={target}
      srcDoc={frame}
      onLoad={({ currentTarget }) => currentTarget.contentDocument?.querySelector('style')?.append(css)}
    />
  )
}

document.documentElement.dataset.theme = chosen.get('theme') ?? 'light'

createRoot(document.getElementById('root') as HTMLElement).render(
  <main className="looks stack">
    <h1 className="title">On screen, in print and in the e-book</h1>
    <nav className="inline">
      {THEMES.map(({ id, tab }) => (
        <Choice key={id} name="kind" value={id} label={tab} />
      ))}
      <span className="spacer" />
      <Choice name="numbers" value="on" label="Number and drop cap" />
      <Choice name="dir" value="rtl" label="Right to left" />
      <Choice name="theme" value="dark" label="Dark" />
    </nav>
    {theme?.looks.map((look) => (
      <LookRow key={look.id} look={look} />
    ))}
  </main>,
)
