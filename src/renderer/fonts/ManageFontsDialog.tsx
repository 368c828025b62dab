// Chooses which fonts the toolbar's Font box lists.
import { type FontOption, fontShown } from '../../shared/fonts/fontGroups'
import { Button } from '../design/Button'
import { Check } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { useFontGroups } from '../root/fonts'
import { useGetRoot, useRoot } from '../root/useRoot'
import { openSettingsWindow } from '../style/state'
import './fonts.css'

/**
 * Every change is stored at once and for all books, so Done only closes the dialog and there is
 * nothing to cancel.
 */
export default function ManageFontsDialog({ onClose }: { onClose(): void }) {
  const root = useGetRoot()
  const groups = useFontGroups()
  const chosen = useRoot((root) => root.settings.fontsShown)
  // The stored choice and the group's options are joined by label, so fonts with the same label
  // would share one setting.
  const isShown = ({ label }: FontOption) => fontShown(label, chosen)

  function setFontsShown(fonts: FontOption[], shown: boolean): Promise<void> {
    const changes = Object.fromEntries(fonts.map(({ label }) => [label, shown]))
    // The new choices are laid over those in the layout that the callback receives, so fonts
    // outside `fonts` keep theirs. Turning off one font writes a single label with false; a
    // group's box writes all its labels.
    return root().amendLayout(({ fontsShown }) => ({ fontsShown: { ...fontsShown, ...changes } }))
  }

  // Show All covers the fonts of all groups, not just the ones turned off.
  const allFonts = groups.flatMap(({ options }) => options)
  return (
    <ModalDialog
      title="Manage Fonts"
      width={560}
      tall
      onClose={onClose}
      footer={
        <>
          <Button
            look="quiet"
            title="Settings > Text > Fonts from Google Fonts"
            onClick={() => openSettingsWindow(root(), 'text')}
          >
            Add Fonts from Google Fonts…
          </Button>
          <span className="spacer" />
          <Button onClick={() => setFontsShown(allFonts, true)}>Show All</Button>
          <Button look="primary" onClick={onClose}>
            Done
          </Button>
        </>
      }
    >
      <p className="note">
        The fonts the toolbar’s Font box lists, on this computer, for every book. Turn off what you do not use; turn on
        a language’s fonts (Hebrew) when a book needs them. Words already set in a font keep it.
      </p>
      {groups.map(({ label, options }) => {
        // Decides the group's box: with 5 fonts, 5 shown give a tick, 3 give 'mixed' and 0 give an
        // empty box. The single boxes below use the same `isShown`, so the count and the ticks
        // agree.
        const shown = options.filter(isShown).length
        return (
          <fieldset key={label} className="font-group" aria-label={label}>
            <Check
              checked={shown === options.length || (shown > 0 && 'mixed')}
              onChange={(checked) => setFontsShown(options, checked)}
            >
              <span className="strong">{label}</span>{' '}
              <span className="count">
                {shown} of {options.length}
              </span>
            </Check>
            {options.map((font) => (
              <Check key={font.label} checked={isShown(font)} onChange={(checked) => setFontsShown([font], checked)}>
                <span style={{ fontFamily: font.value }}>{font.label}</span>
              </Check>
            ))}
          </fieldset>
        )
      })}
    </ModalDialog>
  )
}
