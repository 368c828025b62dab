/*
 * Offers the choices for typing and for changes that arrive from outside and, in the editor view,
 * for how an editor's own changes are drawn. Most of them are kept in the settings, but the edit
 * color belongs to the profile and is saved separately. The tab and EditorGroups both read the
 * editor's choices through editorChoicesOf, so the reset button and the rows judge the same
 * values. A reset covers only what the current view offers: the typing choices for an author, the
 * marks and the color as well for an editor.
 */
import type { CSSProperties } from 'react'
import { DEFAULT_EDIT_COLOR, EDIT_COLORS, editColorOf } from '../../shared/account/profile'
import { DEFAULT_EDIT_MARKS, type EditMarks } from '../../shared/settings/editMarks'
import { forPlatform } from '../design/platform'
import { Swatches } from '../design/Swatches'
import type { Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { ChoiceRow, ResetToDefaults } from './controls'

/**
 * The same two defaults are stated again in EditingTab, as fallbacks for missing settings and in
 * `typingAtDefaults`. All three have to agree: with another value here, a reset would store
 * something the button does not count as default, and the button would stay enabled.
 */
const TYPING_DEFAULTS = { curlyQuotes: true, outsideBold: false }

/**
 * Joins two sources, the settings and the profile, and fills in what is missing. Stored marks are
 * taken whole: the default stands in for a missing `editMarks`, not for a single field missing
 * inside it.
 */
function editorChoicesOf({ settings, profile }: Root) {
  const { editMarks = DEFAULT_EDIT_MARKS, showChanges = true } = settings
  return { editMarks, showChanges, editColor: profile.editColor ?? DEFAULT_EDIT_COLOR }
}

export function EditingTab() {
  const root = useGetRoot()
  const { storeLayout, saveProfile } = root()
  const isEditor = useRoot(inEditorView)
  const { curlyQuotes = true, outsideBold = false } = useRoot((root) => root.settings)
  const { editMarks, showChanges, editColor } = useRoot(editorChoicesOf)
  const typingAtDefaults = curlyQuotes && !outsideBold
  // Compared field by field, because stored marks can be a different object with equal values. A
  // field added to EditMarks needs its comparison here, or the reset button could be disabled
  // while that field is not at its default.
  const marksAtDefaults = editMarks.cut === DEFAULT_EDIT_MARKS.cut && editMarks.added === DEFAULT_EDIT_MARKS.added

  // Two writes in a fixed order, settings and then profile. If the first is rejected, the color is
  // left as it was.
  async function resetForEditor(): Promise<void> {
    await storeLayout({ ...TYPING_DEFAULTS, editMarks: DEFAULT_EDIT_MARKS, showChanges: true })
    // The profile is read again through root() after the wait, so a change made to it in the
    // meantime is not overwritten by an older copy. A color that is already the default costs no
    // write.
    if (editColor !== DEFAULT_EDIT_COLOR) await saveProfile({ ...root().profile, editColor: DEFAULT_EDIT_COLOR })
  }

  return (
    <>
      {isEditor && <EditorGroups />}
      <h3 className="heading">As you type</h3>
      <ChoiceRow
        label="Quotation marks"
        value={curlyQuotes}
        options={[
          [true, 'Curly as I type (“ ” ‘ ’)'],
          [false, `As typed (" ')`],
        ]}
        onChange={(curlyQuotes) => storeLayout({ curlyQuotes })}
      />
      <p className="note">
        A straight quote or apostrophe you type or paste becomes the curly mark books are set in, in every book on this
        computer; Backspace right after one gives the straight mark back. Notes keep what you type. Words already on the
        page are not changed (Prepare Manuscript's clean-up does that).
      </p>

      <h3 className="heading">Changes from outside your typing</h3>
      <ChoiceRow
        label="Changes that arrive"
        value={outsideBold}
        options={[
          [false, 'Suggestions to accept or reject'],
          [true, 'Put into the page, in bold'],
        ]}
        onChange={(outsideBold) => storeLayout({ outsideBold })}
      />
      <p className="note">
        {forPlatform(
          "Changes that come from outside your own typing: an editor's review, and suggestions from your own AI app through the Folvane connector. To begin with, each one waits on its page for you to accept (✓) or reject (✕). Choose “Put into the page, in bold” and a change that only adds words goes straight into your words instead, the new words in bold so you can see them. A change that takes any words out (a cut, or a rewording) still waits for you, struck through, so nothing goes without your seeing it. Make a word plain again by selecting it and pressing ⌘B. On the page you have open, ⌘Z takes the changes back out, and each page is kept in File > History as it was before they came. Remarks still come as Notes.",
        )}
      </p>

      {isEditor ? (
        <ResetToDefaults
          atDefaults={typingAtDefaults && marksAtDefaults && showChanges && editColor === DEFAULT_EDIT_COLOR}
          onReset={resetForEditor}
        >
          Light blue; cut words grey and struck through; added words in your color; marks on as you go; curly quotes as
          you type; changes from outside as suggestions.
        </ResetToDefaults>
      ) : (
        <ResetToDefaults atDefaults={typingAtDefaults} onReset={() => storeLayout(TYPING_DEFAULTS)}>
          Curly quotes as you type; changes from outside as suggestions.
        </ResetToDefaults>
      )}
    </>
  )
}

/**
 * The part of the tab that only the editor view shows. Its rows store at once, like the others:
 * marks and the opening choice in the settings, the color in the profile.
 */
function EditorGroups() {
  const { storeLayout, amendLayout, saveProfile } = useGetRoot()()
  const profile = useRoot((root) => root.profile)
  const { editMarks, showChanges, editColor } = useRoot(editorChoicesOf)
  // The two rows for cut and added words share one stored object, so each lays its own field over
  // what is stored. With { cut: 'grey', added: 'colour' } stored, setMarks({ cut: 'hidden' })
  // gives { cut: 'hidden', added: 'colour' }; storing the field alone would lose the other.
  const setMarks = (change: Partial<EditMarks>) =>
    amendLayout(({ editMarks = DEFAULT_EDIT_MARKS }) => ({ editMarks: { ...editMarks, ...change } }))
  return (
    <>
      <h3 className="heading">Your color</h3>
      <p className="note">
        The words you add and cut, and your Notes, are shown in it: on your copy of an author's book, and on the
        author's page when your review reaches them. Light blue unless you choose another; two editors on one book
        choose two. (Also under Your Profile.)
      </p>
      <Swatches
        label="Your color"
        colors={EDIT_COLORS}
        value={editColor}
        onChange={(editColor) => saveProfile({ ...profile, editColor })}
      />

      <h3 className="heading">How your changes are drawn</h3>
      <ChoiceRow
        label="Words you cut"
        value={editMarks.cut}
        options={[
          ['grey', 'Grey, struck through'],
          ['colour', 'Your color, struck through'],
          ['hidden', 'Not shown'],
        ]}
        onChange={(cut) => setMarks({ cut })}
      />
      <ChoiceRow
        label="Words you add"
        value={editMarks.added}
        options={[
          ['colour', 'Your color'],
          ['highlight', 'Highlighted'],
          ['underline', 'Your color, underlined'],
        ]}
        onChange={(added) => setMarks({ added })}
      />
      <EditMarksSample color={editColorOf(profile)} marks={editMarks} />
      <p className="note">
        “Not shown” hides the words you cut on your own copy only; the author always sees what would go, struck through,
        beside what would come in.
      </p>

      <h3 className="heading">When an author's book opens</h3>
      <ChoiceRow
        label="Show My Changes"
        value={showChanges}
        options={[
          [true, 'On: marks as I go'],
          [false, 'Off until I switch it on'],
        ]}
        onChange={(showChanges) => storeLayout({ showChanges })}
      />
    </>
  )
}

/**
 * Shows a fixed sentence under the current marks. The choices reach it only as data attributes and
 * a custom property, so how each one looks is up to the style sheet.
 */
function EditMarksSample({ color, marks }: { color: string; marks: EditMarks }) {
  // The cast is needed because CSSProperties does not know custom properties such as --sugg-human.
  const style = { '--sugg-human': color } as CSSProperties
  return (
    <p className="edit-marks-sample" data-cut={marks.cut} data-added={marks.added} style={style}>
      The tide <del className="sugg-del">came in</del>
      <ins className="sugg-ins">rose</ins> before <del className="sugg-del">dawn.</del>
      <ins className="sugg-ins">first light.</ins> She counted the waves.
    </p>
  )
}
