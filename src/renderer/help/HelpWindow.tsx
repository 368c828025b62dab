/*
 * Shows the manual in a modal window, with a list of topics or search hits beside the article that
 * is being read. One state holds the shown topic and another the query; list clicks, links in the
 * article and the best hit of a search all go through `show`, which also remembers the topic in
 * local storage. The lists compare topics by identity, so the topics are built once and shared by
 * the contents, the search and the article.
 */
import MarkdownIt from 'markdown-it'
import { type SyntheticEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { countText } from '../../shared/values'
import { Button, IconButton } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { SearchInput } from '../design/fields'
import { Icon } from '../design/Icon'
import { readLocal, writeLocal } from '../design/localStorage'
import { Modal } from '../design/Modal'
import { takeFocus } from '../design/writtenAhead'
import { editingRequestsOn } from '../orders/editingRequests'
import { useGetRoot, useRoot } from '../root/useRoot'
import { pictureBooksShown } from '../root/view'
import { type ManualTopic, manualTopics } from './manual'
import { highlightWords, type ManualHit, searchManual, searchWords } from './search'
import { helpOf } from './state'
import './help.css'

const TOPIC_KEY = 'help.topic'
const markdown = new MarkdownIt()

// A link has no `href`: its topic is no place in the document, and a middle click would open a window on it.
markdown.renderer.rules.link_open = (tokens, index) => {
  // A target of `#publishing` gives the id `publishing`, the form in which topics carry their ids.
  const id = String(tokens[index]?.attrGet('href')).slice(1)
  // The tag is put together by hand, so the id must be escaped here. The role and the tab stop
  // give back what an `a` without `href` lacks.
  return `<a role="link" tabindex="0" data-topic="${markdown.utils.escapeHtml(id)}">`
}

export default function HelpWindow() {
  const root = useGetRoot()
  const { close, finds } = useRoot(helpOf)
  // Built once for each mount. A fresh list would hold new objects, and `topic === shown` would
  // fail until another topic was chosen. A feature switched while Help is open shows when Help is
  // next mounted.
  const [topics] = useState(() =>
    manualTopics({ pictureBooks: pictureBooksShown(root()), editingRequests: editingRequestsOn(root()) }),
  )
  // The remembered topic may be one that is now switched off, or there may be none; the first
  // topic then stands in.
  const [topic, setTopic] = useState(() => topics.find(({ id }) => id === readLocal(TOPIC_KEY)) ?? topics[0])
  const [query, setQuery] = useState('')
  const hits = useMemo(() => searchManual(topics, query), [topics, query])
  const field = useRef<HTMLInputElement>(null)
  const article = useRef<HTMLElement>(null)

  function show(wanted: string | undefined): void {
    const found = topics.find(({ id }) => id === wanted)
    // An unknown or missing id leaves the shown topic alone. The effect below counts on this, as
    // it passes undefined when a search has no hits or the field is empty.
    if (!found) return
    setTopic(found)
    writeLocal(TOPIC_KEY, found.id)
    // The same `article` element serves every topic, so without this a new topic would open at the
    // old one’s scroll position.
    if (article.current) article.current.scrollTop = 0
  }

  function focusSearch(): void {
    // `select` takes the focus too.
    takeFocus(() => field.current?.select())
  }

  // Also stands in for `close` as the modal’s `onClose` while there is a query: the first Escape
  // empties the search, and the next closes Help. The Close button passes this by.
  function clear(): void {
    setQuery('')
    focusSearch()
  }

  // The links are in HTML set as a string and have no handlers of their own, so the article
  // catches their events. `closest` is needed because the target may be a `mark` inside the link.
  // Enter is handled too, since a link without `href` does not turn it into a click.
  function followLink(event: SyntheticEvent): void {
    const link = (event.target as Element).closest('a')
    if (!link) return
    show(link.dataset.topic)
    // The link that had the focus goes away with its topic; focusing the article keeps the
    // keyboard scrolling it.
    article.current?.focus()
  }

  const best = hits[0]?.topic.id
  // Depends on the best id and not on `hits`, so typing on while the same topic stays best neither
  // scrolls the article back nor replaces a hit that the reader chose. Clearing the search keeps
  // the last topic.
  useEffect(() => show(best), [best])
  // At once: an input method begins its word anew with each change of the focus.
  useLayoutEffect(focusSearch, [finds])

  return (
    <Modal whole className="help" aria-label="Help" onClose={query ? clear : close}>
      <div className="toolbar">
        <h1 className="heading">Help</h1>
        <div className="help-search">
          <SearchInput
            ref={field}
            label="Search the manual"
            placeholder="Search the manual: “page break”, “cover”, “editor”…"
            value={query}
            onChange={setQuery}
          />
          {query && <IconButton icon="close" label="Clear the search" onClick={clear} />}
        </div>
        <span className="spacer" />
        <Button look="quiet" title="Close Help and go back to writing (Esc)" onClick={close}>
          <Icon name="close" />
          Close
        </Button>
      </div>
      <nav aria-label="Topics">
        {query.trim() ? (
          <Hits hits={hits} query={query.trim()} shown={topic} onShow={show} />
        ) : (
          <Contents topics={topics} shown={topic} onShow={show} />
        )}
      </nav>
      <article
        ref={article}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it must scroll by keyboard
        tabIndex={0}
        aria-label={topic?.title}
        onClick={followLink}
        onKeyDown={(event) => event.key === 'Enter' && followLink(event)}
      >
        {topic && <Article topic={topic} query={query} />}
      </article>
    </Modal>
  )
}

interface ListProps {
  shown?: ManualTopic
  onShow(id: string): void
}

function Contents({ topics, shown, onShow }: ListProps & { topics: ManualTopic[] }) {
  // A `Set` keeps the order of insertion, so the parts stand in the order of their first topics,
  // each once.
  return [...new Set(topics.map(({ part }) => part))].map((part) => (
    <section key={part}>
      <h2 className="label">{part}</h2>
      {topics
        .filter((topic) => topic.part === part)
        .map((topic) => (
          <button
            key={topic.id}
            id={topic.id}
            ref={topic === shown ? bringIntoView : undefined}
            type="button"
            className="row"
            aria-current={topic === shown || undefined}
            onClick={() => onShow(topic.id)}
          >
            {topic.title}
          </button>
        ))}
    </section>
  ))
}

/**
 * The snippet is plain text, so it is escaped before `Marked` sets it as HTML. The hits keep the
 * order that `searchManual` gave them.
 */
function Hits({ hits, query, shown, onShow }: ListProps & { hits: ManualHit[]; query: string }) {
  return (
    <>
      <p className="note" role="status">
        {hits.length > 0
          ? `${countText(hits.length, 'topic')} for “${query}”`
          : `Nothing in the manual mentions “${query}”. Try another word, or fewer words.`}
      </p>
      {hits.map(({ topic, snippet }) => (
        <button
          key={topic.id}
          type="button"
          className="row hit"
          aria-current={topic === shown || undefined}
          onClick={() => onShow(topic.id)}
        >
          <b className="cut">{topic.title}</b>
          <span className="label cut">{topic.part}</span>
          <Marked className="note" html={markdown.utils.escapeHtml(snippet)} query={query} />
        </button>
      ))}
    </>
  )
}

function Article({ topic, query }: { topic: ManualTopic; query: string }) {
  // The query is left out of the dependencies: typing marks the words anew but does not render the
  // Markdown again.
  const html = useMemo(() => markdown.render(topic.body), [topic])
  return (
    <>
      <p className="label">{topic.part}</p>
      <h2 className="title">{topic.title}</h2>
      <Marked className="help-text" html={html} query={query} />
    </>
  )
}

/**
 * Both the article and the snippets are marked here. Words of one letter are not marked, and with
 * no others the HTML goes through unchanged.
 */
function Marked({ className, html, query }: { className: string; html: string; query: string }) {
  // The manual's own text, rendered with raw HTML off.
  return <div className={className} dangerouslySetInnerHTML={{ __html: highlightWords(html, searchWords(query)) }} />
}
