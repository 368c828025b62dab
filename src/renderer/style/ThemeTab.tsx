/*
 * Lets the author choose a kind of book, called a theme, and then a look within it. The window and
 * the pane share the same tiles, which call `chooseTheme`, but differ in size, in what counts as
 * checked and in how an own theme is edited. Making, renaming and removing own themes all pass
 * through one dialog, opened by the function that `useEditTheme` returns. A theme with no
 * ready-made looks is treated as the author's own throughout.
 */
import { MAX_OWN_THEMES } from '../../shared/bookStyle/savedLooks'
import type { Theme } from '../../shared/bookStyle/themes/theme'
import { LinkButton } from '../design/Button'
import { Icon } from '../design/Icon'
import { FoldingRow } from '../design/SettingsRow'
import { useRoot } from '../root/useRoot'
import { useBookSettings } from './BookSettings'
import { PANE_TILE_WIDTH, Tile, TileGroup } from './controls'
import { OwnThemeDialog } from './lookDialogs'
import { OutputTab } from './OutputTab'
import { heightRatio } from './samples'
import { PaneSlots, WindowSlots } from './slotControls'

/**
 * In the window a cover is half as tall again as it is wide: 92 by 138.
 */
const COVER_WIDTH = 92
const TOO_MANY_THEMES = `You have ${MAX_OWN_THEMES} themes of your own, and there is no room for more. Remove one to make another.`

/**
 * There is no separate flag for ownership: an empty `looks` list is the test, and the theme limit,
 * the pencil and the cover's caption all rest on it.
 */
const isOwn = (theme: Theme) => theme.looks.length === 0

/**
 * The notes depend on the state of the book: whether a kind was chosen, whether its look came
 * under a named theme, and whether that look is still offered.
 */
export function ThemeTab() {
  const { theme, matched, kindChosen, namedTheme } = useBookSettings()
  const editTheme = useEditTheme()
  // Holds the book's look when it was matched to the theme on show but is not among that theme's
  // `looks`; otherwise it is false and the note is left out. The look is found by identity, so an
  // equal copy would count as missing.
  const retired = matched?.theme.id === theme.id && !theme.looks.includes(matched.look) && matched.look
  return (
    <>
      <h2 className="heading">What kind of book is it?</h2>
      <ThemeTiles />
      {isOwn(theme) && (
        <p className="note">
          <LinkButton onClick={() => editTheme(theme)}>Rename or remove {theme.label}</LinkButton>
        </p>
      )}
      {!kindChosen && (
        <p className="note">
          {namedTheme
            ? 'This book’s look was set by your publisher. Choosing a kind here replaces it.'
            : `This book has no kind chosen yet, so ${theme.tab} is shown. Press the cover closest to your book, then a look. You can change your mind at any time.`}
        </p>
      )}
      <h2 className="heading">Choose a style</h2>
      <WindowSlots />
      {retired && (
        <p className="note">
          This book is set in {retired.label}, a look no longer on the shelf. It keeps it until you press another.
        </p>
      )}
      <p className="note">
        Each of the five is yours to change: its pencil opens it, with its fonts and every paragraph’s Style.{' '}
        {!isOwn(theme) &&
          `#1 to #4 start as ${theme.tab}’s ready-made looks (Restore Original puts one back); #5 starts empty. `}
        Kept on this computer, for every book; a book keeps its own copy of its settings, and is told when its style has
        changed since.
      </p>
      {theme.tip && <p className="note">{theme.tip}</p>}
    </>
  )
}

/** The Author view has no Publishing tab, so the chapter controls stand here. */
export function PaneThemeTab() {
  // The theme tiles sit in a folding row whose summary names the current theme, so it can be read
  // while folded.
  const { theme, edition } = useBookSettings()
  return (
    <>
      <FoldingRow label="Theme" summary={theme.label}>
        <ThemeTiles />
      </FoldingRow>
      <PaneSlots />
      {edition === 'author' && <OutputTab />}
    </>
  )
}

/** Returns the function that opens the dialog of an own theme, or of a new one. */
function useEditTheme() {
  // One function serves both cases: called with a theme it edits that one, called with nothing it
  // makes a new one.
  const { themes, makeOwnTheme, renameOwnTheme, removeOwnTheme } = useBookSettings()
  const ask = useRoot((root) => root.ask)
  return async (theme?: Theme) => {
    // The limit matters only when adding. An existing theme can still be renamed or removed when
    // the count has reached it, and built-in themes are not counted.
    const isFull = !theme && themes.filter(isOwn).length >= MAX_OWN_THEMES
    // At the limit the dialog still opens, with the refusal to show, so the author learns why no
    // theme can be added.
    const answer = await ask(OwnThemeDialog, { label: theme?.label, refusal: isFull ? TOO_MANY_THEMES : undefined })
    if (!answer) return
    // The answer is either the word "remove" or an object with a label, so the word has to be
    // ruled out before `label` is read. A dismissed dialog has already returned above and changes
    // nothing.
    if (answer === 'remove') theme && removeOwnTheme(theme.id)
    else if (theme) renameOwnTheme(theme.id, answer.label)
    else makeOwnTheme(answer.label)
  }
}

function ThemeTiles() {
  const { themes, theme: shown, kindChosen, setup, asPane, chooseTheme } = useBookSettings()
  const editTheme = useEditTheme()
  // Pane tiles take the proportions of the book's own page size, while window covers keep a fixed
  // ratio.
  const width = asPane ? PANE_TILE_WIDTH : COVER_WIDTH
  const height = width * (asPane ? heightRatio(setup.size) : 1.5)
  // Until a kind is chosen, the pane checks no tile, whereas the window checks the theme it is
  // showing. Only the pane puts a pencil on own themes, because the window has a link for that
  // under the tiles. The last tile calls `editTheme` with no argument, which is what asks for a
  // new theme.
  return (
    <TileGroup label={asPane ? 'Theme' : 'Kind of book'} width={width}>
      {themes.map((theme) => (
        <Tile
          key={theme.id}
          label={theme.label}
          title={asPane ? `${theme.label}: ${theme.note}` : theme.note}
          checked={theme === shown && (kindChosen || !asPane)}
          onPress={() => chooseTheme(theme.id)}
          pencil={
            asPane && isOwn(theme)
              ? { label: `Rename or remove ${theme.label}`, onPress: () => editTheme(theme) }
              : undefined
          }
        >
          <ThemeCover theme={theme} height={height} small={asPane} />
        </Tile>
      ))}
      <Tile
        label="New Theme"
        title="A kind of book of your own, with five styles of its own"
        onPress={() => editTheme()}
      >
        <span className="theme-cover is-new" style={{ height }}>
          <Icon name="plus" />
          {!asPane && 'New Theme'}
        </span>
      </Tile>
    </TileGroup>
  )
}

/**
 * Draws a theme as a small book cover from its `cover` values. The small form has room for "Aa"
 * and the tab name; the full form puts the tab name in large letters, with a line of text and the
 * number of looks beneath.
 */
function ThemeCover({ theme, height, small }: { theme: Theme; height: number; small: boolean }) {
  const { background, ink, accent, font, line, bold, italic, caps } = theme.cover
  // Some accents alone are too faint for small type.
  const readableAccent = `color-mix(in srgb, ${accent} 70%, ${ink})`
  // Capitals are skipped on the small cover, where they would turn the "Aa" sample into "AA" and
  // hide the lowercase letter.
  const lettering = {
    fontWeight: bold ? 700 : 400,
    fontStyle: italic ? 'italic' : undefined,
    ...(caps && !small && { textTransform: 'uppercase' as const, letterSpacing: '0.06em' }),
  }
  return (
    <span className="theme-cover" style={{ height, background, color: ink, fontFamily: font }}>
      <i style={{ background: accent }} />
      <b style={lettering}>{small ? 'Aa' : theme.tab}</b>
      {!small && <small>{line}</small>}
      <small style={{ color: small ? undefined : readableAccent }}>
        {small ? theme.tab : isOwn(theme) ? 'your own' : `${theme.looks.length} looks`}
      </small>
    </span>
  )
}
