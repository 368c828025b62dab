/*
 * Lets the user pick files or folders, or a path to save under, in one modal dialog. Its shared
 * state is the last listing from the disk: the folder in view, the trail, the list and the meaning
 * of a typed name depend on it. After the first listing, its steps on the disk run through
 * `attempt`, which makes keys wait and shows a failure in the dialog, so a refused choice leaves
 * it open. An empty list of paths means that nothing was picked.
 */
import { errorText, refuse } from '../../../../shared/errors'
import type { IconName } from '../../../../shared/icons'
import type { FileFilter, OpenDialog, SaveDialog } from '../../../port'
import type { Disk, FolderEntry, FolderListing } from '../../frameView'
import { keysWaitFor } from '../waitingKeys'
import { showBox } from './box'
import { button, el, icon } from './dom'
import { fileList } from './fileList'
import { showModal } from './modal'

const PLACE_ICONS: Record<string, IconName> = { Documents: 'page-plain', Pictures: 'picture', Downloads: 'download' }

/** Opening and saving are one dialog; they differ in what may be picked. */
interface Chooser extends Omit<OpenDialog, 'pick'> {
  pick: OpenDialog['pick'] | 'save'
  name?: string
}

/**
 * Only the name is put in lower case, so a filter must give its endings that way: `Photo.PNG`
 * matches `png`. Without a filter every name matches.
 */
function matches(name: string, filter: FileFilter | undefined): boolean {
  return !filter || filter.extensions.some((ending) => ending === '*' || name.toLowerCase().endsWith(`.${ending}`))
}

async function mayReplace(name: string): Promise<boolean> {
  const answer = await showBox({
    kind: 'warning',
    message: `“${name}” is already there.`,
    detail: 'Saving under this name replaces what it holds now.',
    buttons: ['Keep It', 'Replace It'],
  })
  // The box names no default or cancel button, so both are 0, `Keep It`.
  return answer.button === 1
}

function chooserContent(chooser: Chooser, disk: Disk, answer: (paths: string[]) => void): Node[] {
  const { pick, filters = [] } = chooser
  const takesFolders = pick === 'folder' || pick === 'either'
  let listing: FolderListing = { trail: [], entries: [] }
  let lastListed = 0

  const places = el('div', { className: 'sections' }, el('span', { className: 'label' }, 'Places'))
  const trail = el('div', { className: 'path' })
  const name = el('input', { className: 'input', value: chooser.name ?? '', autofocus: true, spellcheck: false })
  const problem = el('p', { className: 'problem', role: 'alert', hidden: true })
  const kinds = filters.map((filter) => el('option', {}, filter.name))
  const kind = el('select', { className: 'select', ariaLabel: 'Kind of file', onchange: showEntries }, ...kinds)
  const list = fileList({
    many: chooser.many === true,
    onSelect: showSelection,
    onOpen: (entry) => attempt(() => (entry.isFolder ? enter(entry.path) : accept())),
    // The trail ends with the folder in view, so its parent is the last but one. At the top the
    // same folder is listed again.
    onUp: () => attempt(() => enter(listing.trail.at(-2)?.path ?? here())),
  })

  // Before the first listing the trail is empty, and the wanted start counts as the folder in
  // view.
  const here = () => listing.trail.at(-1)?.path ?? chooser.startAt ?? '~'
  // Without filters the select has no options and its index is -1, which gives undefined.
  const filter = () => filters[kind.selectedIndex]

  function showProblem(failure: unknown) {
    problem.replaceChildren(icon('warning'), errorText(failure))
    problem.hidden = false
  }

  /** What is typed meanwhile belongs to the next folder, or to what comes after the dialog. */
  function attempt(step: () => Promise<unknown>) {
    problem.hidden = true
    // The failure must be caught in here, because `keysWaitFor` drops it silently.
    void keysWaitFor(() => step().catch(showProblem))
  }

  function showEntries() {
    // Folders stay available in every mode, as they are also the way to other folders.
    const canPick = (entry: FolderEntry) => entry.isFolder || (pick !== 'folder' && matches(entry.name, filter()))
    list.show(listing.entries, canPick)
  }

  function showSelection() {
    problem.hidden = true
    const [first, ...more] = list.selected()
    // When opening, the name follows a single selection and is emptied for several, which `accept`
    // takes from the list. When saving, a selected folder leaves the name alone.
    if (pick !== 'save') name.value = first && more.length === 0 ? first.name : ''
    else if (first && !first.isFolder) name.value = first.name
  }

  async function enter(folder: string) {
    // Listings may overtake each other. If the first answers after a second was asked for, 1 is no
    // longer `lastListed` and it is dropped.
    const turn = ++lastListed
    const listed = await disk.list(folder)
    if (turn !== lastListed) return
    // The name of what was selected goes with the folder; one that is being typed stays.
    if (pick !== 'save' && list.selected().length > 0) name.value = ''
    listing = listed
    const steps = listing.trail.map((step) => button('btn quiet', step.name, () => attempt(() => enter(step.path))))
    steps.at(-1)?.classList.add('strong')
    trail.replaceChildren(...steps.flatMap((step, n) => (n > 0 ? [icon('chevron-right'), step] : step)))
    trail.scrollLeft = trail.scrollWidth
    // The buttons carry their paths as `value`. A folder further inside a place does not mark it.
    for (const place of places.querySelectorAll('button')) place.ariaCurrent = place.value === here() ? 'true' : null
    showEntries()
  }

  async function acceptName(typed: string) {
    const found = await disk.find(here(), typed)
    // Unless folders can be the answer, a typed folder is entered, and the suggested name, if
    // there is one, comes back.
    if (found.is === 'folder' && !takesFolders) {
      await enter(found.path)
      name.value = chooser.name ?? ''
    } else if (pick === 'save') await acceptNewName(typed)
    else if (found.is === 'nothing') refuse(`There is nothing called “${found.name}” there.`)
    else if (found.is === 'file' && pick === 'folder') refuse(`“${found.name}” is a file. Please choose a folder.`)
    else answer([found.path])
  }

  async function acceptNewName(typed: string) {
    // For `png`, `a` becomes `a.png`, while `a.PNG` stays. The result is looked up anew, since
    // `acceptName` only asked about the name as typed.
    const found = await disk.find(here(), matches(typed, filter()) ? typed : `${typed}.${filter()?.extensions[0]}`)
    if (found.is === 'folder') refuse(`A folder is called “${found.name}” already. Please choose another name.`)
    // A typed name may lead through folders, as `a/z` does. This comes before the question about
    // replacing, which would be pointless without the folder.
    if ((await disk.find(found.parent, '.')).is !== 'folder') refuse('The folder in that name is not there.')
    if (found.is === 'nothing' || (await mayReplace(found.name))) answer([found.path])
  }

  async function accept() {
    // When opening files, a selected folder drops out here, but its name is in the field, so
    // `acceptName` walks into it.
    const selected = list.selected().filter((entry) => takesFolders || !entry.isFolder)
    const typed = name.value.trim()
    if (pick !== 'save' && selected.length > 0) answer(selected.map((entry) => entry.path))
    else if (typed) await acceptName(typed)
    else if (takesFolders) answer([here()])
    else refuse(pick === 'save' ? 'Please type a name for the file.' : 'Please choose a file.')
  }

  async function newFolder() {
    // A folder that cannot be made is reported in the small dialog, so undefined here means that
    // it was cancelled.
    const made = await askForFolder((folderName) => disk.makeFolder(here(), folderName))
    if (!made) return
    await enter(made)
    if (pick !== 'save') name.value = ''
    // Enter now takes the new folder, and does not ask for another inside it.
    name.focus()
  }

  async function start() {
    for (const place of await disk.places()) {
      const onclick = () => attempt(() => enter(place.path))
      const label = el('span', { className: 'name cut' }, place.name)
      places.append(
        el(
          'button',
          { className: 'row', value: place.path, onclick },
          icon(PLACE_ICONS[place.name] ?? 'folder'),
          label,
        ),
      )
    }
    // A start that is no folder gives way to the home folder.
    const found = await disk.find('~', here())
    await enter(found.is === 'folder' ? found.path : (await disk.find('~', '~')).path)
  }

  name.oninput = () => {
    problem.hidden = true
    // Otherwise `accept` would prefer the old selection to what is typed now. Setting `value` from
    // a script fires no input event, so `showSelection` does not undo the selection it shows.
    list.clearSelection()
  }
  name.onkeydown = (event) => {
    // Enter and the arrows belong to the input method while it composes.
    if (event.isComposing) return
    if (event.key === 'Enter') {
      event.preventDefault()
      attempt(accept)
    }
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') list.element.focus()
  }
  // The ending stays when a new name is typed over the suggested one.
  name.setSelectionRange(0, name.value.replace(/\.\w+$/, '').length)
  // Not awaited: the dialog appears with empty places and list, which fill when the disk answers.
  start().catch(showProblem)

  return [
    el('header', {}, chooser.title, chooser.message && el('p', { className: 'note' }, chooser.message)),
    el('div', { className: 'columns' }, places, el('div', { className: 'files' }, trail, list.element)),
    el('div', { className: 'file-name' }, el('label', { className: 'inline' }, 'Name', name), problem),
    el(
      'footer',
      {},
      pick !== 'file' && button('btn quiet', 'New Folder…', () => attempt(newFolder)),
      filters.length > 0 && kind,
      el('span', { className: 'spacer' }),
      button('btn', 'Cancel', () => answer([])),
      button('btn primary', chooser.buttonLabel ?? (pick === 'save' ? 'Save' : 'Open'), () => attempt(accept)),
    ),
  ]
}

function askForFolder(make: (name: string) => Promise<string>): Promise<string | undefined> {
  return showModal<string | undefined>(
    { className: 'dialog', ariaLabel: 'New Folder' },
    () => undefined,
    (answer) => {
      const name = el('input', { className: 'input', autofocus: true })
      const problem = el('p', { className: 'problem', role: 'alert' })
      const showProblem = (failure: unknown) => problem.replaceChildren(icon('warning'), errorText(failure))
      // Only success answers and so ends the dialog. After a failure the name can be corrected and
      // submitted again.
      const submit = () => void keysWaitFor(() => make(name.value.trim()).then(answer, showProblem))
      name.onkeydown = (event) => {
        if (event.key === 'Enter' && !event.isComposing) submit()
      }
      const field = el('label', { className: 'field' }, el('span', { className: 'name' }, 'Folder name'), name)
      return [
        el('header', {}, 'New Folder'),
        el('div', { className: 'body' }, el('div', { className: 'field' }, field, problem)),
        el(
          'footer',
          {},
          button('btn', 'Cancel', () => answer(undefined)),
          button('btn primary', 'Make Folder', submit),
        ),
      ]
    },
  )
}

function showChooser(chooser: Chooser, disk: Disk): Promise<string[]> {
  return showModal<string[]>(
    { className: 'dialog chooser', ariaLabel: chooser.title },
    () => [],
    (answer) => chooserContent(chooser, disk, answer),
  )
}

export const showOpenDialog: (dialog: OpenDialog, disk: Disk) => Promise<string[]> = showChooser

export async function showSaveDialog(dialog: SaveDialog, disk: Disk): Promise<string | undefined> {
  // Splits the suggested path into the folder to start in and the name to offer; the file itself
  // need not exist.
  const { parent, name } = await disk.find('~', dialog.path)
  // Cancelling gives an empty list, which makes `path` undefined.
  const [path] = await showChooser({ ...dialog, pick: 'save', startAt: parent, name }, disk)
  return path
}
