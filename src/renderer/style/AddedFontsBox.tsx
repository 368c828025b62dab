// Adds a font from a zip, and lists the added ones. Both act at once, and for every book.
import { useState } from 'react'
import { refuse } from '../../shared/errors'
import { GOOGLE_FONTS_HOST } from '../../shared/fonts/missingFonts'
import { USER_FONT_KINDS, type UserFontKind, userFontKind, userFontValue } from '../../shared/fonts/userFonts'
import { Button } from '../design/Button'
import { Select } from '../design/fields'
import { OutsideLink } from '../design/OutsideLink'
import { Problem } from '../design/Problem'
import { SettingsRow } from '../design/SettingsRow'
import { useAttempt } from '../design/useAttempt'
import { useGetRoot, useRoot } from '../root/useRoot'

/**
 * `Select` takes `value` where the shared list has `id`.
 */
const KINDS = USER_FONT_KINDS.map(({ id, label }) => ({ value: id, label }))

interface Props {
  /** The font list of the book's text. */
  bookFont: string
  /**
   * Receives the whole font list from `userFontValue`, not the bare family name, so that it can be
   * compared with `bookFont`.
   */
  onUse(font: string): void
}

export function AddedFontsBox({ bookFont, onUse }: Props) {
  const root = useGetRoot()
  // A missing list counts as an empty one, which hides the Added row.
  const fonts = useRoot((root) => root.userFonts) ?? []
  const [kind, setKind] = useState<UserFontKind>('serif')
  const [goodNews, setGoodNews] = useState('')
  // Adding and removing are tracked apart, so a removal under way does not disable the kind and
  // zip controls. They share one place for a problem, where that of adding comes first.
  const adding = useAttempt()
  const removing = useAttempt()

  // Runs before either action, so that news of the last font does not stand beside the outcome of
  // the next.
  function clearMessages(): void {
    setGoodNews('')
    adding.clearProblem()
    removing.clearProblem()
  }

  function add(): Promise<void> {
    clearMessages()
    return adding.attempt(async () => {
      // The kind goes along with the zip, so it has to be chosen beforehand. It stays as chosen
      // after the font is added.
      const result = await root().addFontsFromZip(kind)
      // No result means there is nothing to tell: neither a problem nor good news appears.
      if (!result) return
      // `refuse` ends the attempt here, which is why the next line can rely on `result.font`. An
      // empty error text gives way to the general sentence.
      if (!result.ok) refuse(result.error || 'The font could not be added.')
      setGoodNews(`${result.font.family} is added: choose it in any Font box, or press Use for the Book Text.`)
    })
  }

  // The family name alone says which font goes, and it is the key of the list below as well, so
  // two added fonts must not share one.
  function remove(family: string): Promise<void> {
    clearMessages()
    return removing.attempt(() => root().removeAddedFont(family))
  }

  return (
    <>
      <h3 className="heading">Fonts from Google Fonts</h3>
      <p className="note">
        On <OutsideLink href={`https://${GOOGLE_FONTS_HOST}`}>{GOOGLE_FONTS_HOST}</OutsideLink>, open a font, press{' '}
        <b>Get font</b>, then <b>Download all</b>. Here, say what kind of font it is and choose the zip that downloaded.
        The font and its licence are kept on this computer for every book, and work on the page, in the proof, in the
        printed book and on the cover. A zip without its licence file is not taken. Kindle readers choose their own
        fonts.
      </p>
      <SettingsRow label="Add a font">
        <div className="inline">
          <Select
            label="Kind of font"
            title="What stands in for it on a computer that does not have it"
            options={KINDS}
            value={kind}
            disabled={adding.busy}
            onChange={setKind}
          />
          <Button disabled={adding.busy} onClick={add}>
            {adding.busy ? 'Adding…' : 'Add Font from Zip…'}
          </Button>
        </div>
        <Problem says={adding.problem ?? removing.problem} />
        <div role="status">
          <Problem tone="good" says={goodNews} />
        </div>
      </SettingsRow>
      <SettingsRow label="Added" hidden={fonts.length === 0}>
        <ul className="added-fonts">
          {fonts.map((font) => {
            const { family } = font
            // One value does three jobs: it draws the family name in its own font, it is what
            // `onUse` gets, and it is compared with the book's text font. The comparison is of
            // whole strings, so a book font list that names the same family but differs elsewhere
            // leaves the Use button enabled.
            const value = userFontValue(font)
            return (
              <li key={family} className="inline">
                <span className="cut" style={{ fontFamily: value }}>
                  {family}
                </span>
                <span className="note spacer">{userFontKind(font.kind)?.label}</span>
                <Button disabled={value === bookFont} onClick={() => onUse(value)}>
                  {value === bookFont ? 'The Book Text' : 'Use for the Book Text'}
                </Button>
                <Button
                  look="quiet"
                  title={`Remove ${family} from this computer. A book set in it is told the font is missing.`}
                  onClick={() => remove(family)}
                >
                  Remove
                </Button>
              </li>
            )
          })}
        </ul>
      </SettingsRow>
    </>
  )
}
