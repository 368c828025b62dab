import { APP_TEXT_SIZES } from '../../shared/settings/textSize'
import { COLOR_SCHEMES, type ColorScheme } from '../../shared/settings/theme'
import { OneOf } from '../design/OneOf'
import { forPlatform } from '../design/platform'
import { useGetRoot, useRoot } from '../root/useRoot'
import { UpdatesSettings } from '../updates/UpdatesSettings'
import { BookFoldersSettings } from './BookFoldersSettings'
import { ChoiceRow, ResetToDefaults } from './controls'

/** The colours are each scheme's ink, chrome and ground in `tokens.css`, where only the current scheme's can be read. */
const SCHEMES: Record<ColorScheme, { label: string; note: string; colors: string[] }> = {
  warm: { label: 'Warm', note: 'Espresso and parchment', colors: ['#26241f', '#f5f2ea', '#e7e3db'] },
  slate: { label: 'Slate', note: 'Cool blue-grey', colors: ['#1f2630', '#f1f4f7', '#dfe4ea'] },
  sage: { label: 'Sage', note: 'Soft green', colors: ['#222a24', '#f2f5ef', '#e0e6dc'] },
}

const SCHEME_CARDS = COLOR_SCHEMES.map((value) => ({
  value,
  className: 'card scheme',
  children: (
    <>
      <i>
        {SCHEMES[value].colors.map((background) => (
          <b key={background} style={{ background }} />
        ))}
      </i>
      <span className="strong">{SCHEMES[value].label}</span> <span className="note">{SCHEMES[value].note}</span>
    </>
  ),
}))

export function AppearanceTab() {
  const { api, storeLayout } = useGetRoot()()
  // The theme and the text size come back as events, as they do after the menu has set them.
  const { scheme = 'warm', lightSides = false, theme = 'system', textSize = 1 } = useRoot((root) => root.settings)

  function reset(): Promise<unknown> {
    return Promise.all([storeLayout({ scheme: 'warm', lightSides: false }), api.setTheme('system'), api.setTextSize(1)])
  }

  return (
    <>
      <h3 className="heading">Color scheme</h3>
      <p className="note">
        The sidebar, the toolbar and the desk behind your page. This is about the app, not your book: it applies to
        every book, at once, and nothing here is printed.
      </p>
      <OneOf
        label="Color scheme"
        className="scheme-cards"
        options={SCHEME_CARDS}
        value={scheme}
        onChange={(scheme) => storeLayout({ scheme })}
      />

      <h3 className="heading">Light or dark</h3>
      <ChoiceRow
        label="Appearance"
        value={theme}
        options={[
          ['system', 'As my computer'],
          ['light', 'Light'],
          ['dark', 'Dark'],
        ]}
        onChange={api.setTheme}
      />
      <ChoiceRow
        label="Sidebars"
        value={lightSides}
        options={[
          [false, 'Dark', 'The sidebar and the pane at the right on a dark ground'],
          [true, 'Light', 'The sidebar and the pane at the right on the color scheme’s light ground'],
        ]}
        onChange={(lightSides) => storeLayout({ lightSides })}
      />
      <p className="note">Light sidebars are for the light appearance; in the dark appearance both sides stay dark.</p>

      <h3 className="heading">Text size</h3>
      <p className="note">
        {forPlatform(
          'Makes everything in the window larger: the menus’ words aside, the sidebar, the toolbar, these settings and your page. Your book itself does not change. Also in View > Text Size (⌘⌥= larger, ⌘⌥− smaller).',
        )}
      </p>
      <ChoiceRow<number>
        label="Text size"
        value={textSize}
        options={APP_TEXT_SIZES.map(({ factor, label }) => [factor, label, `${label}, ${Math.round(factor * 100)}%`])}
        onChange={api.setTextSize}
      />

      <BookFoldersSettings />
      <UpdatesSettings />
      <ResetToDefaults
        atDefaults={scheme === 'warm' && !lightSides && theme === 'system' && textSize === 1}
        onReset={reset}
      >
        Back to the Warm colors with dark sidebars, light or dark as your computer has it, and Standard text size.
      </ResetToDefaults>
    </>
  )
}
