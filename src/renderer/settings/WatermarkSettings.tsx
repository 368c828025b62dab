/*
 * Edits the watermark that applies to every book and draws a sample of it. The stored choice comes
 * from the settings, with two pieces of local state laid over it: the wish for a picture that is
 * not chosen yet, and words still being typed. Styles and pictures are stored as they are chosen,
 * words only when the field is left or the tab goes away. The sample is built from the local state
 * too, so it follows the typing before anything is stored.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { pageMarkImage } from '../../shared/exchange/pageMark'
import {
  cleanWatermarkChoice,
  DEFAULT_WATERMARK,
  STYLE_NAMES,
  type StoredPicture,
  WATERMARK_STYLES,
  type WatermarkChoice,
  WORDS_MAX,
} from '../../shared/exchange/watermark'
import { Button } from '../design/Button'
import { Input } from '../design/fields'
import { Problem } from '../design/Problem'
import { SettingsRow } from '../design/SettingsRow'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot, useRoot } from '../root/useRoot'
import { ChoiceRow } from './controls'

/**
 * Pairs in the shape ChoiceRow takes. Without `as const` each would be a plain array and lose its
 * order of value and label.
 */
const STYLES = WATERMARK_STYLES.map((style) => [style, STYLE_NAMES[style]] as const)

export function WatermarkSettings() {
  const { api, amendLayout } = useGetRoot()()
  const choice = useRoot((root) => root.settings.watermark ?? DEFAULT_WATERMARK)
  const hasSeal = useRoot(({ account }) => account.signedIn && account.kind === 'publisher')
  // The settings store a picture style without a picture as "repeat".
  const [wantsPicture, setWantsPicture] = useState(false)
  // Undefined means that nothing is being typed and the stored words show. An empty string is a
  // real entry, a cleared field, which is why the fallbacks use ?? and not ||.
  const [typed, setTyped] = useState<string>()
  // Asks for the preview again when the picture's name changes. Remove stores an empty name, which
  // counts as no picture and makes no call.
  const { value: preview, waiting } = useAwaited(
    () => (choice.picture ? api.watermarkPicturePreview(choice.picture) : null),
    [choice.picture],
  )
  const { busy, problem, attempt, clearProblem } = useAttempt()
  // The local wish wins over the stored style. After “picture” is chosen with no picture at hand,
  // the settings say “repeat”, yet the row stays on the picture and its buttons remain in reach.
  const style = wantsPicture ? 'picture' : choice.style
  // The cleaned words are what is compared, stored and drawn in the sample. The field shows the
  // raw text, so cleaning does not change it under the cursor.
  const { words } = cleanWatermarkChoice({ words: typed ?? choice.words })

  // Lays the patch over the watermark amendLayout hands in, not over this render's `choice`.
  // Clicking a style while the words have the focus makes two changes in a row, and each brings
  // only its own field.
  function change(patch: Partial<WatermarkChoice>): Promise<void> {
    // A patch without a style, such as new words, leaves the wish alone. Remove passes 'repeat'
    // and so ends it.
    if (patch.style) setWantsPicture(patch.style === 'picture')
    clearProblem()
    return amendLayout(({ watermark = DEFAULT_WATERMARK }) => ({ watermark: { ...watermark, ...patch } }))
  }

  // Runs when the field loses the focus and when the tab goes away. `words` was worked out during
  // the render, so clearing `typed` first does not lose it; words equal to the stored ones are not
  // written again.
  function storeWords(): void {
    setTyped(undefined)
    if (words !== choice.words) void change({ words })
  }

  // Esc closes the window without a blur.
  const onClosing = useEffectEvent(storeWords)
  // The empty list leaves the cleanup for the moment the tab goes away. As an effect event,
  // onClosing sees the latest typed words there; a plain closure would hold those of the first
  // render.
  useEffect(() => () => onClosing(), [])

  // Shared by the seal and the file button, which differ only in the call they pass. Asking and
  // storing run in one attempt, so a failure of either is told in the same place.
  const takePicture = (ask: () => Promise<StoredPicture | null>) =>
    attempt(async () => {
      // Null means that no picture was taken, and then the stored choice stays as it is. The
      // settings get the picture's name only.
      const picture = await ask()
      if (picture) await change({ style: 'picture', picture: picture.name })
    })

  // Empty words are drawn as “Your name” in the sample alone; what is stored stays empty.
  const mark = { words: words || 'Your name', viewer: 'the reviewer', once: style === 'once' }
  // Without a sample the box below says “No watermark”. The preview is passed only under the
  // picture style, because changing the style does not by itself clear the picture's name.
  const sample = style === 'off' ? undefined : pageMarkImage(mark, style === 'picture' ? preview : null, 1.5)

  return (
    <>
      <h3 className="heading">Watermark</h3>
      <p className="note">
        What the copies you send for review show across every page, with the reviewer’s own name, so a copy passed on
        says whose it is. For every book; Book Details can give one book its own. A copy you let someone print and
        publish from carries none, and a house’s books carry the house’s mark.
      </p>
      <ChoiceRow label="Show" name="Watermark" value={style} options={STYLES} onChange={(style) => change({ style })} />
      {(style === 'once' || style === 'repeat') && (
        <SettingsRow label="Words" hint="empty: each book’s author name">
          <Input
            label="The watermark’s words"
            placeholder="Each book’s author name, as on its cover"
            maxLength={WORDS_MAX}
            value={typed ?? choice.words}
            onChange={setTyped}
            onBlur={storeWords}
          />
        </SettingsRow>
      )}
      {style === 'picture' && (
        <SettingsRow label="Picture" hint="PNG or JPEG, 1 MB at most">
          <div className="stack watermark-picture">
            {/* biome-ignore lint/a11y/noRedundantAlt: a watermark may be words or a picture */}
            {preview && <img className="seal" src={preview} alt="The watermark picture" />}
            {!preview && !waiting && <p className="note">None yet: choose one, or the words are sent instead.</p>}
            <div className="inline">
              {hasSeal && (
                <Button
                  title="Pellow Press’s seal, faint in the middle of each page"
                  disabled={busy}
                  onClick={() => takePicture(api.watermarkPictureSeal)}
                >
                  Use the Pellow Press seal
                </Button>
              )}
              <Button
                title="A seal, mark or logo of your own: PNG or JPEG, ideally one color on a transparent background"
                disabled={busy}
                onClick={() => takePicture(api.watermarkPictureChoose)}
              >
                Choose a File…
              </Button>
              {choice.picture && <Button onClick={() => change({ style: 'repeat', picture: '' })}>Remove</Button>}
            </div>
            <p className="note">Drawn faint, once in the middle of each page, with the reviewer’s name under it.</p>
          </div>
        </SettingsRow>
      )}
      <Problem says={problem} />
      <div
        className="watermark-sample note"
        role="img"
        aria-label="A page of a copy you send, as the reviewer sees it"
        data-tiling={sample?.tiling}
        style={{ backgroundImage: sample?.image }}
      >
        {sample ? 'A page of a copy you send' : 'No watermark'}
      </div>
    </>
  )
}
