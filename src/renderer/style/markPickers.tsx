// The ornament under a chapter's title and the mark of a scene break: ready-made ones, or the author's own.
import { useId, useState } from 'react'
import { bookAssetUrl } from '../../shared/book/pictures/assetUrl'
import {
  ORNAMENT_LABELS,
  ORNAMENTS,
  SCENE_BREAK_LABELS,
  SCENE_BREAK_MARKS,
  SCENE_BREAKS,
  sceneBreakKind,
} from '../../shared/book/text/ornaments'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { MAX_ORNAMENT_TEXT, ownMarkPicture, ownMarkText } from '../../shared/bookStyle/styleValues'
import { refuse } from '../../shared/errors'
import { Button, IconButton } from '../design/Button'
import { Field, Input } from '../design/fields'
import { Icon } from '../design/Icon'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { SettingsRow } from '../design/SettingsRow'
import { useAttempt } from '../design/useAttempt'
import { pagePictureUrl } from '../editor/pictureAddresses'
import { useRoot } from '../root/useRoot'
import { useBookSettings } from './BookSettings'
import { type Choice, ChoiceButtons, StyleChoice } from './controls'

/** The pane has room for a glyph only. */
const ORNAMENT_GLYPHS = { diamond: '–◇–', rule: '—', asterisks: '* * *', fleuron: '❦' }
/**
 * The spread brings in the ornament glyphs, and `diamond` after it replaces one of them. Here a
 * plain diamond is its own choice beside `ruleDiamond`, so without the override both buttons would
 * show –◇–. The order matters: a spread placed last would win.
 */
const SCENE_BREAK_GLYPHS = { ...ORNAMENT_GLYPHS, diamond: '◇', ruleDiamond: '–◇–', asterism: '⁂', dots: '•••' }
/**
 * Shown as the placeholder, and as the sample while the typed text gives no mark. It is display
 * only: the submit button stays disabled in that state, so this string is not answered.
 */
const EXAMPLE = '~ ❧ ~'

/**
 * Both fields are optional because an object with neither is a valid answer of the dialog: it
 * means the mark is to be removed.
 */
interface OwnMark {
  text?: string
  image?: string
}

/**
 * The keys are also stems of `BookStyle` field names: `ornament` leads to `style.ornament`,
 * `ornamentText` and `ornamentImage`. Renaming a key here therefore changes which settings are
 * read and written. `fallback` is the choice a book gets when its own mark is removed while in
 * use. `as const` keeps `target`, `fallback` and the keys as literal types.
 */
const MARKS = {
  ornament: {
    name: 'Your own ornament',
    add: 'An ornament of your own: symbols you type, or a picture',
    change: 'Change your own ornament',
    title: 'Your Own Ornament',
    where: 'Under each chapter title, on the page, in the proof, in print and in the eBook.',
    target: 'cover',
    urlOf: bookAssetUrl,
    fallback: 'diamond',
  },
  sceneBreak: {
    name: 'Your own scene break',
    add: 'A scene break of your own: symbols you type, or a picture',
    change: 'Change your own scene break',
    title: 'Your Own Scene Break',
    where:
      'What the toolbar’s Scene Break button puts on a line of its own between two scenes. Breaks already in the book stay as they are.',
    target: 'images',
    urlOf: pagePictureUrl,
    fallback: 'match',
  },
} as const

type MarkKind = keyof typeof MARKS

/**
 * Gives undefined when neither a text nor a picture is stored, so callers can test one value to
 * learn whether the author has a mark. It says nothing of whether that mark is the one selected.
 */
function ownMarkOf(style: BookStyle, kind: MarkKind): OwnMark | undefined {
  const [text, image] = [style[`${kind}Text`], style[`${kind}Image`]]
  return text || image ? { text, image } : undefined
}

/**
 * Returns a list of one or none, so that the rows can spread it at the end of their options. A
 * picture wins over a text if both are stored, as it does when the dialog opens. The picture's alt
 * is empty since the third item already carries the name.
 */
function ownChoice(style: BookStyle, kind: MarkKind): Choice<'own'>[] {
  const own = ownMarkOf(style, kind)
  const { name, urlOf } = MARKS[kind]
  if (!own) return []
  return [['own', own.image ? <img className="own-mark" src={urlOf(own.image)} alt="" /> : own.text, name]]
}

export function OrnamentRow() {
  const { style, asPane, setStyle } = useBookSettings()
  // `none` is not an ornament: it stands for `headingOrnament: false`. Picking it sends that flag
  // alone and leaves `ornament` out of the change, while picking an ornament sends both. In the
  // pane an option has three parts, value, glyph and name; in the window the name itself is the
  // content.
  const options: Choice<BookStyle['ornament'] | 'none'>[] = [
    asPane ? ['none', <Icon name="close" />, 'None'] : ['none', 'None'],
    ...ORNAMENTS.map(
      (id): Choice<typeof id> => (asPane ? [id, ORNAMENT_GLYPHS[id], ORNAMENT_LABELS[id]] : [id, ORNAMENT_LABELS[id]]),
    ),
    ...ownChoice(style, 'ornament'),
  ]
  return (
    <SettingsRow label="Ornament">
      <div className="mark-picker">
        <ChoiceButtons
          label="Ornament under each chapter title"
          value={style.headingOrnament ? style.ornament : 'none'}
          options={options}
          onChange={(ornament) =>
            setStyle(ornament === 'none' ? { headingOrnament: false } : { headingOrnament: true, ornament })
          }
        />
        <OwnMarkButton kind="ornament" />
      </div>
      <p className="note">
        An ornament typed into the text under a title (a row of dashes and a diamond) is taken out by Prepare
        Manuscript’s clean-up, so the book carries one, not two.
      </p>
    </SettingsRow>
  )
}

export function SceneBreakRow() {
  const { style, asPane } = useBookSettings()
  // `sceneBreak` is forced to `match` in a copy of the style, so the label tells which mark
  // matching would give even while another scene break is selected.
  const same = `Same as the chapter titles (${SCENE_BREAK_MARKS[sceneBreakKind({ ...style, sceneBreak: 'match' })]})`
  // In the pane `match` shows the short word Auto, with the full sentence as the third part. The
  // author's own mark comes last, and only if there is one.
  const options: Choice<BookStyle['sceneBreak']>[] = [
    asPane ? ['match', 'Auto', same] : ['match', same],
    ...SCENE_BREAKS.map(
      (id): Choice<typeof id> =>
        asPane ? [id, SCENE_BREAK_GLYPHS[id], SCENE_BREAK_LABELS[id]] : [id, SCENE_BREAK_LABELS[id]],
    ),
    ...ownChoice(style, 'sceneBreak'),
  ]
  return (
    <SettingsRow label="Scene breaks">
      <div className="mark-picker">
        <StyleChoice field="sceneBreak" label="Scene break symbol" options={options} />
        <OwnMarkButton kind="sceneBreak" />
      </div>
      <p className="note">
        The symbol the toolbar’s Scene Break button puts on a line of its own between two paragraphs. Breaks already in
        the book stay as they were typed.
      </p>
    </SettingsRow>
  )
}

/**
 * Opens the dialog for one kind of mark and turns its answer into a single `setStyle` call. It
 * shows a pencil if a mark exists, whether or not it is selected, and a plus if not.
 */
function OwnMarkButton({ kind }: { kind: MarkKind }) {
  const { style, setStyle } = useBookSettings()
  const ask = useRoot((root) => root.ask)
  const own = ownMarkOf(style, kind)
  const { name, add, change, fallback } = MARKS[kind]

  async function edit(): Promise<void> {
    const answer = await ask(OwnOrnamentDialog, { kind, own })
    // Only a cancelled dialog stops here, with null. The empty object that asks for removal is
    // truthy and goes on.
    if (!answer) return
    const removed = !answer.text && !answer.image
    // Text and picture are both written each time, so the one not answered becomes undefined and
    // an old text cannot linger beside a new picture. Removing a scene break that is in use turns
    // `own` into `match`, but a book set to `dots` keeps `dots`. A new ornament also switches
    // `headingOrnament` on, or it would be selected yet not shown.
    setStyle({
      [`${kind}Text`]: answer.text,
      [`${kind}Image`]: answer.image,
      [kind]: removed ? (style[kind] === 'own' ? fallback : style[kind]) : 'own',
      ...(kind === 'ornament' && !removed && { headingOrnament: true }),
    })
  }

  return <IconButton icon={own ? 'pencil' : 'plus'} label={name} title={own ? change : add} onClick={edit} />
}

interface DialogProps {
  kind: MarkKind
  /**
   * Left undefined when there is no mark yet: the dialog then starts empty and has no Remove
   * button.
   */
  own?: OwnMark
  /** An empty answer removes the mark. */
  onAnswer(answer: OwnMark | null): void
}

function OwnOrnamentDialog({ kind, own, onAnswer }: DialogProps) {
  const { title, where, target, urlOf } = MARKS[kind]
  const api = useRoot((root) => root.bookSession.api)
  // The value is also the key that picks from `mark` and names the field of the answer, so it must
  // stay one of the names in `OwnMark`.
  const [uses, setUses] = useState<keyof OwnMark>(own?.image ? 'image' : 'text')
  const [typed, setTyped] = useState(own?.text ?? '')
  // Kept apart from the typed text, so switching between Symbols and Picture and back loses
  // neither.
  const [image, setImage] = useState(own?.image)
  const { busy, problem, attempt } = useAttempt()
  // Links the submit button in the footer to the form, since the button is rendered outside it.
  const form = useId()
  // Holds the text as `ownMarkText` returns it, not as typed. The sample, the disabled state and
  // the answer all read it from here, so what the author sees is what is stored.
  const mark = { text: ownMarkText(typed), image }

  // Run through `attempt`, whose `busy` disables the button and whose `problem` is shown beneath
  // it. With no path returned, the picture chosen before stays.
  async function choosePicture(): Promise<void> {
    const path = await api.importMarkPicture(target)
    // The style's cleaner would drop such a path without a word.
    if (path) setImage(ownMarkPicture(path) ?? refuse('That picture’s name is too long. Give it a shorter one.'))
  }

  // Remove answers an empty object and Cancel answers null; `edit` tells them apart. Use It looks
  // only at the kind now shown: with symbols typed but Picture selected and none chosen, it is
  // disabled.
  const footer = (
    <>
      {own && (
        <Button look="danger" onClick={() => onAnswer({})}>
          Remove
        </Button>
      )}
      <span className="spacer" />
      <Button onClick={() => onAnswer(null)}>Cancel</Button>
      <Button look="primary" type="submit" form={form} disabled={!mark[uses]}>
        Use It
      </Button>
    </>
  )
  // Submitting answers just the selected kind. With both a text and a picture entered and Picture
  // selected, the answer is `{ image }`, and `edit` then clears the text.
  return (
    <ModalDialog title={title} width={460} footer={footer} onClose={() => onAnswer(null)}>
      <p className="note">{where}</p>
      <form id={form} className="stack" action={() => onAnswer({ [uses]: mark[uses] })}>
        <div>
          <ChoiceButtons
            label="What kind of ornament"
            value={uses}
            options={[
              ['text', 'Symbols'],
              ['image', 'Picture'],
            ]}
            onChange={setUses}
          />
        </div>
        {uses === 'text' ? (
          <>
            <Field label="Type or paste them">
              <Input
                autoFocus
                value={typed}
                placeholder={EXAMPLE}
                maxLength={2 * MAX_ORNAMENT_TEXT}
                onChange={setTyped}
              />
            </Field>
            <p className="own-mark-sample">{mark.text ?? EXAMPLE}</p>
          </>
        ) : (
          <>
            {image ? (
              <p className="own-mark-sample">
                {/* biome-ignore lint/a11y/noRedundantAlt: it is the word of the button that chose it */}
                <img src={urlOf(image)} alt="Your picture" />
              </p>
            ) : (
              <p className="note">
                A PNG or SVG, drawn on a clear background, works best. It is drawn small, about as tall as two lines of
                text.
              </p>
            )}
            <div>
              <Button disabled={busy} onClick={() => attempt(choosePicture)}>
                {image ? 'Choose Another Picture…' : 'Choose Picture…'}
              </Button>
            </div>
            <Problem says={problem} />
          </>
        )}
      </form>
    </ModalDialog>
  )
}
