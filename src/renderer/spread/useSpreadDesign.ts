// The open page's spread as the canvas and the panel show and change it. The page's editor stays its only owner, so
// every change is saved and undone like typing.
import { closeHistory } from '@tiptap/pm/history'
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { inFolder } from '../../shared/book/folders'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import {
  MAX_SPREAD_LAYERS,
  MAX_SPREAD_PARAGRAPH,
  pictureFiles,
  type SpreadDesign,
  type SpreadPicture,
  type SpreadPlace,
  unplacedParagraphs,
  withRatios,
} from '../../shared/spread/design'
import { addPictureLayer, addTextLayer, layerOf, updateSpreadLayer } from '../../shared/spread/edits'
import { bookFieldValues } from '../editor/bookFieldValues'
import {
  defaultSpreadFromPage,
  defaultSpreadOf,
  paragraphTexts,
  type SpreadBookInfo,
  spreadDesignBlock,
  spreadWritten,
  writeSpreadIntoPage,
} from '../editor/pageSpread'
import { pictureSize } from '../editor/pictureAddresses'
import type { Root } from '../root/store'
import { useEditorValue } from '../root/useEditorValue'
import { useGetRoot, useRoot } from '../root/useRoot'
import { openPageInfo, spreadsOf } from './state'

type GetRoot = () => Root
type Picture = Pick<SpreadPicture, 'file' | 'ratio'>

export type SpreadDesigner = NonNullable<ReturnType<typeof useSpreadDesign>>

/** A picture that cannot be read keeps the ratio that it has. */
async function measure(root: GetRoot, file: string): Promise<void> {
  // The shared map of ratios lives in the spreads state, keyed by the picture's path in the book.
  const { ratios, set } = spreadsOf(root())
  // A file with a ratio is not read again. One that could not be read gets no entry, so the next
  // call tries it once more.
  if (ratios.has(file)) return
  const size = await pictureSize(bookFileUrl(file))
  // The state is read anew after the wait, because other pictures may have been measured meanwhile
  // and the older map would drop them. A ratio is height over width: 1200 wide by 800 high gives
  // about 0.67.
  if (size) set({ ratios: new Map(spreadsOf(root()).ratios).set(file, size.height / size.width) })
}

function measured(root: Root, design: SpreadDesign): SpreadDesign {
  return withRatios(design, (file) => spreadsOf(root).ratios.get(file))
}

/**
 * A design stored in the document wins over the default one worked out from the page.
 * `withPicture` hands in its own `doc` and `book`, since its page may no longer be the open one.
 */
function designOf(root: Root, doc = root.editor.state.doc, book = openPageInfo(root)): SpreadDesign | undefined {
  const design = book && (spreadDesignBlock(doc) ?? defaultSpreadOf(doc, book))?.design
  return design && measured(root, design)
}

/** Runs `step`, and returns whether the same page is still open after it. */
async function onSamePage(root: GetRoot, step: () => Promise<unknown>): Promise<boolean> {
  // The token is taken before the wait and compared after it, so a page turned during `step` gives
  // false.
  const { loadedToken } = root()
  await step()
  return root().loadedToken === loadedToken
}

/**
 * Lets the author choose a picture, and changes the spread with it, though she may have turned the page meanwhile.
 * Returns whether that page is still open.
 */
function withPicture(
  root: GetRoot,
  change: (design: SpreadDesign, picture: Picture, book: SpreadBookInfo) => SpreadDesign,
): Promise<boolean> {
  // The book info and `changePage` are both taken before the file is chosen, which ties the later
  // change to the page where the author began.
  const { api, project, pageSession } = root()
  const book = openPageInfo(root())
  const changePage = pageSession.changingThisPage()
  return onSamePage(root, async () => {
    const name = project && book && (await api.forBook(project.folder).importImage('illustrations'))
    // Without a project, an open page or a chosen file nothing changes, yet the promise still
    // tells whether the page stayed open.
    if (!name) return
    const file = inFolder(project.folders.illustrations, name)
    await measure(root, file)
    // A picture without a measured ratio starts as a square.
    const picture = { file, ratio: spreadsOf(root()).ratios.get(file) ?? 1 }
    await changePage((page) => {
      // The design comes from the page as it is now, so what was edited while the author chose a
      // file is kept. `closeHistory` makes the picture an undo step apart from the typing before
      // it.
      const design = designOf(root(), page.doc, book)
      const written = design && spreadWritten(page, change(design, picture, book), book)
      return written && closeHistory(written)
    })
  })
}

function add(root: Root, book: SpreadBookInfo, { id, design }: { id: string; design: SpreadDesign }): void {
  // The new box is chosen only if the write succeeded, so the choice does not point to a box that
  // was not written.
  if (writeSpreadIntoPage(root.editor, design, book, true)) spreadsOf(root).set({ chosenBox: id })
}

/** Tells the author when there is none. */
function hasRoom(root: Root): boolean {
  const full = designOf(root)?.layers.length === MAX_SPREAD_LAYERS
  if (full) root.showRefusal(`A spread holds at most ${MAX_SPREAD_LAYERS} boxes. Remove one to add another.`)
  return !full
}

export async function addPicture(root: GetRoot, panel?: SpreadPlace): Promise<void> {
  if (!hasRoom(root())) return
  // Stays null unless the change ran, so a cancelled choice leaves the chosen box alone. The id is
  // also of no use once another page is open.
  let added: string | null = null
  const stayed = await withPicture(root, (before, picture, book) => {
    const { id, design } = addPictureLayer(before, picture, book, panel)
    added = id
    return design
  })
  if (stayed && added) spreadsOf(root()).set({ chosenBox: added })
}

/** For a page that is marked to print as single pages. */
export async function layOutAsSpread(root: GetRoot): Promise<void> {
  const book = openPageInfo(root())
  if (!book) return
  // Called twice: first to learn which pictures need measuring, then after the wait, to take in
  // what was typed meanwhile.
  const made = () => defaultSpreadFromPage(root().editor.state.doc, book)?.design
  const files = pictureFiles(made()?.layers ?? [])
  const design = (await onSamePage(root, () => Promise.all(files.map((file) => measure(root, file))))) && made()
  // The page is checked again at the end, because a stored design found there must not be replaced
  // by the default one.
  if (design && !spreadDesignBlock(root().editor.state.doc))
    writeSpreadIntoPage(root().editor, measured(root(), design), book, true)
}

/** Nothing while the page has no spread. */
export function useSpreadDesign() {
  const root = useGetRoot()
  const doc = useEditorValue((state) => state.doc)
  const book = useRoot(openPageInfo)
  const canEdit = useRoot(({ takesInput }) => takesInput)
  const { chosenBox, ratios, set } = useRoot(spreadsOf)
  const { values } = useSyncExternalStore(bookFieldValues.subscribe, bookFieldValues.get)
  // `designOf` reads through `root()`, so `doc`, `book` and `ratios` stand in the list only to
  // have the design worked out again when they change.
  const design = useMemo(() => designOf(root()), [root, doc, book, ratios])

  useEffect(() => {
    // A new ratio gives a new design and runs this effect again. That comes to an end, since
    // `measure` returns early for measured files and sets nothing for unreadable ones.
    for (const file of pictureFiles(design?.layers ?? [])) void measure(root, file)
  }, [root, design])

  // Must stay below the hooks, which React needs in the same order on every render.
  if (!book || !design) return undefined
  const paras = paragraphTexts(doc.children, values)
  const choose = (id: string | null) => set({ chosenBox: id })
  /** See `writeSpreadIntoPage` for `ownStep`. */
  const commit = (next: SpreadDesign, ownStep = true) => void writeSpreadIntoPage(root().editor, next, book, ownStep)

  return {
    design,
    book,
    paras,
    canEdit,
    chosen: layerOf(design, chosenBox),
    unplaced: unplacedParagraphs(design, paras.length, true),
    choose,
    commit,
    addWords(para: number) {
      // The paragraph limit is tested before the room for boxes, so at most one refusal is shown.
      // The paragraph whose number equals the limit still passes.
      if (para > MAX_SPREAD_PARAGRAPH)
        root().showRefusal(
          `A spread shows only the first ${MAX_SPREAD_PARAGRAPH} paragraphs of its page. Move the others to another page in Writing.`,
        )
      else if (hasRoom(root())) add(root(), book, addTextLayer(design, para, book))
    },
    addPicture: (panel?: SpreadPlace) => addPicture(root, panel),
    // Needs no `hasRoom`, as no box is added. The `design` here is the one `withPicture` reads at
    // the time of the change, not the one in this render.
    replacePicture: (id: string) => withPicture(root, (design, picture) => updateSpreadLayer(design, id, picture)),
  }
}
