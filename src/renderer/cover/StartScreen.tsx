/*
 * Offers the ways to begin a cover: a built-in theme, a saved template, a finished file, or a
 * guide for designing elsewhere. Themes and saved templates pass through one shared step, which
 * asks to unlock a locked cover before anything is laid out; the upload button only opens a
 * dialog. No choice is kept in local state: each one acts on the designer.
 */
import { coverSizeSaid, spreadFigures } from '../../shared/cover/printedCover'
import { COVER_THEMES } from '../../shared/cover/themes'
import { Button } from '../design/Button'
import { Field, Select } from '../design/fields'
import { isLocked, isNotHeld, sizeOf } from './designer'
import { templateSpec } from './fileCommands'
import { isSuggested, startFromLook, startFromTheme } from './layoutCommands'
import { LockedBar, NoticeLine, ProblemLine, TemplateFileButton } from './parts'
import { ThemePreview, useLayoutPicture } from './ThemePreview'
import { SchemeChoice, useSeriesName } from './templateDialogs'
import { useBusy, useCover, useDesigner } from './useDesigner'

/** In pixels. */
const COVER_ROOM = { width: 168, height: 220 }

/** What a book without a cover design shows: the covers that it could have. */
export function StartScreen() {
  // Disables the upload button while the designer is busy. The guide's note gives the spread size
  // even without a page count, and then adds that the true count still has to be found.
  const designer = useDesigner()
  const busy = useBusy()
  // The size is put into words from the current measurements and the template's spec, then
  // lowercased because it stands in brackets in the middle of a sentence.
  const { pageCount, size } = useCover((state) => ({
    pageCount: state.pageCount,
    size: coverSizeSaid(spreadFigures(sizeOf(state), templateSpec(state))).toLowerCase(),
  }))

  return (
    <section className="screen" aria-label="Cover Designer">
      <LockedBar />
      <div className="pad stack cover-start">
        <h1 className="title">Design the cover here</h1>
        <p className="quiet">
          Three ways to begin. Whichever you choose, one design makes both the eBook cover (the front alone) and the
          paperback cover (back, spine and front).
        </p>
        <Themes />
        <ul className="entries">
          <li>
            <Button disabled={busy} onClick={() => designer.set({ dialog: { id: 'proof' } })}>
              Upload a Finished Cover File…
            </Button>
            <p className="note">
              A cover made elsewhere: the front as the book’s cover image, or the whole printed cover as one file.
            </p>
          </li>
          <li>
            <TemplateFileButton />
            <p className="note">
              Designing elsewhere? A PDF guide at this book’s exact spread size ({size}), with the trim, folds, safe
              zone and barcode box.{pageCount === null && ' Open Proof Book once first for the true page count.'}
            </p>
          </li>
        </ul>
        <NoticeLine at="template" link="Show the file" />
        <ProblemLine />
      </div>
    </section>
  )
}

/**
 * Shows each theme as a preview of this very book. The picture is fetched once here and handed to
 * all the previews, and its presence also decides which sentence about photos is shown below.
 */
function Themes() {
  const designer = useDesigner()
  const busy = useBusy()
  const picture = useLayoutPicture()
  // Two separate questions: locked decides whether a start must ask first, while published only
  // changes the tiles' tooltip. The tiles stay pressable when locked, since the press is what
  // brings up the question.
  const { locked, published } = useCover((state) => ({
    locked: isLocked(state),
    published: state.publishedLock && !isNotHeld(state),
  }))

  // An unlocked cover starts at once. A locked one waits for the answer, and a refusal ends here
  // with the cover unchanged. The step comes as a function so that none of its work begins before
  // the answer.
  async function start(step: () => Promise<void>): Promise<void> {
    if (!locked || (await designer.askToUnlock())) await step()
  }

  return (
    <>
      <h2 className="heading">Start from a Template…</h2>
      <ul className="tiles cover-themes" aria-label="Cover themes">
        {COVER_THEMES.map(({ id, label, note }, index) => (
          <li key={id}>
            <button
              type="button"
              title={published ? 'The cover is locked while the book is published: Edit Anyway first' : note}
              disabled={busy}
              onClick={() => start(() => startFromTheme(designer, id))}
            >
              <ThemePreview theme={id} picture={picture} {...COVER_ROOM} />
              <span className="label">Theme {index + 1}</span>
              <span className="strong">{label}</span>
            </button>
          </li>
        ))}
      </ul>
      <SchemeChoice />
      <p className="note">
        The title, subtitle and author follow Book Details, and a few lines carry words of their own to type over.{' '}
        {picture ? 'Your cover picture goes in its place.' : 'A picture of your own goes in under Background photo.'}{' '}
        The fonts are your manuscript’s; change any of it afterwards.
      </p>
      <Looks onChoose={(key) => start(() => startFromLook(designer, key))} />
    </>
  )
}

/** The author's own templates. */
function Looks({ onChoose }: { onChoose(key: string): void }) {
  // Hands the chosen key to the parent instead of starting by itself, so that a saved template
  // goes through the same unlocking step as a theme.
  const designer = useDesigner()
  const busy = useBusy()
  const looks = useCover((state) => state.looks)
  const series = useSeriesName()
  // Without saved templates the whole field is left out. The return stands after the hooks because
  // React needs them called in the same order on every render.
  if (looks.length === 0) return null
  // Called once with true and once with false, it splits the templates by whether they are
  // suggested for this book, and keeps their order within each part.
  const optionsOf = (suggested: boolean) =>
    looks
      .filter((look) => isSuggested(designer.state, look) === suggested)
      .map(({ key, name }) => ({ value: key, label: name }))
  // The first label is built even when the book has no series, but a group without options is
  // filtered out below, so its heading shows only when something is suggested.
  const groups = [
    { label: `Suggested for “${series}”`, options: optionsOf(true) },
    { label: 'Other templates', options: optionsOf(false) },
  ]
  // The value is fixed at the empty option, which makes the list a command and not a setting:
  // after a choice it goes back to its prompt, also when the author declines to unlock.
  return (
    <Field
      label="Start from a cover template"
      note="A cover template saved from another book: its colors, pictures, fonts and places, with this book’s own words and picture."
    >
      <Select
        disabled={busy}
        options={[{ value: '', label: 'Choose a template…' }]}
        groups={groups.filter(({ options }) => options.length)}
        value=""
        onChange={onChoose}
      />
    </Field>
  )
}
