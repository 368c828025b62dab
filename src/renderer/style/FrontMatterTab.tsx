import { SettingsRow } from '../design/SettingsRow'
import { LookSourceWarning, StyleChoice } from './controls'
import { SampleGlyph } from './figures'

/**
 * Each entry holds the value for the field, what the button shows and a description in words. `as
 * const` keeps the values as exact literals instead of plain strings. The glyph's size is a
 * multiple of the text's, so 0.9 has to go on agreeing with “a little smaller”.
 */
const SMALL_OR_TEXT = [
  ['small', <SampleGlyph size={0.9} />, 'A little smaller than the text'],
  ['text', <SampleGlyph />, 'The text’s size'],
] as const

/**
 * Two parts are enough here, as the words themselves are shown. The dedication and the epigraph
 * use the same pair, so an entry added here is offered for both.
 */
const ITALIC_OR_PLAIN = [
  ['italic', 'Italic'],
  ['plain', 'Plain'],
] as const

export function FrontMatterTab() {
  return (
    <>
      <LookSourceWarning />
      <p className="note">
        The lines the front-matter pages are made of, as named in the toolbar’s Paragraph style menu (Subtitle,
        Dedication, Epigraph, Attribution, Copyright). Each is set the same way on the page, in the proof, in print and
        in the eBook. The values every book starts with are the book stylesheet’s own.
      </p>
      <h2 className="heading">Title page</h2>
      <SettingsRow label="Subtitle">
        <div className="inline">
          <StyleChoice
            field="subtitleSize"
            label="Subtitle size"
            options={[
              ...SMALL_OR_TEXT,
              ['medium', <SampleGlyph size={1.25} />, 'A quarter larger than the text'],
              ['large', <SampleGlyph size={1.5} />, 'Half as large again as the text'],
            ]}
          />
          <StyleChoice
            field="subtitleStyle"
            label="Subtitle style"
            options={[
              ['italic', <SampleGlyph italic />, 'Italic'],
              ['plain', <SampleGlyph />, 'Plain'],
              ['smallcaps', <SampleGlyph smallcaps />, 'Small capitals'],
            ]}
          />
        </div>
        <p className="note">Never bold: the title carries the weight.</p>
      </SettingsRow>
      <SettingsRow label="Publisher" hint="mark and name">
        <StyleChoice
          field="publisherPlace"
          label="Publisher position"
          options={[
            ['flow', 'Where the lines fall'],
            ['foot', 'Foot of the page'],
          ]}
        />
        <p className="note">
          Foot of the page: on the printed page and the page on screen. A Kindle has no page foot, so there the lines
          stay where they fall.
        </p>
      </SettingsRow>
      <h2 className="heading">Dedication and epigraph</h2>
      <SettingsRow label="Dedication">
        <StyleChoice field="dedicationStyle" label="Dedication style" options={ITALIC_OR_PLAIN} />
      </SettingsRow>
      <SettingsRow label="Epigraph">
        <StyleChoice field="epigraphStyle" label="Epigraph style" options={ITALIC_OR_PLAIN} />
      </SettingsRow>
      <SettingsRow label="Position" hint="epigraph and dedication">
        <StyleChoice
          field="epigraphAlign"
          label="Epigraph position"
          options={[
            ['center', 'Centered'],
            ['left', 'Left'],
          ]}
        />
      </SettingsRow>
      <SettingsRow label="Attribution" hint="the epigraph’s source">
        <StyleChoice
          field="attributionAlign"
          label="Attribution position"
          options={[
            ['right', 'Right'],
            ['center', 'Centered'],
          ]}
        />
      </SettingsRow>
      <h2 className="heading">Copyright page</h2>
      <SettingsRow label="Size">
        <StyleChoice field="copyrightSize" label="Copyright page size" options={SMALL_OR_TEXT} />
      </SettingsRow>
    </>
  )
}
