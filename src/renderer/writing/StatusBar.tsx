import { Fragment, useEffect, useState } from 'react'
import { countText } from '../../shared/values'
import { forPlatform } from '../design/platform'
import type { SaveState } from '../editor/session/pageSession'
import { wordCount } from '../editor/wordCount'
import { progressOf, useBookPages } from '../progress/state'
import { currentBookPage, pageShown, shownNameOf } from '../root/book'
import { useEditorValue } from '../root/useEditorValue'
import { useRoot } from '../root/useRoot'
import { zoomInForce } from '../root/zoom'
import './writing.css'

const SAVE_STATES: Record<SaveState, { label: string; dot: string }> = {
  saved: { label: 'Saved', dot: 'done' },
  unsaved: { label: 'Editing…', dot: 'work' },
  saving: { label: 'Saving…', dot: 'work' },
  error: { label: 'Not saved', dot: 'review' },
}

export function StatusBar() {
  const name = useRoot((root) => pageShown(root) && shownNameOf(root, root.current))
  const painted = usePainted()
  return (
    <footer className="statusbar num">
      {name && (
        <>
          <span className="cut" title={name}>
            {name}
          </span>
          {painted && (
            <>
              <Length />
              <Saving />
              <Zoom />
            </>
          )}
        </>
      )}
    </footer>
  )
}

/** The first number that is formatted loads the locale's tables, which would hold up the first sight of the page. */
function usePainted(): boolean {
  const [painted, setPainted] = useState(false)
  useEffect(() => {
    let timer: number
    const frame = requestAnimationFrame(() => {
      timer = window.setTimeout(() => setPainted(true))
    })
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [])
  return painted
}

/** The page's words and pages, and beside them the whole book's when the page is printed in it. */
function Length() {
  const words = useEditorValue((state) => wordCount(state.doc))
  const pages = useRoot((root) => root.pageEstimate)
  const bookWords = useRoot((root) => currentBookPage(root) && progressOf(root).value?.total)
  const book = useBookPages(words)
  const ofBook = bookWords !== undefined
  const pagesTitle = `This page / the whole book, ${book?.exact ? 'from its last proof' : 'estimated'}`
  return (
    <>
      <span className="words-said" title={ofBook ? 'This page / the whole book' : undefined}>
        {ofBook ? `${words.toLocaleString()} / ${bookWords.toLocaleString()} words` : countText(words, 'word')}
      </span>
      <span className="pages-said" title={ofBook ? pagesTitle : undefined}>
        ~{ofBook && book ? `${pages} / ${book.pages.toLocaleString()} pages` : countText(pages, 'page')}
      </span>
    </>
  )
}

function Saving() {
  const { saveState, saveError } = useRoot(({ saveState, saveError }) => ({ saveState, saveError }))
  const toldAbove = useRoot(
    ({ notice, unreadable, changedElsewhere }) => unreadable || changedElsewhere || !!notice?.includes(saveError ?? ''),
  )
  const { label, dot } = SAVE_STATES[saveState]
  return (
    // A tooltip outlives the removal of its title, so the elements go with the error.
    <Fragment key={saveError}>
      <span className="save" title={saveError ?? undefined}>
        <i className={`dot ${dot}`} />
        {label}
      </span>
      {saveError && !toldAbove && (
        <span className="cut save-error" role="status" title={saveError}>
          {saveError}
        </span>
      )}
    </Fragment>
  )
}

function Zoom() {
  const percent = useRoot((root) => Math.round(zoomInForce(root) * 100))
  const zoomStep = useRoot((root) => root.zoomStep)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <span className="zoom" role="group" aria-label="Zoom">
      <button type="button" title={forPlatform('Zoom out (⌘−)')} aria-label="Zoom out" onClick={() => zoomStep('out')}>
        −
      </button>
      <button
        type="button"
        title={forPlatform('Actual size (⌘0)')}
        aria-label={`Zoom ${percent}%: press for actual size`}
        onClick={() => zoomStep('reset')}
      >
        {percent}%
      </button>
      <button type="button" title={forPlatform('Zoom in (⌘+)')} aria-label="Zoom in" onClick={() => zoomStep('in')}>
        +
      </button>
    </span>
  )
}
