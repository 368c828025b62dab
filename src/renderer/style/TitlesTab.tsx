/*
 * Sets how chapter titles look, along with the title page, chapter numbers, drop caps and
 * contents. A title's look has two layers: the `heading…` fields of the book style, and an
 * override under `styles.chapterTitle` that the Styles tab can also set. Controls for the first
 * layer clear the matching override in the same change, since it would otherwise hide the new
 * choice. Italics, spacing and sizes without a name are written to the override itself. The rest
 * are plain style fields, saved through `setStyle`.
 */
import { useMemo } from 'react'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { chapterTitleEm } from '../../shared/bookStyle/chapterDrop'
import { chapterTitleLook } from '../../shared/bookStyle/chapterTitle'
import { type RoleStyle, withRoleStyle } from '../../shared/bookStyle/roles'
import { HEADING_SIZES, SPACING_STEPS } from '../../shared/bookStyle/sizes'
import { fontLabel } from '../../shared/fonts/fontGroups'
import { fontWeightsOf } from '../../shared/fonts/userFonts'
import { capitalized, clamp } from '../../shared/values'
import { Button } from '../design/Button'
import { Check, Select } from '../design/fields'
import { Icon } from '../design/Icon'
import { Choices } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { SettingsRow } from '../design/SettingsRow'
import { Stepper } from '../design/Stepper'
import { useAwaited } from '../design/useAwaited'
import { runChapterNumbering } from '../pages/actions'
import { useGetRoot, useRoot } from '../root/useRoot'
import { useBookSettings } from './BookSettings'
import { ChoiceButtons, FontSelect, LookSourceWarning, StyleCheck, StyleChoice, withValue } from './controls'
import { NumberPlaceIcon, SampleGlyph } from './figures'
import { OrnamentRow, SceneBreakRow } from './markPickers'
import { roleDefaultsFor } from './roleDefaults'

/**
 * Indexed by weight / 100 - 1, so 400 gives index 3, Regular, and 700 gives index 6, Bold. A
 * weight between the hundreds finds no name and is shown as its number.
 */
const WEIGHT_NAMES = ['Thin', 'Extra Light', 'Light', 'Regular', 'Medium', 'Semibold', 'Bold', 'Extra Bold', 'Black']
/**
 * Bounds in points, used both by the stepper's buttons and by the clamp in `step`.
 */
const TITLE_POINTS = { min: 8, max: 72 }

/**
 * The title page settings are left out of the pane. The drop cap select works in text: "off" is
 * stored as undefined, and the other two become the numbers 2 and 3.
 */
export function TitlesTab() {
  const { style, asPane, setStyle } = useBookSettings()
  return (
    <>
      <LookSourceWarning />
      {!asPane && (
        <>
          <h2 className="heading">Title page</h2>
          <p className="note">
            The book’s title stands a third of the way down the title page. Blank lines above it are not printed.
          </p>
          <SettingsRow label="Title size" hint="its font and letters: Styles › Book title">
            <StyleChoice
              field="titleSize"
              label="Book title size"
              options={[
                ['medium', 'Medium'],
                ['large', 'Large'],
                ['xlarge', 'Extra large'],
              ]}
            />
          </SettingsRow>
        </>
      )}
      <h2 className="heading">Chapter titles</h2>
      <p className="note">
        Applies to every Heading 1 in the book, in the editor, the Kindle file and print. A title aligned by hand on the
        page keeps its own alignment.
      </p>
      <TitleTypeRows />
      <MeasuredRows />
      <OrnamentRow />
      <SceneBreakRow />
      <ChapterNumbersRow />
      <SettingsRow label="Drop cap">
        <ChoiceButtons
          label="Drop cap"
          value={String(style.dropCap ?? 'off')}
          options={[
            ['off', 'Off'],
            ['2', '2 lines', 'Two lines deep'],
            ['3', '3 lines', 'Three lines deep'],
          ]}
          onChange={(lines) => setStyle({ dropCap: lines === 'off' ? undefined : lines === '2' ? 2 : 3 })}
        />
        <p className="note">
          The first letter of each chapter (and the prologue) set large, in the text’s font, with the first lines
          wrapping beside it. An opening quote mark goes with it. On the page, in the printed book and in the eBook;
          eBook readers draw it a little differently from one another.
        </p>
      </SettingsRow>
      <SettingsRow label="Subheadings">
        <StyleCheck field="sectionCaps">Small and quiet: spaced capitals, at the text’s size</StyleCheck>
      </SettingsRow>
      <ContentsRow />
    </>
  )
}

/** The Styles tab can override these fields for Chapter Title, so a choice here also clears that override. */
function useChapterTitle() {
  const { style, setStyle } = useBookSettings()
  // `own` is empty when nothing is overridden, so callers can read its keys without a check.
  return {
    own: style.styles?.chapterTitle ?? {},
    // Both layers go into a single `setStyle` call, so there is no moment when the new field is in
    // place with the old override still over it. `styles` comes after the spread and therefore
    // wins over one passed in `fields`. An override key given as undefined is the way to clear it.
    setTitle: (override: RoleStyle, fields?: Partial<BookStyle>) =>
      setStyle({ ...fields, styles: withRoleStyle(style.styles, 'chapterTitle', override) }),
  }
}

/**
 * Each row shows the value in force and writes to the heading field beneath it.
 */
function TitleTypeRows() {
  const { style, setup, theme } = useBookSettings()
  const { setTitle } = useChapterTitle()
  // Gives the look that results from both layers, so a control shows what the title has now even
  // when the Styles tab set it.
  const { font, weight, align, letters } = chapterTitleLook(style)
  const userFonts = useRoot((root) => root.userFonts)
  // An empty title font means the title follows the book's text, so the weights offered are then
  // those of the text font. The current weight is passed in as well.
  const weights = withValue(fontWeightsOf(font || setup.fontFamily, userFonts), weight)
  // Weight writes two fields: the exact number, and a bold flag that is true from 600 up. Semibold
  // at 600 thus counts as bold, and Medium at 500 does not.
  return (
    <>
      <SettingsRow label="Font" hint="all headings">
        <FontSelect
          label="Heading font"
          value={font}
          options={[{ value: '', label: `${fontLabel(setup.fontFamily)} (book text)` }]}
          muchUsed={{ kind: `${theme.tab} titles`, fonts: theme.looks.map((look) => look.style.headingFont) }}
          onChange={(headingFont) => setTitle({ font: undefined }, { headingFont })}
        />
      </SettingsRow>
      <SettingsRow label="Position">
        <ChoiceButtons
          label="Title position"
          value={align}
          options={[
            ['left', <Icon name="align-left" />, 'Left'],
            ['center', <Icon name="align-center" />, 'Centered'],
            ['right', <Icon name="align-right" />, 'Right'],
            ['justify', <Icon name="justify" />, 'Justified: a title that runs to a second line fills both'],
          ]}
          onChange={(headingAlign) => setTitle({ align: undefined }, { headingAlign })}
        />
      </SettingsRow>
      <SettingsRow label="Size">
        <ChapterTitleSizeControl />
      </SettingsRow>
      <SettingsRow label="Letters">
        <ChoiceButtons
          label="Title letters"
          value={letters}
          options={[
            ['normal', 'Ab cd', 'As typed'],
            ['uppercase', 'AB CD', 'ALL CAPS'],
            ['smallcaps', <span className="small-caps">Ab cd</span>, 'Small Caps'],
            ['titlecase', 'Ab Cd', 'Title Case'],
          ]}
          onChange={(headingCase) => setTitle({ caps: undefined }, { headingCase })}
        />
      </SettingsRow>
      <SettingsRow label="Weight">
        <ChoiceButtons
          label="Title weight"
          value={String(weight)}
          options={weights.map((weight) => [String(weight), WEIGHT_NAMES[weight / 100 - 1] ?? weight])}
          // `cleanStyle` drops a `headingWeight` of 400 or 700.
          onChange={(text) =>
            setTitle({ bold: undefined }, { headingBold: Number(text) >= 600, headingWeight: Number(text) })
          }
        />
      </SettingsRow>
    </>
  )
}

/**
 * Shows the size in points although it is stored either as a name or in em. The letter buttons
 * choose a named size, the stepper moves by points, and both read the same `now`, so they agree.
 */
function ChapterTitleSizeControl() {
  const { style, setup } = useBookSettings()
  const { setTitle } = useChapterTitle()
  // `parseFloat` reads the number and ignores a unit after it. A size that cannot be read, or is
  // zero, counts as 11, which also keeps the division in `step` from being by zero.
  const textSize = Number.parseFloat(setup.fontSize) || 11
  // Rounds to the nearest half point by doubling, rounding and halving. At 1.45 em over 11-point
  // text: 15.95, doubled to 31.9, rounded to 32, halved to 16.
  const toPoints = (em: number) => Math.round(em * textSize * 2) / 2
  const now = toPoints(chapterTitleEm(style))
  // The named sizes are relative to the text, so their points are worked out anew for each text
  // size. They use the same rounding as `now`, without which the match in `nameOf` could miss.
  const named = (['small', 'medium', 'large'] as const).map((value) => ({
    value,
    word: capitalized(value),
    points: toPoints(Number.parseFloat(HEADING_SIZES[value])),
  }))
  // Gives undefined for a size between the names, and then no letter button is marked. Should two
  // names round to the same points, the smaller one is found first.
  const nameOf = (points: number) => named.find((size) => size.points === points)?.value
  // A named size is kept as a name, and the override is cleared so that it can take effect.
  const choose = (headingSize: BookStyle['headingSize']) => setTitle({ size: undefined }, { headingSize })

  /** Steps go to whole points, also from a half. */
  function step(towards: number): void {
    // Only the direction of `towards` counts, not its distance. From 16, a request for 17 gives
    // 17; from 16.5, a request for less rounds to 17 and takes one off, giving 16. The clamp holds
    // the result between 8 and 72.
    const points = clamp(Math.round(now) + Math.sign(towards - now), TITLE_POINTS.min, TITLE_POINTS.max)
    const name = nameOf(points)
    // Landing on a named size stores the name, so stepping there and pressing its letter have the
    // same result. Other sizes become an override in em: 17 points over 11-point text is 17 / 11,
    // about 1.55, and so grows with the text if that changes.
    if (name) choose(name)
    else setTitle({ size: points / textSize })
  }

  return (
    <div className="inline">
      <Choices
        label="Title size"
        value={nameOf(now)}
        options={named.map(({ value, word, points }) => ({
          value,
          children: word[0],
          'aria-label': `${word}, ${points} pt`,
          title: `${word} (${points} pt)`,
        }))}
        onChange={choose}
      />
      <Stepper
        label="Title size in points"
        value={now}
        shows={`${now} pt`}
        {...TITLE_POINTS}
        less="A point smaller"
        more="A point larger"
        onChange={step}
      />
    </div>
  )
}

/** The rows whose first choice is whatever the look gives. */
function MeasuredRows() {
  // These settings have no heading field chosen here, so they write the override directly, and
  // undefined returns them to the default.
  const { style, setup } = useBookSettings()
  const { own, setTitle } = useChapterTitle()
  // Recomputed when the style or the text font changes, as both feed the defaults.
  const usual = useMemo(() => roleDefaultsFor(style, setup.fontFamily, 'chapterTitle'), [style, setup.fontFamily])
  // The default slant comes first, so the two labels swap when the look's titles are italic. With
  // no defaults known, upright is taken as usual.
  const [slant, otherSlant] = usual?.italic ? ['Italic', 'Upright'] : ['Upright', 'Italic']

  // Builds the select for one side. Zero is a real choice, so the code tests for undefined and the
  // empty string rather than for a falsy value; otherwise "no space" would turn into the default.
  const space = (side: 'before' | 'after', word: string) => (
    <span className="inline title-space">
      <span>{capitalized(word)}</span>
      <Select<number | ''>
        label={`Space ${word} chapter titles`}
        value={own[side] ?? ''}
        options={[
          { value: '', label: usual ? `${usual[side]} (default)` : 'Default' },
          ...withValue(SPACING_STEPS, own[side]).map((value) => ({ value, label: String(value) })),
        ]}
        onChange={(lines) => setTitle({ [side]: lines === '' ? undefined : lines })}
      />
      lines
    </span>
  )

  // "Other" means the opposite of the default slant. If titles are italic by default, choosing it
  // stores false, and "usual" clears the override. An unset value equals neither true nor false,
  // so it shows as usual, as does an override that merely repeats the default.
  return (
    <>
      <SettingsRow label="Italics">
        <ChoiceButtons
          label="Title italics"
          value={own.italic === !usual?.italic ? 'other' : 'usual'}
          options={[
            ['usual', `${slant} (default)`],
            ['other', otherSlant],
          ]}
          onChange={(choice) => setTitle({ italic: choice === 'other' ? !usual?.italic : undefined })}
        />
      </SettingsRow>
      <SettingsRow label="Space">
        <div className="inline">
          {space('before', 'above')}
          {space('after', 'below')}
        </div>
      </SettingsRow>
    </>
  )
}

/**
 * With numbering off, the detailed controls disappear but their fields are not reset, so they
 * return as they were.
 */
function ChapterNumbersRow() {
  const { style, setStyle } = useBookSettings()
  const { chapterNumbers: numbers } = style
  // Spelling out applies to plain numbers alone. Under roman numerals the box is disabled and
  // drawn unticked, while the stored choice stays and shows again on going back to "1, 2, 3". The
  // number style is offered only when the number has its own line, and its quiet form is stored as
  // undefined.
  return (
    <SettingsRow label="Chapter numbers">
      <StyleChoice
        field="chapterNumbers"
        label="Chapter numbers"
        options={[
          ['none', 'None'],
          ['number', '1, 2, 3'],
          ['roman', 'I, II, III'],
        ]}
      />
      {numbers !== 'none' && (
        <>
          <StyleCheck field="chapterNumberLabel">The word “Chapter” before the number</StyleCheck>
          <Check
            checked={style.chapterNumberWords && numbers === 'number'}
            disabled={numbers !== 'number'}
            onChange={(chapterNumberWords) => setStyle({ chapterNumberWords })}
          >
            Spelled out (One, Two, Three)
          </Check>
          <div className="inline">
            <StyleChoice
              field="chapterNumberPlace"
              label="Where the number sits"
              options={[
                ['above', <NumberPlaceIcon above />, 'On a line above the title'],
                ['inline', <NumberPlaceIcon />, 'On the title’s line'],
              ]}
            />
            {style.chapterNumberPlace === 'above' && (
              <ChoiceButtons
                label="Number style"
                value={style.chapterNumberStyle ?? 'quiet'}
                options={[
                  ['quiet', <SampleGlyph smallcaps>Chapter 1</SampleGlyph>, 'Quiet (small capitals)'],
                  ['title', <SampleGlyph size={1.25}>Chapter 1</SampleGlyph>, 'Same as the title'],
                ]}
                onChange={(choice) => setStyle({ chapterNumberStyle: choice === 'title' ? choice : undefined })}
              />
            )}
          </div>
          <TypedNumbers />
        </>
      )}
      <p className="note">
        {numbers === 'none'
          ? 'The app numbers the chapters by their place in the book: move one and the numbers follow, on the page, in the contents and in the printed book. The title stays what you typed; a chapter with no title shows its number alone.'
          : 'Numbered by their place in the book; the number is drawn on the page, not typed, and the sidebar lists each page by its name. A chapter that should carry no number (a prologue, an epilogue) is set from its … menu: Do Not Number This Chapter. Numbers typed into the chapters’ titles (a “CHAPTER XII.” line) are taken out with the button here or File > Number Chapters Automatically…; the pages keep their names.'}
      </p>
    </SettingsRow>
  )
}

/**
 * Warns when titles contain typed numbers that would stand beside the automatic ones. It is
 * mounted only while numbering is on, so the count is asked for when numbering is turned on or the
 * tab opens.
 */
function TypedNumbers() {
  const root = useGetRoot()
  const { value: count, reload } = useAwaited(() => root().api.typedChapterNumbers(), [])
  // Covers both a count that has not arrived yet and a count of zero.
  if (!count) return null
  // One chapter gives "One chapter has" with "its"; four give "4 chapters have" with "their".
  const [have, their] = count === 1 ? ['One chapter has', 'its'] : [`${count} chapters have`, 'their']
  // The count is loaded again once the command settles, whether it succeeded or failed, so the
  // warning goes away only when the numbers are really gone.
  return (
    <>
      <Problem
        tone="warning"
        says={`${have} a number typed into ${their} title (“CHAPTER 2 — …”), so the page shows two.`}
      />
      <Button onClick={() => runChapterNumbering(root(), 'auto-number-chapters').finally(reload)}>
        Take the Typed Numbers Out…
      </Button>
    </>
  )
}

function ContentsRow() {
  const { style, asPane, setStyle } = useBookSettings()
  // The pane keeps the bylines choice and leaves entry spacing and size to the window.
  if (asPane) {
    return (
      <SettingsRow label="Contents">
        <StyleCheck field="contentsBylines">Each chapter’s byline beside its title</StyleCheck>
      </SettingsRow>
    )
  }
  // The size checkbox writes a named value either way: "small" when ticked and "text" when not.
  return (
    <SettingsRow label="Contents page" hint="its list of chapters">
      <StyleChoice
        field="contentsSpacing"
        label="Contents entries"
        options={[
          ['tight', 'Tight'],
          ['regular', 'Regular'],
          ['open', 'Open'],
        ]}
      />
      <Check
        checked={style.contentsSize === 'small'}
        onChange={(small) => setStyle({ contentsSize: small ? 'small' : 'text' })}
      >
        A little smaller than the text, so a long list stays on one page
      </Check>
      <StyleCheck field="contentsBylines">
        Each chapter’s byline beside its title (who wrote which, in a collection; in a guided book, the author’s own
        name)
      </StyleCheck>
    </SettingsRow>
  )
}
