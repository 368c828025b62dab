// The selected picture's size, place in print and words. An illustration and a picture in the text have different ones.
import { useState } from 'react'
import { offeredPictureSizes } from '../../shared/book/pictures/pictureSizes'
import { CAPTION_LINE_BREAK, type Illustration, parseIllustration } from '../../shared/book/text/illustrations'
import { LinkButton } from '../design/Button'
import { Check, Field, Slider, TextArea } from '../design/fields'
import { Icon } from '../design/Icon'
import { Choices, Picks, Tiles } from '../design/OneOf'
import { SettingsRow } from '../design/SettingsRow'
import { useGetRoot, useRoot } from '../root/useRoot'
import { pictureBooksShown } from '../root/view'
import { changeOwnPage, changePicture, illustrationWith, type SelectedPicture } from './pagePictures'

/**
 * Both text fields keep to this length, each in its own way: the caption hands it to its field as
 * `maxLength`, while the description is cut with `slice` before it is stored.
 */
const MOST_LETTERS = 500
const OWN_SIZE = 'Its own size, up to the full width'

/**
 * `as const` keeps each value a literal, so the icon names built from them stay exact rather than
 * widening to plain strings. The buttons show an icon without words, which is why the title
 * doubles as the `aria-label`.
 */
const ALIGNMENTS = (
  [
    ['left', 'At the left'],
    ['center', 'Centered'],
    ['right', 'At the right'],
  ] as const
).map(([value, title]) => ({ value, title, 'aria-label': title, children: <Icon name={`align-${value}`} /> }))

/**
 * These are built once, when the module loads, which works only because `PlaceTile` is a hoisted
 * function declaration; as a `const` further down it could not be used here. The values stand for
 * the illustration's `full` flag: 'page' is true, 'text' is false.
 */
const PLACES = [
  {
    value: 'text',
    title: 'In print, where it stands in the text, never split across two pages',
    children: <PlaceTile label="In the text" lines="M25 9h22M25 13h22M25 35h22M25 39h14" block="M27 17h18v14H27z" />,
  },
  {
    value: 'page',
    title:
      'In print, on a page of its own, as large as the text area allows (make it smaller with Width; the text goes on on the next page)',
    children: <PlaceTile label="Own page" block="M25 9h22v30H25z" />,
  },
]

/**
 * `lines` is appended to the path of the page outline and drawn with the same stroke, so it has to
 * start with an absolute `M`. `block` is the picture, a filled shape in the same 72 by 48 units.
 */
function PlaceTile({ label, lines = '', block }: { label: string; lines?: string; block: string }) {
  return (
    <>
      <svg viewBox="0 0 72 48" aria-hidden="true">
        <path d={`M20.5 4.5h31v39h-31z${lines}`} fill="none" stroke="currentColor" />
        <path d={block} fill="currentColor" opacity={0.5} />
      </svg>
      {label}
    </>
  )
}

/**
 * Everything but the text being typed is read from the illustration's raw comment at each render.
 * A change rewrites that comment in the document and comes back through `selected`.
 */
export function IllustrationSettings({ selected: { position, attrs } }: { selected: SelectedPicture }) {
  const root = useGetRoot()
  const { width, full, caption } = parseIllustration(attrs.raw)
  // Only the named parts change. A key given as undefined still overrides the old one, so `{
  // width: undefined }` removes the width, while leaving the key out keeps it. Choosing the own
  // page drops a width of 60 this way, so the picture starts by filling the page; going back to
  // the text keeps the width.
  const change = (part: Partial<Illustration>) =>
    changePicture(root().editor, position, illustrationWith(attrs.raw, part))
  // The comment holds a caption without its empty lines and its last space, which the field must keep while typing.
  const [typed, setTyped] = useState<string | null>(null)
  // This tells whether the typed text still belongs to the caption on the page. After “Bay ” both
  // sides are “Bay”, so the field keeps the space; if the caption changes by other means, such as
  // undo, they differ and the stored caption is shown instead.
  const storedAs = (text: string) => parseIllustration(illustrationWith(attrs.raw, { caption: text }).raw).caption

  return (
    <>
      <SettingsRow
        label="Size"
        hint={
          width && (
            <LinkButton
              title={full ? 'As large as the page allows' : OWN_SIZE}
              onClick={() => change({ width: undefined })}
            >
              {full ? 'Fill the page' : 'As it is'}
            </LinkButton>
          )
        }
      >
        <div className="inline slider-line">
          Width
          <Slider
            label="The picture’s width, as a share of the text’s"
            title={
              full
                ? 'On a page of its own, the picture fills the page; make it smaller here'
                : 'A share of the text’s width'
            }
            min={10}
            max={100}
            step={5}
            value={width ?? 100}
            shows={width ? `${width}%` : full ? 'full page' : 'as it is'}
            onChange={(width) => change({ width })}
          />
        </div>
      </SettingsRow>
      <SettingsRow label="In print">
        <Tiles
          label="The picture’s size"
          columns={2}
          options={PLACES}
          value={full ? 'page' : 'text'}
          onChange={(place) =>
            change(place === 'page' && !full ? { full: true, width: undefined } : { full: place === 'page' })
          }
        />
      </SettingsRow>
      <Field label="Caption">
        <TextArea
          label="The picture’s caption"
          placeholder="The words under the picture (Return starts a new line). The eBook reads them for it, too."
          rows={3}
          maxLength={MOST_LETTERS}
          value={typed !== null && storedAs(typed) === caption ? typed : caption.replaceAll(CAPTION_LINE_BREAK, '\n')}
          // Written at once, so that every save has it.
          onChange={(text) => {
            setTyped(text)
            // Leaving the field clears `typed`, so from then on it shows the caption as it was
            // stored.
            change({ caption: text })
          }}
          onBlur={() => setTyped(null)}
        />
      </Field>
    </>
  )
}

/**
 * Without a selected picture the fields show their defaults, and `change` does nothing. The
 * alignment belongs to the paragraph, so it goes through `setTextAlign`, which works on the
 * editor's selection and not on `selected.position`.
 */
export function ImageSettings({ selected }: { selected: SelectedPicture | null }) {
  const root = useGetRoot()
  const pictureBooks = useRoot(pictureBooksShown)
  // These defaults replace undefined only. An attribute that is null stays null, hence the `??`
  // where size and description are shown.
  const { size = null, loose = false, alone = false, alt = null } = selected?.attrs ?? {}
  // The own page has a call of its own, `changeOwnPage`, because ticking it must also clear a size
  // of 'page'. Another size survives and applies again once the box is unticked.
  const change = (attrs: object) => selected && changePicture(root().editor, selected.position, attrs)
  // On a page of its own a picture's size has no say, so all sizes are disabled then, “As it is”
  // included.
  const sizes = offeredPictureSizes(pictureBooks, size).map(({ id, label, percent }) => ({
    value: id,
    disabled: alone,
    children: id === 'full' ? 'Full' : label,
    title:
      id === 'page'
        ? 'The whole page in print, past the margins; words after it stand at the foot of the page'
        : `${percent}% of the text’s width`,
  }))

  return (
    <>
      <SettingsRow label="Size">
        <Picks
          label="The picture’s size"
          options={[{ value: '', disabled: alone, children: 'As it is', title: OWN_SIZE }, ...sizes]}
          value={size ?? ''}
          onChange={(size) => change({ size: size || null })}
        />
      </SettingsRow>
      <SettingsRow label="On its line">
        <Choices<string>
          label="Where the picture stands on its line"
          options={ALIGNMENTS}
          value={selected?.alignment ?? 'left'}
          onChange={(alignment) => root().editor.commands.setTextAlign(alignment)}
        />
      </SettingsRow>
      <SettingsRow label="In print">
        <Check checked={!loose} onChange={(keep) => change({ loose: !keep })}>
          Keep with its caption (the line after it): a page never comes between them
        </Check>
        <Check checked={alone} onChange={(alone) => selected && changeOwnPage(root().editor, selected, alone)}>
          On a page of its own, as large as the page allows
        </Check>
      </SettingsRow>
      <Field label="Description">
        <TextArea
          label="The picture’s description"
          placeholder="What the picture shows, for a reader who cannot see it (the eBook reads this aloud)"
          rows={3}
          value={alt ?? ''}
          onChange={(text) => change({ alt: text.slice(0, MOST_LETTERS) || null })}
        />
      </Field>
    </>
  )
}
