// The right pane's Templates tab: the built-in themes with their colour schemes, and the author's own templates.
import type { ComponentProps, ReactNode } from 'react'
import { COVER_THEMES } from '../../shared/cover/themes'
import { IconButton } from '../design/Button'
import { designOf, isSetAside, type Look } from './designer'
import { applyLook, isSuggested, layOutAgain, lookMark, themeNumber } from './layoutCommands'
import { Dimmed, FoldingPanel, NoticeLine } from './parts'
import { DesignThumbnail, Sketch } from './sketches'
import { ThemePreview, useLayoutPicture } from './ThemePreview'
import { SchemeChoice, useIsFromThisBook } from './templateDialogs'
import { useBusy, useCover, useDesigner, WithDesigner } from './useDesigner'

/**
 * Looks fills its last row up to this number with empty cards, so it has to agree with the number
 * of columns in which the tiles are drawn.
 */
const CARDS_IN_A_ROW = 3
/**
 * Begins with a space because it is appended straight after a full stop in the tooltips.
 */
const LAID_OUT_FROM_IT = ' This cover was laid out from it.'

/**
 * The state is read in Templates, a child of WithDesigner, and not here, where the hooks would run
 * outside of it.
 */
export default function TemplatesPane() {
  return (
    <WithDesigner>
      <Templates />
    </WithDesigner>
  )
}

/**
 * Gives one of three results: nothing while loading, a note when there is no design, or the
 * templates. Themes and Looks read the design without a check for null, so they must be rendered
 * only past these returns.
 */
function Templates() {
  // Reduced to a yes or no, since this component asks only whether a design exists, not what is in
  // it.
  const { loaded, hasDesign } = useCover(({ loaded, design }) => ({ loaded, hasDesign: design !== null }))
  const setAside = useCover(isSetAside)
  // Comes before the test for a design; otherwise a cover still being loaded would briefly be
  // described as having none.
  if (!loaded) return null
  if (!hasDesign)
    return (
      <p className="note">
        This cover has no design yet. Start from a Template… lays it out, and then its templates and color schemes are
        here.
      </p>
    )
  // A cover that is set aside still shows its templates, but dimmed.
  return (
    <section className="stack cover-templates" aria-label="Cover templates">
      <p className="note">
        Press a template to lay the cover out again in it, with its words from Book Details and your photo. A copy of
        the cover as it is goes under History first.
      </p>
      <Dimmed off={setAside}>
        <Themes />
        <Looks />
      </Dimmed>
    </section>
  )
}

/**
 * Takes every property of a plain button besides its own, so the label, pressed state, click and
 * picture of a card pass straight to the large button.
 */
interface CardProps extends ComponentProps<'button'> {
  caption?: ReactNode
  /** The small pencil in its corner. */
  edit?: { label: string; title: string; onClick(): void }
}

/**
 * The pencil is a sibling of the card's button, because HTML allows no button inside another. Both
 * are disabled while the designer is busy. The caller's properties are spread last, so a disabled
 * or type passed in would win over the ones set here.
 */
function Card({ caption, edit, ...button }: CardProps) {
  const busy = useBusy()
  return (
    <li>
      <button type="button" disabled={busy} {...button} />
      {caption}
      {edit && <IconButton icon="pencil" disabled={busy} {...edit} />}
    </li>
  )
}

/**
 * The built-in layouts. Only the card that this cover was laid out from gets a pencil, since its
 * dialog saves the present cover as a template that grew out of that one.
 */
function Themes() {
  const designer = useDesigner()
  const template = useCover((state) => designOf(state).template)
  const picture = useLayoutPicture()
  // One object serves whichever card is active, as the dialog depends on the cover and not on the
  // theme.
  const save = {
    label: 'Save this cover as a template',
    title:
      'This cover, as you have laid it out from this template: save it as a new template of your own (added after these), or lay it out afresh',
    onClick() {
      // Read at the press, so the list is current. The dialog starts with the name of the chosen
      // template; if none is chosen, or its key is no longer in the list, the name starts empty.
      const { looks, chosenLook } = designer.state
      designer.set({ dialog: { id: 'saveLook', name: looks.find(({ key }) => key === chosenLook)?.name ?? '' } })
    },
  }
  return (
    <FoldingPanel
      id="defaults"
      title="Folvane defaults"
      hint="Folvane's three layouts in its three color schemes: nine to start from. Press a color, then a layout, and the cover is laid out again in it, in your manuscript's fonts, keeping the words that follow Book Details and your photo (the lines of your own words start afresh). A color pressed restyles the cover as it is, too."
    >
      <SchemeChoice />
      <ul className="tiles" aria-label="Folvane's cover templates">
        {COVER_THEMES.map((theme, index) => {
          // The design's template mark holds either a theme's id or the mark of a saved template,
          // so a cover laid out from a saved one leaves these cards unpressed, and the reverse.
          const active = theme.id === template
          const label = `Template ${index + 1}: ${theme.label}`
          return (
            <Card
              key={theme.id}
              aria-label={label}
              aria-pressed={active}
              title={`${label}. ${theme.note}${active ? LAID_OUT_FROM_IT : ''}`}
              caption={theme.label}
              edit={active ? save : undefined}
              onClick={() => layOutAgain(designer, theme)}
            >
              <ThemePreview theme={theme.id} picture={picture} width={92} height={138} />
            </Card>
          )
        })}
      </ul>
      <NoticeLine at="themes" />
    </FoldingPanel>
  )
}

/**
 * The author's own templates, followed by empty cards that each open the same dialog for saving a
 * new one.
 */
function Looks() {
  const designer = useDesigner()
  // The plus turns the booleans into 1 and 0, and subtracting the first from the second puts
  // suggested templates in front: if only b is suggested, the result is 1 and b goes first. Equal
  // ones keep their order, as the sort is stable. toSorted returns a copy; sort would reorder the
  // list held in the state.
  const looks = useCover((state) => state.looks.toSorted((a, b) => +isSuggested(state, b) - +isSuggested(state, a)))
  // Chooses only the note under the cards: a cover without a mark has no template to compare
  // itself with.
  const hasTemplate = useCover((state) => !!designOf(state).template)
  // The padding leaves at least one empty card: with 4 templates, 4 % 3 is 1 and two are added;
  // with 3, the remainder is 0 and a whole new row of three follows, so there is always a place to
  // save into.
  return (
    <FoldingPanel
      id="customs"
      title={looks.length ? `Custom (${looks.length})` : 'Custom'}
      hint="Templates of your own, saved from your covers, for any book you open on this computer while signed in as you; those suggested for this book's series come first. Each one's pencil renames it, suggests it for a series, replaces it with this cover or removes it. An empty card saves this cover as a new template."
    >
      <ul className="tiles" aria-label="Your cover templates">
        {looks.map((look) => (
          <LookCard key={look.key} look={look} />
        ))}
        {Array.from({ length: CARDS_IN_A_ROW - (looks.length % CARDS_IN_A_ROW) }, (_, index) => (
          <Card
            key={index}
            aria-label="Save this cover as a new template"
            title="Save this cover, as it is now, as a new template of your own: its colors, fonts, places, borders, lines and pictures, for any book (or suggested for a series). The app's templates stay as they are."
            onClick={() => designer.set({ dialog: { id: 'saveLook', name: '' } })}
          >
            <Sketch>
              <path d="M30 39v12M24 45h12" stroke="currentColor" />
            </Sketch>
          </Card>
        ))}
      </ul>
      <p className="note">
        {hasTemplate
          ? 'Press an empty card to save this cover, boxes moved and all, as a new template of your own, for any book or a series.'
          : 'This cover was laid out by hand, or before templates were marked: press an empty card to save it as a template of your own, or pick one under Folvane defaults to lay it out again.'}
      </p>
      <NoticeLine at="templates" />
    </FoldingPanel>
  )
}

/**
 * Pressing the card lays the cover out in this template, while its pencil opens a dialog for the
 * template itself. A template without a stored design gets a blank sketch in place of its
 * thumbnail.
 */
function LookCard({ look }: { look: Look }) {
  const designer = useDesigner()
  const { key, name, design, forSeries } = look
  // Saved templates are marked through lookMark and not by the bare key, so the comparison has to
  // go through the same function.
  const active = useCover((state) => designOf(state).template === lookMark(key))
  const theme = themeNumber(design?.template)
  // Parts that do not apply are falsy and dropped before joining. A template Dusk, saved from
  // Template 2 in this book and without a series, reads "Dusk: a template of your own, saved from
  // Template 2, from this book."
  const facts = [
    `${name}: a template of your own`,
    theme && `saved from Template ${theme}`,
    `from ${useIsFromThisBook(look) ? 'this book' : look.from}`,
    forSeries && `suggested for the series “${forSeries}”`,
  ]
  return (
    <Card
      aria-label={`Template ${name}`}
      aria-pressed={active}
      title={`${facts.filter(Boolean).join(', ')}.${active ? LAID_OUT_FROM_IT : ' Press to lay this cover out in it.'}`}
      caption={
        <>
          <span className="cut" title={name}>
            {name}
          </span>
          {forSeries && (
            <span className="tag cut" title={`Suggested for the series “${forSeries}”`}>
              {forSeries}
            </span>
          )}
        </>
      }
      edit={{
        label: `${name}: rename, series, replace or remove`,
        title:
          "Rename this template, suggest it for the series, replace it with this cover, remove it, or go back to the app's template",
        // Clears the last problem in the same change that opens the dialog, so an old message does
        // not stand beside a new task.
        onClick: () => designer.set({ dialog: { id: 'editLook', key }, problem: null }),
      }}
      onClick={() => applyLook(designer, look)}
    >
      {design ? <DesignThumbnail design={design} /> : <Sketch />}
    </Card>
  )
}
