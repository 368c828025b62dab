// The book's language, and what follows from it: the direction, and for Hebrew the fonts.

import { isRtl, LANGUAGES, languageBase } from '../../shared/book/languages'
import type { ProjectRecord } from '../../shared/book/project'
import { BUNDLED_FONTS } from '../../shared/fonts/catalogue'
import { bundledFont, firstFamily, fontValue } from '../../shared/fonts/fontList'
import { Select } from '../design/fields'
import { applyBookSettings } from '../pages/actions'
import { useGetRoot } from '../root/useRoot'
import { DetailsRow } from './rows'
import { useDetails } from './state'

export const LANGUAGE_OPTIONS: { value: string; label: string }[] = LANGUAGES.map(({ code, label }) => ({
  value: code,
  label,
}))

const FOLLOWS = 'Hyphenation and the Kindle file follow the language.'
/**
 * Takes the letters a reader of that language would look for, as words that fit after “its”.
 */
const fontsCarry = (letters: string) =>
  `Runs left to right. Every font under Settings > Text carries its ${letters}. ${FOLLOWS}`

/**
 * Keyed by what `languageBase` returns, so a key with a region would not be found. A language
 * without an entry gets the general note for its direction.
 */
const LANGUAGE_NOTES: Record<string, string> = {
  en: 'Runs left to right. Every font under Settings > Text is made for it.',
  es: fontsCarry('accents, ñ, ¿ and ¡'),
  fr: fontsCarry('accents and ligatures'),
  de: fontsCarry('umlauts and ß'),
  it: fontsCarry('accents'),
  pt: fontsCarry('accents and tildes'),
  nl: fontsCarry('accents and ij'),
  he: 'Right to left. The page, Proof Book, the Kindle preview, the printed book and the Kindle file all run from the right, and a setting that says “left” means the start of the line. A Hebrew paperback is bound on the right; check that your printer offers it.',
  ja: 'Runs left to right here. No Japanese face comes with the app yet: the computer’s own stands in on screen, and the printer’s in the PDF.',
}

/**
 * A language's own note comes first, and the direction decides just for the others. Hebrew, for
 * example, gets its note on bindings and not the general one for right to left.
 */
function directionNote(language: string): string {
  const general = isRtl(language)
    ? 'Runs right to left: the page, the proof, the printed book and the Kindle file follow. No face for it comes with the app yet; the computer’s own stands in.'
    : `Runs left to right. ${FOLLOWS}`
  return LANGUAGE_NOTES[languageBase(language)] ?? general
}

/**
 * The values are made with `fontValue`, as is the value that `HebrewFontSelect` selects; they must
 * be equal for the chosen font to show.
 */
const HEBREW_FONTS = BUNDLED_FONTS.filter(({ script }) => script === 'hebrew').map(({ family, note }) => ({
  value: fontValue(family),
  label: `${family}: ${note}`,
}))

/**
 * False also for a list whose font is not among the bundled ones, even if that font has Hebrew
 * letters.
 */
const isHebrewFont = (list: string) => bundledFont(list)?.script === 'hebrew'

/**
 * Choosing a language changes the language alone. The book's fonts stay, so for Hebrew two more
 * rows appear in which they can be chosen. The copy button gives the language's label, or the bare
 * code if the list does not have it.
 */
export function LanguageRows({ project }: { project: ProjectRecord }) {
  const [{ language }, updateDetails] = useDetails()
  return (
    <>
      <DetailsRow label="Language" copy={LANGUAGES.find(({ code }) => code === language)?.label ?? language}>
        <Select
          label="Language"
          options={LANGUAGE_OPTIONS}
          value={language}
          onChange={(language) => updateDetails({ language })}
        />
      </DetailsRow>
      <DetailsRow label="Direction">
        <p className="note">{directionNote(language)}</p>
      </DetailsRow>
      {languageBase(language) === 'he' && <HebrewFontRows project={project} />}
    </>
  )
}

/**
 * `applyBookSettings` takes the page setup and the style together, so each select changes one font
 * and passes the rest on as it is. `root()` is called at the moment of the choice, to act on the
 * state of then.
 */
function HebrewFontRows({ project: { pageSetup, style } }: { project: ProjectRecord }) {
  const root = useGetRoot()
  return (
    <>
      <DetailsRow label="Text font" hint="vowel points and cantillation">
        <HebrewFontSelect
          label="Hebrew text font"
          value={pageSetup.fontFamily}
          onChange={(fontFamily) => applyBookSettings(root(), { ...pageSetup, fontFamily }, style)}
        />
        <p className="note">
          {isHebrewFont(pageSetup.fontFamily)
            ? 'Also under Settings > Text. Hebrew faces have no italic; the app slants them when italics are asked for. English inside the book uses the same face’s Latin letters.'
            : 'The book’s font has no Hebrew letters, so another stands in for them. Choose a Hebrew face, and all its signs and figures match. Frank Ruhl Libre is the usual one for a siddur or a Tanakh.'}
        </p>
      </DetailsRow>
      <DetailsRow label="Titles font" hint="chapter titles">
        <HebrewFontSelect
          label="Hebrew titles font"
          none="Same as the text"
          value={style.headingFont}
          onChange={(headingFont) => applyBookSettings(root(), pageSetup, { ...style, headingFont })}
        />
      </DetailsRow>
    </>
  )
}

interface FontSelectProps {
  label: string
  /** The words of an option for no font. */
  none?: string
  /**
   * A font list as the book stores it. Empty means no font of its own, which has an option just
   * where `none` is given.
   */
  value: string
  onChange(list: string): void
}

/**
 * Offers the Hebrew fonts as a group, and above them what the group cannot show: the choice of no
 * font, and a current font without Hebrew letters.
 */
function HebrewFontSelect({ none, value, ...select }: FontSelectProps) {
  const font = bundledFont(value)
  const options = none ? [{ value: '', label: none }] : []
  // Without this option the select would have none for the current value. A text font 'Georgia,
  // serif' is added as not Hebrew; an empty titles font is not added, since `none` already stands
  // for it.
  if (!isHebrewFont(value) && (value || !none))
    options.push({ value, label: `${firstFamily(value)} (no Hebrew letters)` })
  return (
    <Select
      {...select}
      // A stored list may name the same font with other fallbacks.
      value={font && isHebrewFont(value) ? fontValue(font.family) : value}
      options={options}
      groups={[{ label: 'Hebrew, with vowel points', options: HEBREW_FONTS }]}
    />
  )
}
