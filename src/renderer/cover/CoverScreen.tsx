// The Cover tab. It opens the designer, which the sidebar's controls and the Templates pane find in `state.ts`.
import { useEffect } from 'react'
import { sizeName } from '../../shared/book/paper/pageSizes'
import { geometryOf, targetOf, trimSizeId } from '../../shared/cover/geometry'
import { copyClosedSays, noCoverSays } from '../../shared/exchange/reviewCopy'
import { Button, IconButton, LinkButton } from '../design/Button'
import { Bar, Empty, Waiting } from '../design/messages'
import { Choices } from '../design/OneOf'
import { shownDetails } from '../details/state'
import { copyClosed } from '../root/houseAccess'
import { onCover } from '../root/panes'
import { useGetRoot, useRoot } from '../root/useRoot'
import { Stage } from './Canvas'
import { Designer, designOf, hasWrap, isSetAside, printedDesign, sizeOf, viewOf } from './designer'
import { countPages, createThumbnail, exportCover } from './fileCommands'
import { fitKey, fitTextBoxes } from './fitText'
import { ProofCoverDialog } from './ProofCoverDialog'
import { NO_WRAP, ProblemLine } from './parts'
import { drawUploadIfMissing } from './pictureCommands'
import { StartScreen } from './StartScreen'
import { coverOf } from './state'
import { EditLookDialog, SaveLookDialog } from './templateDialogs'
import { useCover, useDesigner, WithDesigner } from './useDesigner'
import { PinnedBar } from './WordsBar'

/**
 * The designer opens only when `onCover` holds. Otherwise the screen explains why there is no
 * cover to work on, with separate words for a review copy that is closed.
 */
export default function CoverScreen() {
  const handoff = useRoot(({ project }) => project?.handoff)
  const closed = useRoot(copyClosed)
  if (useRoot(onCover)) return <OpenDesigner />
  return <Empty icon="covers" title="Cover" says={handoff && closed ? copyClosedSays(handoff) : noCoverSays(handoff)} />
}

/**
 * The designer is put into shared state, where the sidebar's controls find it too, and not into
 * this component's own. Mounting starts one or takes over the last one, and unmounting stops it.
 */
function OpenDesigner() {
  const root = useGetRoot()
  useEffect(() => {
    // The project is read once, inside the effect, and not subscribed to. A change in the book
    // then does not replace the designer and lose its state; `Upkeep` passes such changes on
    // instead.
    const { project } = root()
    if (!project) return
    const { designer: last, set } = coverOf(root())
    // A running task ends in the designer that it began in. A second one beside it would undo the other's changes.
    const designer = last?.state.busy ? last : new Designer(root, project)
    const stop = designer.start()
    set({ designer })
    // A designer that is still busy is stopped but left in shared state, so that the next mounting
    // finds it as `last` and goes on with it. An idle one is removed.
    return () => {
      stop()
      if (!designer.state.busy) set({ designer: undefined })
    }
  }, [root])
  return (
    <WithDesigner>
      <Upkeep />
      <CoverDesigner />
      <OpenDialog />
    </WithDesigner>
  )
}

/** What the designer does by itself when the book or the design changes. */
function Upkeep() {
  // This draws nothing. As a component of its own, it can follow the project and its details
  // without drawing the whole cover screen again at each change.
  const designer = useDesigner()
  const project = useRoot((root) => root.project)
  const meta = useRoot(shownDetails)
  const fitting = useCover(fitKey)
  const upload = useCover(({ loaded, meta }) => loaded && meta.printCover)
  // The folders are compared because the open project may already be another book while this
  // designer still belongs to the earlier one. Without the test, one book's details would go into
  // the other's cover.
  useEffect(() => {
    if (project?.folder === designer.state.project.folder) designer.set({ project, meta })
  }, [designer, project, meta])
  // `fitting` is a key that changes when the text boxes need fitting again, and an empty one means
  // that nothing is to be done.
  useEffect(() => void (fitting && fitTextBoxes(designer)), [designer, fitting])
  // The selector gives false until the cover is loaded, so no picture is drawn from details that
  // may not be complete yet.
  useEffect(() => void (upload && drawUploadIfMissing(designer)), [designer, upload])
  return null
}

/**
 * Loading is tested first, because a design that is null means “none” only after loading has
 * ended. In the other order the start screen could show for a cover that is still being read.
 */
function CoverDesigner() {
  const { loaded, hasDesign } = useCover(({ loaded, design }) => ({ loaded, hasDesign: design !== null }))
  const sidebarShows = useRoot((root) => root.settings.sidebarVisible)
  if (!loaded) return <Waiting says="Opening the cover…" />
  if (!hasDesign) return <StartScreen />
  // With the sidebar open, `Modes` already shows `ProblemLine` there. It is drawn here only when
  // the sidebar is hidden, so a problem is shown once and is not lost.
  return (
    <section className="cover-screen" aria-label="Cover Designer">
      <h1>Cover Designer</h1>
      <TopBar />
      <ThickBookBar />
      <PinnedBar />
      <Stage />
      <MadeFileNote />
      {!sidebarShows && <ProblemLine />}
    </section>
  )
}

/**
 * The two page counts differ only when the drawing stops short of the book's real length. With 800
 * drawn and 900 printed, for example, the bar names both. The front alone has no spine, so there
 * the difference does not matter.
 */
function ThickBookBar() {
  const [drawn, printed, view] = useCover((state) => [designOf(state).pages, printedDesign(state).pages, viewOf(state)])
  if (drawn === printed || view === 'front') return null
  return (
    <Bar
      says={`This book has ${printed} pages, and the spine is drawn here for ${drawn}, the most that KDP binds. The figures and the exported files are for all ${printed}: look at the PDF before you send it.`}
    />
  )
}

/**
 * The state holds one `dialog` at a time, so opening one replaces another, and closing any of them
 * sets it to null. The `id` also narrows the type, which is what makes `name` and `key` available
 * in their cases.
 */
function OpenDialog() {
  const designer = useDesigner()
  const dialog = useCover((state) => state.dialog)
  const onClose = () => designer.set({ dialog: null })
  switch (dialog?.id) {
    case 'proof':
      return <ProofCoverDialog onClose={onClose} />
    case 'saveLook':
      return <SaveLookDialog initial={dialog.name} onClose={onClose} />
    case 'editLook':
      return <EditLookDialog lookKey={dialog.key} onClose={onClose} />
    default:
      return null
  }
}

/**
 * Everything the bar shows is worked out in one selector, from the printed design and not the
 * drawn one, so the figures are for the book's full page count even when the picture is not.
 */
function TopBar() {
  const designer = useDesigner()
  const { view, wraps, busy, counted, canUndo, canRedo, printer, kind, size } = useCover((state) => {
    const design = printedDesign(state)
    // The geometry is asked for as a wrap even while the front is shown, since the width, height
    // and spine in the size line are those of the whole spread.
    const { width, height, panels } = geometryOf(sizeOf(state), design, 'wrap')
    // A page count of null means not counted. Any target but `kdp-hardcover` gives `paperback`, so
    // the export below is `kdp-hardcover` or `kdp-paperback`, and `as const` keeps those exact
    // types for it. Undo and redo need a history and are off while the designer is set aside.
    // Lengths are rounded to three places: 12.5 by 9.25 reads “12.500 × 9.250 in”.
    return {
      view: viewOf(state),
      wraps: hasWrap(state),
      busy: state.busy,
      counted: state.pageCount !== null,
      canUndo: !isSetAside(state) && state.history.past.length > 0,
      canRedo: !isSetAside(state) && state.history.future.length > 0,
      printer: targetOf(design).label,
      kind: design.target === 'kdp-hardcover' ? ('hardcover' as const) : ('paperback' as const),
      size:
        viewOf(state) === 'front'
          ? `${sizeName(trimSizeId(sizeOf(state)))} front`
          : `${width.toFixed(3)} × ${height.toFixed(3)} in with bleed · spine ${panels.spine.w.toFixed(3)} in`,
    }
  })
  // A cover without a wrap explains itself with `NO_WRAP` on both controls. Once there is a wrap,
  // the export title tells whether the pages still have to be counted.
  const wrapTitle = wraps ? `The whole cover, as ${printer} takes it: back, spine and front` : NO_WRAP
  const exportTitle = counted
    ? `Export for KDP: the ${kind} cover, back, spine and front in one PDF, ready to upload at KDP. The Export tab has every other format and printer.`
    : 'Export for KDP: count the pages first (Count Pages, beside this), so the spine’s width is known'

  // Count Pages and Export for KDP follow each other: the first shows only while the count is
  // missing, and the second is disabled until it is there, because the spine's width depends on
  // it. Any running task disables both, but only `count` changes the button's words.
  return (
    <div className="toolbar scrolls">
      <Choices
        label="What is shown"
        options={[
          { value: 'front', children: 'Front' },
          { value: 'wrap', children: 'Whole Cover', disabled: !wraps, title: wrapTitle },
        ]}
        value={view}
        onChange={(view) => designer.set({ view })}
      />
      <p className="say note num" title={size}>
        {size}
      </p>
      <div className="group">
        <IconButton icon="undo" label="Undo" keys="⌘Z" disabled={!canUndo} onClick={() => designer.undo()} />
        <IconButton icon="redo" label="Redo" keys="⌘⇧Z" disabled={!canRedo} onClick={() => designer.redo()} />
      </div>
      <div className="group">
        <IconButton
          icon="eye"
          label="Proof Cover"
          title="Proof Cover: see the cover as a reader will, with no guides, and as small as a shop’s list shows it"
          onClick={() => designer.set({ dialog: { id: 'proof' } })}
        />
        <IconButton
          icon="thumbnail"
          label="Create Thumbnail"
          title="Create Thumbnail: the front, as it is now, becomes the book’s thumbnail on the Dashboard and in Book Details, and the cover in the Kindle file. One JPEG in the Cover folder; the one made before goes to the Trash."
          disabled={busy !== null}
          onClick={() => createThumbnail(designer)}
        />
      </div>
      <div className="group">
        {wraps && !counted && (
          <Button
            look="quiet"
            title="Count the pages: the book is laid out unseen, as Proof Book lays it out, and the count sets the spine’s width (Export for KDP then opens)"
            disabled={busy !== null}
            onClick={() => countPages(designer)}
          >
            {busy === 'count' ? 'Counting…' : 'Count Pages'}
          </Button>
        )}
        <IconButton
          icon="download"
          look="primary"
          label="Export for KDP"
          title={wraps ? exportTitle : NO_WRAP}
          disabled={busy !== null || !wraps || !counted}
          onClick={() => exportCover(designer, `kdp-${kind}`, false)}
        />
      </div>
    </div>
  )
}

/**
 * The note shows for a notice that carries a made file, and goes away when a task starts or the
 * user closes it.
 */
function MadeFileNote() {
  const designer = useDesigner()
  // A notice at `template` is left out because the Upload page shows it beside its own button.
  const notice = useCover(({ notice, busy }) => (busy || notice?.at === 'template' ? null : notice))
  const showGoodNews = useRoot((root) => root.showGoodNews)
  // The window's older good news floats at the same place, and would hide this.
  useEffect(() => void (notice?.made && showGoodNews(null)), [notice, showGoodNews])
  // A notice without `made` has no file to link to, so it gets no note here.
  if (!notice?.made) return null
  const { text, made } = notice
  const link = <LinkButton onClick={() => designer.api.showInFolder(made.path)}>Show the file</LinkButton>
  return (
    <Bar
      floating
      tone="good"
      says={
        <>
          {text} {link}
        </>
      }
    >
      <IconButton icon="close" label="Close the note" title="Close" onClick={() => designer.set({ notice: null })} />
    </Bar>
  )
}
