// The designer's controls, which take the sidebar's place: its three modes, and the pages of Design.
import { type FormEvent, useEffect, useState } from 'react'
import { fileNameOf } from '../../shared/book/folders'
import { printCoverDrift } from '../../shared/cover/checks'
import type { IconName } from '../../shared/icons'
import { Button, IconButton, LinkButton } from '../design/Button'
import { Input } from '../design/fields'
import { HintIcon } from '../design/HintIcon'
import { Icon } from '../design/Icon'
import { useLocal } from '../design/localStorage'
import { Tabs } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { forPlatform } from '../design/platform'
import { SettingsRow } from '../design/SettingsRow'
import { useRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { type DesignerState, isNotHeld, isSetAside, printedDesign, STORAGE_KEYS } from './designer'
import { ExportPage } from './ExportPage'
import { LayersPage } from './LayersPage'
import { keptTime, restoreCopy } from './layoutCommands'
import { Dimmed, LockedBar, NoticeLine, ProblemLine, SizeLines, TemplateFileButton } from './parts'
import { uploadCover } from './pictureCommands'
import { SettingsPage } from './SettingsPage'
import { useBusy, useCover, useDesigner, WithDesigner } from './useDesigner'

/**
 * The order here is the order of the tabs on screen. The same list goes to `useLocal` beside the
 * storage key, and each value has to be a key of `DESIGN_PAGES`, since the tab in force is looked
 * up there with no fallback.
 */
const DESIGN_TABS = ['settings', 'layers', 'history'] as const
/**
 * `HistoryPage` is declared further down, which works because function declarations are hoisted.
 * Written as a `const` there, it would throw as soon as this module loads.
 */
const DESIGN_PAGES = {
  settings: { name: 'Settings', Page: SettingsPage },
  layers: { name: 'Layers', Page: LayersPage },
  history: { name: 'History', Page: HistoryPage },
}

/**
 * `Modes` is a component of its own because it calls `useDesigner` and `useCover`: those calls
 * belong below `WithDesigner`, and made in this function they would run above it.
 */
export default function CoverControls() {
  return (
    <WithDesigner>
      <Modes />
    </WithDesigner>
  )
}

/**
 * There are three outcomes. Before the cover is loaded nothing is drawn, a loaded cover with no
 * design gets a note, and anything else gets the mode tabs with the pane of the mode in force. The
 * mode lives in the designer's state, so other parts can switch it with `designer.set({ mode })`,
 * as the Upload link in `DesignPages` does.
 */
function Modes() {
  const designer = useDesigner()
  // With no design this gives null whatever mode the state holds, so a single test of `mode` below
  // covers both.
  const mode = useCover(({ design, mode }) => design && mode)
  const loaded = useCover(({ loaded }) => loaded)
  // The editor's view changes only the name and the title of the third tab. Its value stays
  // `finish`, so both kinds of user open the same `ExportPage`.
  const isAuthor = !useRoot(inEditorView)
  // While the cover is loading this returns false, which React draws as nothing, so the note about
  // a missing design does not flash up before the answer is known.
  if (!mode) return loaded && <NoDesignYet />
  // Typing `value` by the designer's own `mode` makes a misspelled mode a compile error instead of
  // a tab that opens the wrong pane.
  const tab = (value: DesignerState['mode'], icon: IconName, name: string, title: string) => ({
    value,
    title,
    children: (
      <>
        <Icon name={icon} />
        {name}
      </>
    ),
  })
  const options = [
    tab(
      'upload',
      'publish',
      'Upload',
      'A cover made elsewhere: the whole printed cover as one file, and the template to make it from',
    ),
    tab('design', 'pencil', 'Design', 'The cover by hand: color, words, pictures, icons'),
    isAuthor
      ? tab('finish', 'download', 'Export', 'Save the cover, make its files, or send it to your editor')
      : tab('finish', 'download', 'Files', 'Make the files Amazon needs'),
  ]
  // The `key` makes Upload and Export separate elements, so going from one to the other starts the
  // pane anew, with its scroll position and local state reset. Design brings its own pane, keyed
  // by its inner tab, and so stays outside this one. `ProblemLine` follows in every mode.
  return (
    <>
      <Tabs major label="Cover" options={options} value={mode} onChange={(mode) => designer.set({ mode })} />
      {mode === 'design' ? (
        <DesignPages />
      ) : (
        <div key={mode} className="side-body cover-pane">
          <LockedBar />
          <div className="fold">{mode === 'upload' ? <UploadPage /> : <ExportPage />}</div>
        </div>
      )}
      <ProblemLine />
    </>
  )
}

function NoDesignYet() {
  return (
    <>
      <h2 className="heading major">Cover</h2>
      <div className="side-body sb-area-list">
        <p className="note">The cover’s controls are here once it has a design.</p>
      </div>
    </>
  )
}

/**
 * The inner tab is kept through `useLocal` under its own storage key, apart from the designer's
 * state that holds the outer mode. Leaving Design for Upload therefore does not change which page
 * is open on return.
 */
function DesignPages() {
  const designer = useDesigner()
  const [tab, setTab] = useLocal(STORAGE_KEYS.designTab, DESIGN_TABS)
  const setAside = useCover(isSetAside)
  // `Page` needs its capital letter: JSX takes a lowercase name for an HTML element and not for a
  // variable that holds a component.
  const { name, Page } = DESIGN_PAGES[tab]
  const options = DESIGN_TABS.map((value) => ({ value, children: DESIGN_PAGES[value].name }))
  // The warning stands outside `Dimmed`, because its Upload link is the way to the file that set
  // the designer aside. Only the page itself is wrapped. The `key` on the pane mounts each page
  // afresh when its tab is opened, and `HistoryPage` relies on that to reload its list.
  return (
    <>
      <Tabs label="Design" options={options} value={tab} onChange={setTab} />
      <div key={tab} className="side-body cover-pane" role="tabpanel" aria-label={name}>
        <LockedBar />
        {setAside && (
          <Problem
            tone="warning"
            says={
              <>
                A cover file of your own is the cover, so the designer is set aside: the file is what shows, prints and
                makes the eBook cover. <LinkButton onClick={() => designer.set({ mode: 'upload' })}>Upload</LinkButton>{' '}
                has the file, and Remove as Cover Image there lets the Designer work again.
              </>
            }
          />
        )}
        <Dimmed off={setAside}>
          <Page />
        </Dimmed>
      </div>
    </>
  )
}

/**
 * The list comes from `keptCopies` in the designer's state, and only the name being typed is
 * local. Keeping and restoring are both disabled while a task runs.
 */
function HistoryPage() {
  const designer = useDesigner()
  const busy = useBusy()
  const copies = useCover((state) => state.keptCopies)
  const [name, setName] = useState('')
  // This runs at each mounting, so opening the tab again reads the copies again. The `void`
  // matters: an effect may return only a cleanup function, and without it the arrow would return
  // what the reload call gives.
  useEffect(() => void designer.reloadKeptCopies(), [designer])

  // This is the form's submit handler, so Enter in the name field works like the button. Without
  // `preventDefault` the browser would submit the form itself and reload the page.
  function keep(event: FormEvent): void {
    event.preventDefault()
    void designer.runTask('keep', async () => {
      // A name of only spaces trims to an empty string and becomes “kept by hand”, while “ Blue ”
      // is kept as “Blue”. The field is cleared after the await, so a copy that fails leaves the
      // typed name in place for another try.
      await designer.keepCoverCopy(name.trim() || 'kept by hand')
      setName('')
    })
  }

  return (
    <section className="fold" aria-label="Earlier covers">
      <form className="stack" onSubmit={keep}>
        <h2 className="heading">Earlier covers</h2>
        <Input
          label="A name for the copy"
          placeholder="A name for this version (optional)"
          readOnly={busy}
          value={name}
          onChange={setName}
        />
        <Button type="submit" title="Keep the cover as it is now, to put back later" disabled={busy}>
          Keep a copy
        </Button>
        <NoticeLine at="earlier" />
      </form>
      <div className="stack">
        {copies.length === 0 && (
          <p className="note">
            No copy is kept yet. One is kept at the first change of a sitting, before a template goes on, when the cover
            is exported, and whenever you press Keep a copy. Nothing is kept twice unchanged.
          </p>
        )}
        <ul className="entries">
          {copies.map((copy) => (
            <li key={copy.id}>
              <p className="say">
                {keptTime(copy)}
                <span className="note">{copy.why}</span>
              </p>
              <LinkButton disabled={busy} onClick={() => restoreCopy(designer, copy)}>
                Restore
              </LinkButton>
            </li>
          ))}
        </ul>
      </div>
    </section>
  )
}

/**
 * Which controls appear depends on `meta.printCover` alone. With a file there are the replace
 * button, a link to the file and the remove button; without one there is only the large upload
 * button.
 */
function UploadPage() {
  const designer = useDesigner()
  const busy = useBusy()
  // The design as printed supplies the page count and paper that `printCoverDrift` sets against
  // the book's details to decide on a warning.
  const design = useCover(printedDesign)
  const { meta, folder } = useCover(({ meta, project }) => ({ meta, folder: project.folder }))
  // An empty string stands for no file: removing writes `''`, and every test below is for truth.
  const file = meta.printCover
  // Changing the file needs both conditions to be clear. Showing it in its folder changes nothing
  // in the book, so that link is disabled by `busy` alone.
  const disabled = useCover(isNotHeld) || busy
  // Replace and Upload spread these same props, so the two buttons cannot come to differ in when
  // they work or what they do.
  const upload = { disabled, onClick: () => uploadCover(designer) }

  // Removing clears `printCover` and `printCoverFor` in one update. The second holds the pages and
  // paper that the file was made for, and left behind it would describe a cover that is no longer
  // there.
  return (
    <section className="stack" aria-label="A cover made elsewhere">
      <h2 className="heading">A cover made elsewhere</h2>
      <p className="note">
        The whole printed cover, back, spine and front in one PDF (or a picture of it), sized for this book. It is the
        cover: shown here, sent to the printer, and its front is the eBook cover and the book’s cover image. The
        designer’s templates and layers are set aside while it is.
      </p>
      <SettingsRow
        label="Size"
        end={
          <HintIcon text="The printed cover's size for this book as it stands: the trim size, the last proof's page count and the paper chosen under Design > Book Details. The spine changes with the pages and the paper." />
        }
      >
        <SizeLines />
      </SettingsRow>
      <SettingsRow label="Template">
        <TemplateFileButton title="A PDF guide at this book's exact spread size, with the trim, spine folds, safe zone, barcode box and every measurement: lay it under your design, design over it, hide it, and export at the same size." />
      </SettingsRow>
      <NoticeLine at="template" />
      <SettingsRow
        label="Your file"
        end={
          file && (
            <IconButton icon="publish" label="Replace the cover file" title="Another file in its place" {...upload} />
          )
        }
      >
        {file ? (
          <LinkButton
            title={`${file}: ${forPlatform('shown in Finder')}`}
            disabled={busy}
            onClick={() => designer.api.showInFolder(`${folder}/${file}`)}
          >
            {fileNameOf(file)}
          </LinkButton>
        ) : (
          <IconButton
            icon="publish"
            look="primary"
            label="Upload a whole cover"
            title="Upload a whole cover: back, spine and front in one PDF (or a picture of it), sized for this book. It goes to the printer in place of the designer's cover."
            {...upload}
          />
        )}
      </SettingsRow>
      {file && (
        <Button
          title="Removing it as the cover image lets the Designer work again. Your file stays in the book’s Cover folder."
          disabled={disabled}
          onClick={() => designer.updateDetails({ printCover: '', printCoverFor: undefined })}
        >
          Remove as Cover Image
        </Button>
      )}
      <Problem tone="warning" says={printCoverDrift(meta, design.pages, design.paper)} />
      <p className="note">
        {file
          ? 'Your file is the cover, and the Designer is set aside while it is. Removing it as the cover image lets the Designer work again; the file stays in the book’s Cover folder.'
          : 'No file of your own: the printed cover is the one designed under Design.'}
      </p>
    </section>
  )
}
