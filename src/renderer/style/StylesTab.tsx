/*
 * Shows the kinds of Style for the book being edited, as a roomy page in the window or a compact
 * menu in the pane. Both forms read the look and selected role from `useBookSettings` and write
 * the new styles back through `setStyle`. The window form adds a switch kept on this computer,
 * apart from the book.
 */
import { Check } from '../design/fields'
import { useLocal } from '../design/localStorage'
import { FoldContext } from '../design/SettingsRow'
import { OVERRIDES_DONT_ASK } from '../editor/commands/formatByHand'
import { useBookSettings } from './BookSettings'
import { RoleStylesEditor } from './RoleStylesEditor'
import { ResetButton, StyleRow } from './slotControls'
import { BookTextRows } from './TextTab'

export function StylesTab() {
  const { look, role, setRole, setStyle, asPane } = useBookSettings()
  const editing = { look, selected: role, onSelect: setRole }
  // The pane leaves out `chapterTitle` and puts the book's text controls under Paragraph. The slot
  // row takes the place of the editor's own reset button.
  if (asPane) {
    return (
      <FoldContext value={false}>
        <RoleStylesEditor
          {...editing}
          onChange={(styles) => setStyle({ styles })}
          menu
          hide="chapterTitle"
          beside={<StyleRow before={<ResetButton />} />}
          bookText={<BookTextRows />}
        />
      </FoldContext>
    )
  }
  return (
    <>
      <StyleRow />
      <p className="note">
        Every kind of paragraph, by the name the toolbar’s <b>Paragraph style</b> menu gives it, and the book’s title
        line. What a Style sets is the same for every paragraph of its kind, on the page, in print and in the book; each
        setting left at <b>Theme default</b> follows the Theme, Text, Titles and Front matter tabs. The other Styles
        start from Paragraph.
      </p>
      <RoleStylesEditor {...editing} onChange={(styles) => setStyle({ styles })} />
      <h2 className="heading">Formatting by hand</h2>
      <AskBeforeFormatting />
    </>
  )
}

function AskBeforeFormatting() {
  // What is stored is the refusal: "1" means do not ask and the empty string means ask. The
  // checkbox shows the opposite, so it is ticked until someone turns the question off.
  const [dontAsk, setDontAsk] = useLocal(OVERRIDES_DONT_ASK, ['', '1'])
  return (
    <Check checked={!dontAsk} onChange={(ask) => setDontAsk(ask ? '' : '1')}>
      Ask before a font, size, color, alignment or line spacing is set by hand over the Styles (on this computer)
    </Check>
  )
}
