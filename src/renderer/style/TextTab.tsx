/*
 * Edits the look of the running text: font, size, paragraphs, line spacing and alignment. The
 * values live in two places, `setup` for font and size and `style` for the rest, both reached
 * through `useBookSettings`. The rows are a component of their own because the Paragraph style in
 * the pane shows them too, without the notes and added fonts that surround them in the tab.
 */
import { Select } from '../design/fields'
import { SettingsRow } from '../design/SettingsRow'
import { useRoot } from '../root/useRoot'
import { AddedFontsBox } from './AddedFontsBox'
import { useBookSettings } from './BookSettings'
import { FontSelect, LookSourceWarning, StyleCheck, StyleChoice, TextSizeSelect, withValue } from './controls'
import { ParagraphIcon } from './figures'
import { RESET_SAYS, ResetButton } from './slotControls'

/**
 * The spacings on offer; the book's present value is passed along with them to `withValue` when
 * the select is built.
 */
const LINE_HEIGHTS = [1, 1.1, 1.2, 1.3, 1.35, 1.4, 1.5, 1.6, 1.8, 2]
const NOT_ON_KINDLE = 'the page and print; Kindle readers choose their own'

/**
 * Adding a font and using it goes through the same `setup.fontFamily` that the font row edits, so
 * the two stay in step.
 */
export function TextTab() {
  const { setup, setSetup } = useBookSettings()
  return (
    <>
      <LookSourceWarning />
      <h2 className="heading">Book text</h2>
      <BookTextRows />
      <p className="note">
        Kindle readers pick their own font, size, spacing and alignment. These apply to the page here and to the printed
        book; paragraph style applies everywhere.
      </p>
      <p className="note">
        Spelling: a word the dictionary does not know is underlined in red on the page. Right-click it for the suggested
        spellings, or Learn Spelling to keep a name or an invented word.
      </p>
      <AddedFontsBox bookFont={setup.fontFamily} onUse={(fontFamily) => setSetup({ ...setup, fontFamily })} />
      <div className="inline">
        <ResetButton />
        <span className="note">{RESET_SAYS}</span>
      </div>
    </>
  )
}

/** The pane shows these under the Paragraph style. */
export function BookTextRows() {
  // `setSetup` is given a whole setup, so each change spreads the current one first; leaving that
  // out would drop the other fields. `setStyle` takes just the fields that change.
  const { setup, style, theme, edition, asPane, setSetup, setStyle } = useBookSettings()
  const spacings = withValue(LINE_HEIGHTS, style.lineSpacing)
  // False in the pane, so the rows there carry no hint.
  const hint = !asPane && NOT_ON_KINDLE
  // The fonts of the theme's looks are handed to the font picker as the ones much used for this
  // kind of book. The Workbook row is hidden in the author edition, but its stored setting is not
  // altered.
  return (
    <>
      <SettingsRow label="Font">
        <FontSelect
          label="Book font"
          value={setup.fontFamily}
          muchUsed={{ kind: theme.tab, fonts: theme.looks.map((look) => look.fontFamily) }}
          onChange={(fontFamily) => setSetup({ ...setup, fontFamily })}
        />
      </SettingsRow>
      <SettingsRow label="Size">
        <TextSizeSelect
          label="Book font size"
          value={setup.fontSize}
          onChange={(fontSize) => setSetup({ ...setup, fontSize })}
        />
      </SettingsRow>
      <SettingsRow label="Paragraphs">
        <StyleChoice
          field="paragraphs"
          label="Paragraphs"
          options={[
            ['indent', <ParagraphIcon />, 'First line indented'],
            ['spaced', <ParagraphIcon spaced />, 'Space between paragraphs'],
          ]}
        />
        <SpacedPagesNote />
      </SettingsRow>
      <SettingsRow label="Line spacing" hint={hint}>
        <Select
          label="Line spacing"
          value={style.lineSpacing}
          options={spacings.map((value) => ({ value, label: String(value) }))}
          onChange={(lineSpacing) => setStyle({ lineSpacing })}
        />
      </SettingsRow>
      <SettingsRow label="Workbook" hidden={edition === 'author'}>
        <StyleCheck field="workbook">
          Callout boxes, labels and ruled sections (guides, workbooks, worksheets)
        </StyleCheck>
      </SettingsRow>
      <SettingsRow label="Alignment" hint={hint}>
        <StyleCheck field="justify">Justify text (even right edge)</StyleCheck>
        <StyleCheck field="hyphenate">Hyphenate long words at line ends</StyleCheck>
      </SettingsRow>
    </>
  )
}

/**
 * Explains spacing by page next to the setting for the whole book, since a page can differ from
 * the book.
 */
function SpacedPagesNote() {
  const { style } = useBookSettings()
  // Collects the names of pages that have their own spacing, passing over those left out of the
  // book. With no project open the list is empty.
  const names = useRoot(({ project }) =>
    (project?.chapters ?? []).filter((page) => page.spaced && !page.leftOut).map((page) => page.name),
  )
  // One name gives "one page of its own" and three give "3 pages of their own". An empty list
  // would read "0 pages", but the text below uses this phrase only when there are names.
  const pages = names.length === 1 ? 'one page of its own' : `${names.length} pages of their own`
  // The book's setting is tested first: once every page is spaced, naming single pages would tell
  // the author nothing. After that the note either lists the pages that differ or says how to make
  // one.
  return (
    <p className="note">
      {style.paragraphs === 'spaced'
        ? 'Every page has space between its paragraphs. For indented chapters with a spaced glossary or timeline, choose Indented here, then Space Between Paragraphs from that page’s … menu in the sidebar.'
        : names.length > 0
          ? `Space between paragraphs, on ${pages}: ${names.join(', ')}. Each is set from its … menu in the sidebar (Indent Paragraphs, as the Book Does puts it back).`
          : 'A page can have space between its paragraphs instead (a glossary, a timeline): Space Between Paragraphs, from its … menu in the sidebar.'}
    </p>
  )
}
