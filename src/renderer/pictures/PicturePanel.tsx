/*
 * Lists the open page's pictures in the right pane and lets the author insert, replace, edit, set
 * or delete them. The editor's document and selection hold the truth: pressing a tile only moves
 * the selection, and the rest of the pane follows from that. Replace and Edit take the same way,
 * in which a dialog leads to a new file that is put in the selected picture's place. A request to
 * edit and a saving under way are kept in the shared picture state and not in the pane, which may
 * close meanwhile.
 */
import { useEffect, useMemo, useRef } from 'react'
import type { PageSetup } from '../../shared/book/paper/pageSetup'
import { screenUrl } from '../../shared/book/pictures/assetUrl'
import { pictureSizeOf } from '../../shared/book/pictures/pictureSizes'
import { parseIllustration } from '../../shared/book/text/illustrations'
import type { BookApi } from '../../shared/channels/mainWindow'
import { errorText } from '../../shared/errors'
import type { Placement } from '../../shared/print/sharpness'
import { Button } from '../design/Button'
import { Fold } from '../design/Fold'
import { Icon } from '../design/Icon'
import { useLocal } from '../design/localStorage'
import { Problem } from '../design/Problem'
import { forPlatform } from '../design/platform'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { assetPath, hasScheme, illustrationPath } from '../editor/pictureAddresses'
import { caretNear } from '../editor/session/caret'
import { pageShown } from '../root/book'
import { useEditorValue } from '../root/useEditorValue'
import { useGetRoot, useRoot } from '../root/useRoot'
import { EditPictureDialog } from './EditPictureDialog'
import { IllustrationSettings, ImageSettings } from './PictureSettings'
import { picturesIn, replacePictureFile, type SelectedPicture, selectedPicture } from './pagePictures'
import { loadForEditing, pictureUrl, saveEditedCopy } from './pictureFiles'
import { insertPicture, pictureSelection, picturesOf, savingPicture } from './state'
import './picturePanel.css'

/** After this long the author no longer expects a double click to open anything. */
const EDIT_ASKED_MS = 5000

/** The right pane's Picture tab. */
export default function PicturePanel() {
  const editable = useRoot((root) => pageShown(root) && root.takesInput)
  // A string is compared by its content, where a newly built object would count as a change each
  // time. Without a picture it is "null", which parses back to null.
  const json = useEditorValue((state) => JSON.stringify(selectedPicture(state)))
  const selected: SelectedPicture | null = useMemo(() => JSON.parse(json), [json])
  // A disabled fieldset disables the buttons and fields in it too, so they need not check for
  // themselves that a picture is chosen.
  return (
    <div className="picture-panel stack">
      <Gallery editable={editable} />
      <fieldset disabled={!selected || !editable}>
        <legend className="heading">Image</legend>
        <PictureActions selected={selected} />
        {selected?.home === 'illustrations' ? (
          <IllustrationSettings selected={selected} />
        ) : (
          <ImageSettings selected={selected} />
        )}
      </fieldset>
    </div>
  )
}

function Gallery({ editable }: { editable: boolean }) {
  const root = useGetRoot()
  const [fold, setFold] = useLocal('picture.gallery', ['open', 'closed'])
  // Without the positions, which change at every key.
  const json = useEditorValue(({ doc }) =>
    JSON.stringify(picturesIn(doc).map(({ path, home }) => screenUrl(pictureUrl(path, home)))),
  )
  const addresses: string[] = JSON.parse(json)
  // Compared by position, because the same file may stand on the page twice. It is -1 when no
  // picture is selected.
  const current = useEditorValue((state) => {
    const from = pictureSelection(state)?.from
    return from === undefined ? -1 : picturesIn(state.doc).findIndex(({ position }) => position === from)
  })

  // Looks the position up in the present document, since the list was drawn without positions. An
  // index that no longer exists does nothing. Pressing the chosen picture again puts the caret
  // near it instead of selecting it.
  function choose(index: number): void {
    const { editor } = root()
    const position = picturesIn(editor.state.doc)[index]?.position
    if (position === undefined) return
    if (index === current) caretNear(editor, position)
    else editor.chain().setNodeSelection(position).scrollIntoView().run()
    // The press gave the focus to the tile, and without this the next keys would not reach the
    // text.
    editor.view.focus()
  }

  // With the second of three chosen the hint is "2 of 3", with none chosen "3 on this page", and
  // without pictures "none on this page".
  return (
    <Fold
      title="Gallery"
      hint={current < 0 ? `${addresses.length || 'none'} on this page` : `${current + 1} of ${addresses.length}`}
      open={fold === 'open'}
      onToggle={(open) => setFold(open ? 'open' : 'closed')}
    >
      <div className="tiles picture-strip">
        {addresses.map((address, index) => {
          const name = `Picture ${index + 1}`
          // The image has its address as key, so another address gets a new element. The old one
          // would stay hidden if its picture had failed to load.
          return (
            <button
              key={name}
              type="button"
              title={name}
              aria-label={name}
              aria-pressed={index === current}
              onClick={() => choose(index)}
            >
              <span className="thumb">
                <Icon name="picture" />
                <img
                  key={address}
                  src={address || undefined}
                  alt=""
                  loading="lazy"
                  decoding="async"
                  onError={({ currentTarget }) => currentTarget.toggleAttribute('hidden', true)}
                />
              </span>
              {index + 1}
            </button>
          )
        })}
        <button
          type="button"
          aria-label="Insert a picture"
          title="Insert a picture where the cursor is"
          disabled={!editable}
          onClick={() => insertPicture(root())}
        >
          <span className="thumb">
            <Icon name="plus" />
          </span>
        </button>
      </div>
    </Fold>
  )
}

/**
 * An illustration tells only whether it fills a page, and that is read from its raw comment. For
 * other pictures a size of 50 percent becomes a share of 0.5, and without a size there is no
 * share.
 */
function placementOf({ home, attrs }: SelectedPicture): Placement {
  if (home === 'illustrations') return { ownPage: parseIllustration(attrs.raw).full }
  const size = pictureSizeOf(attrs.size)
  return { share: size && size.percent / 100, ownPage: attrs.alone, page: size?.id === 'page' }
}

/**
 * An address with a scheme is shown as it stands, because it is not a path in the book.
 */
function pathInBook({ path, home }: SelectedPicture): string {
  if (home === 'illustrations') return illustrationPath(path)
  return hasScheme(path) ? path : assetPath(path)
}

function PictureActions({ selected }: { selected: SelectedPicture | null }) {
  const root = useGetRoot()
  const { pictureEditAsked, saving, set } = useRoot(picturesOf)
  const { path, home = 'page' } = selected ?? {}
  // Read as soon as a picture is chosen and not at the press, so that the button already knows
  // whether it can be edited, and its tip can say why not.
  const read = useAwaited(() => (path ? loadForEditing(root().api, path, home) : undefined), [path, home])
  const { problem, attempt } = useAttempt()
  // Also tells whether the pane is still there, since React empties it when the paragraph goes.
  const line = useRef<HTMLParagraphElement>(null)

  // Runs after every render, because the request may come before the picture has been read. It is
  // cleared first, so it is answered once at most. One that has waited 4 seconds still opens the
  // dialog, and one that has waited 5 does not.
  useEffect(() => {
    if (!pictureEditAsked || read.waiting) return
    set({ pictureEditAsked: 0 })
    if (Date.now() - pictureEditAsked < EDIT_ASKED_MS) edit()
  })

  // The book's folder is taken at the press and not when the dialog is answered. A getPath that
  // gives null stands for a cancelled choice.
  function takeFile(getPath: (api: BookApi, pageSetup: PageSetup) => Promise<string | null>): void {
    const { api, project, pageSession, showRefusal } = root()
    if (!selected || !project) return
    const replace = () =>
      replacePictureFile(pageSession, selected.position, () => getPath(api.forBook(project.folder), project.pageSetup))
    // The pane may have closed by the time it fails.
    void attempt(() =>
      replace().catch((failure) => (line.current ? Promise.reject(failure) : showRefusal(errorText(failure)))),
    )
  }

  // Checks everything itself, because the effect above calls it without the button, whose disabled
  // state would otherwise prevent it.
  function edit(): void {
    const source = read.value
    if (!source || !selected || saving) return
    takeFile(async (api, pageSetup) => {
      // Asked of the root, because the pane folds away when the window gets narrow, and would take the dialog along.
      const { picture, edit: startingEdit } = source
      // The placement is that of the picture chosen at the press, even if the selection moves
      // while the dialog is open.
      const applied = await root().ask(EditPictureDialog, {
        picture,
        startingEdit,
        pageSetup,
        how: placementOf(selected),
      })
      if (!applied) return null
      // From here on the buttons are disabled and leaving the book is refused, so the returned
      // function has to be called in the end.
      const saved = savingPicture(root())
      // Drawing a large photo blocks the window, which should first say why.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      // In `finally`, so that a failed save lifts the block as well.
      return saveEditedCopy(api, source, applied).finally(saved)
    })
  }

  // Undefined without a picture and also for one with an empty path. Both show as no picture
  // chosen.
  const shownPath = selected?.path ? pathInBook(selected) : undefined
  // Replace brings a page's picture into the images folder, and any other into the folder named by
  // its home.
  return (
    <div className="stack picture-actions">
      <div className="inline">
        {/* A disabled button takes no pointer, and it is then that its tip matters. */}
        <span title={read.problem ?? undefined}>
          <Button
            disabled={!read.value || saving}
            title={read.problem ?? 'Crop, turn and color it, and see how sharp it prints (Edit Picture)'}
            onClick={edit}
          >
            <Icon name="pencil" /> Edit
          </Button>
        </span>
        <Button
          disabled={saving}
          title="Choose another picture in its place"
          onClick={() => takeFile((api) => api.importImage(home === 'page' ? 'images' : home))}
        >
          <Icon name="picture" /> Replace
        </Button>
        <Button
          title={forPlatform('Take this picture off the page (its file stays in the book folder; ⌘Z puts it back)')}
          onClick={() => root().editor.chain().focus().deleteSelection().run()}
        >
          <Icon name="trash" /> Delete
        </Button>
      </div>
      <p ref={line} className="note cut" title={shownPath}>
        {shownPath ?? 'No picture chosen'}
      </p>
      {saving && (
        <p className="inline note" role="status">
          Saving the edited picture… <progress aria-label="Saving the edited picture" />
        </p>
      )}
      <Problem says={problem} />
    </div>
  )
}
