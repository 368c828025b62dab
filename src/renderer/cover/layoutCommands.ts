// The commands that give the cover a whole layout: themes, colour schemes, the author's templates and earlier covers.
import { shelfOf } from '../../shared/book/shelves'
import type { KeptCover } from '../../shared/channels/cover'
import { turnedFromBarcode } from '../../shared/cover/barcode'
import { cleanDesign } from '../../shared/cover/cleanDesign'
import { coverForLanguage } from '../../shared/cover/coverLanguage'
import { type CoverDesign, SERIES_PHOTO } from '../../shared/cover/design'
import { lookName, seriesLookKey } from '../../shared/cover/lookName'
import { type CoverPicture, photoLayerOf, photoPanels } from '../../shared/cover/photos'
import { COVER_SCHEMES, changeScheme, schemeOfDesign } from '../../shared/cover/schemes'
import { fromLook } from '../../shared/cover/seriesLooks'
import { COVER_THEMES, type CoverTheme, coverFontsOf, isCoverTheme, themeDesign } from '../../shared/cover/themes'
import { refuse } from '../../shared/errors'
import { listText } from '../../shared/values'
import { type Designer, type DesignerState, designOf, type Look, sizeOf } from './designer'
import { layoutPicture } from './pictureCommands'

/**
 * The opening sentence of the question in `askToReplace`, by shelf. It tells the author why the
 * change is worth a second thought.
 */
const SHELF_SAYS = {
  draft: 'This cover is laid out already.',
  proof: 'This book is a proof.',
  completed: 'This book is published.',
  archived: 'This book is archived.',
}
const COPY_IS_KEPT =
  'A copy of the cover as it is now is kept first, under Earlier covers; Restore there puts it back, and so does the undo arrow.'

/** What a design's `template` says when it came from this one of the author's. */
export const lookMark = (key: string) => `look:${key}`

/** From 1; 0 for what is no built-in theme. */
export const themeNumber = (id: unknown) => COVER_THEMES.findIndex((theme) => theme.id === id) + 1

export function schemeInForce({ design, chosenScheme }: DesignerState): string {
  // The design's own colours come first. The scheme chosen last counts when there is no design
  // yet, or when its colours belong to no scheme.
  return (design && schemeOfDesign(design)) ?? chosenScheme
}

export function isSuggested({ meta }: DesignerState, look: Look): boolean {
  const series = seriesLookKey(meta.seriesName)
  // A template without `forSeries` is matched by its name, while an empty `forSeries` stays empty
  // under `??` and so matches nothing. The test for an empty series keeps a book outside any
  // series from matching those templates.
  return series !== '' && seriesLookKey(look.forSeries ?? look.name) === series
}

export function startingDesign(state: DesignerState, theme: CoverTheme, picture?: CoverPicture): CoverDesign {
  const { style, pageSetup } = state.project
  // The page count may not be known yet, and 200 then stands in for it. The finished design is
  // cleaned, and the uncleaned one is used if cleaning returns nothing.
  const design = themeDesign({
    theme,
    scheme: schemeInForce(state),
    fonts: coverFontsOf(style, pageSetup),
    pages: state.pageCount ?? 200,
    size: sizeOf(state),
    picture,
  })
  // The themes are made for words that read from the left, in faces without Hebrew letters.
  return coverForLanguage(cleanDesign(design) ?? design, 'en', state.meta.language)
}

/** The design that this cover was laid out from, as it would be made now. */
export function templateDesign(state: DesignerState): CoverDesign | undefined {
  // `template` holds either a theme's id or the mark that `lookMark` makes. A theme is built anew
  // from the present state, without a picture; a template of the author's is looked up among those
  // loaded. The result is undefined when that template is gone or has no design.
  const { template } = designOf(state)
  if (isCoverTheme(template)) return startingDesign(state, template)
  return state.looks.find((look) => lookMark(look.key) === template)?.design
}

export function startFromTheme(designer: Designer, theme: CoverTheme): Promise<void> {
  return designer.runTask('theme', async () => {
    // The picture is awaited before `designer.state` is read, so the design is built from the
    // state as it is after the wait.
    const picture = await layoutPicture(designer)
    designer.commit(startingDesign(designer.state, theme, picture), false)
  })
}

export function startFromLook(designer: Designer, key: string): Promise<void> {
  designer.set({ chosenLook: key })
  return designer.runTask('series', async () => {
    const design = await designer.api.coverUseSeriesLook(key, await layoutPicture(designer))
    // The mark replaces whatever `template` the stored design carries, so `templateDesign` can
    // later find the template this cover came from.
    designer.commit({ ...design, template: lookMark(key) }, false)
  })
}

/**
 * A locked cover gives false at once and no question is shown. Callers await the result, so a
 * plain false and an answered promise work alike.
 */
function askToReplace(designer: Designer, title: string, says: string, yes: string): Promise<boolean> | false {
  const shelf = SHELF_SAYS[shelfOf(designer.state.project.shelf)]
  return !designer.stoppedByLock() && designer.ask(title, `${shelf} ${says} ${COPY_IS_KEPT}`, yes)
}

function replaceDesign(designer: Designer, design: CoverDesign): void {
  // The selected id belongs to the old design and may name no layer in the new one, so the
  // selection is cleared before the commit.
  designer.select(null)
  designer.commit(design)
}

export async function layOutAgain(designer: Designer, { id, label }: (typeof COVER_THEMES)[number]): Promise<void> {
  const says = `The theme “${label}” takes the place of its design: boxes move and change, keeping the words that follow Book Details and your photo; the lines of your own words start afresh.`
  if (!(await askToReplace(designer, 'Lay the cover out again?', says, 'Lay It Out Again'))) return
  await designer.runTask('theme', async () => {
    const picture = await layoutPicture(designer)
    // The copy has to be made before `replaceDesign`, while the old cover is still the current
    // one; the question promised the author that it would be there.
    await designer.keepCoverCopy(`before the theme ${label}`)
    // Read after both waits, so anything that changed in the meantime is part of what is laid out
    // again.
    const { design, state } = designer
    // The old design goes to `fromLook` as the source of this book's words. Boxes of the author's
    // own words are taken out first, which is how those lines start afresh while the ones from
    // Book Details carry on.
    const layers = design.layers.filter((layer) => layer.kind !== 'text' || layer.source !== 'custom')
    const laid = fromLook(startingDesign(state, id, picture), design, picture, { ...design, layers })
    // A theme is laid out bound on the left.
    replaceDesign(designer, turnedFromBarcode(laid, sizeOf(state), state.meta))
    designer.say(
      'themes',
      `The cover is laid out again as “${label}”. Its boxes follow Book Details; the lines of your own words start afresh, and the cover as it was is under Earlier covers (the undo arrow puts it back too).`,
    )
  })
}

/**
 * Compares what is seen: the two grounds and the layers in their order. Ids are blanked, as the
 * same box can have another id in another design, and `fitted` is set to undefined, which JSON
 * leaves out, so a measured size makes no difference. The template mark and the page count are not
 * compared.
 */
function looksAlike(...designs: [CoverDesign, CoverDesign]): boolean {
  const [a, b] = designs.map((design) => {
    const { background, backColor, layers } = cleanDesign(design) ?? design
    return JSON.stringify([background, backColor, layers.map((layer) => ({ ...layer, id: '', fitted: undefined }))])
  })
  return a === b
}

export async function applyLook(designer: Designer, { key, name, design: stored }: Look): Promise<void> {
  const says = `The template “${name}” takes the place of its design: boxes move and change, keeping this book’s own words and photo.`
  if (!(await askToReplace(designer, 'Replace this cover’s design?', says, 'Use the Template'))) return
  designer.set({ chosenLook: key })
  await designer.runTask('series', async () => {
    const picture = await layoutPicture(designer)
    const current = designer.design
    // The present design is sent along, which `startFromLook` doesn't do, so that this book's own
    // words can be kept. The mark is added before the comparison but has no part in it.
    const design = { ...(await designer.api.coverUseSeriesLook(key, picture, current)), template: lookMark(key) }
    // Said only when the book has no picture while the stored template has a place for one.
    const emptyPlace =
      !picture && stored?.layers.some((layer) => layer.kind === 'image' && layer.file === SERIES_PHOTO)
        ? ' This book has no front picture of its own, so the template’s front picture place is empty: Background photo adds one.'
        : ''
    // Tested before the copy is made, so applying a template that changes nothing adds no entry to
    // Earlier covers. The template still counts as the chosen one, as that was set above.
    if (looksAlike(design, current))
      return designer.say(
        'templates',
        `This cover already has the design of the template “${name}”, so nothing changed. A template carries the colors, boxes, borders, lines and pictures of its design, never the front picture, which is each book’s own.${emptyPlace}`,
      )

    await designer.keepCoverCopy(`before the template ${name}`)
    replaceDesign(designer, design)
    // `fill` has to be exactly false, meaning a front picture in a box of its own. A cover with no
    // front photo gets the second sentence, and the note on the empty place goes before both.
    const advice =
      photoLayerOf(current)?.fill === false
        ? ' If its front picture has the title in it, choose the plain photo under Background photo.'
        : ' Background photo sets this book’s own front photo.'
    designer.say(
      'templates',
      `This cover now has the template “${name}”, with this book’s own words. The undo arrow puts it back as it was, and so does Earlier covers.${emptyPlace || advice}`,
    )
  })
}

export function chooseScheme(designer: Designer, id: string): void {
  const label = COVER_SCHEMES.find((scheme) => scheme.id === id)?.label
  // Stored even without a design, so a cover that is started later takes this scheme through
  // `schemeInForce`.
  designer.set({ chosenScheme: id, notice: null })
  // Taken before the commit on purpose: the test further down asks whether the old colours
  // belonged to a scheme, and after the commit the answer would be about the new ones.
  const { design } = designer.state
  if (!design || !designer.commit(changeScheme(design, id))) return
  const panels = listText(photoPanels(design))
  // Empty when no photo covers a panel, so it adds nothing to either message. A cover that goes
  // from one scheme to another with no photo in the way gets no message, as the change can be
  // seen.
  const covered =
    panels &&
    ` A picture covers the ${panels}, so the scheme’s color is not seen there: remove the picture under Photo, or hide it in Layers, to see it.`
  if (!schemeOfDesign(design))
    designer.say(
      'themes',
      `This cover was in colors of its own, none of them a scheme’s, so the whole of it takes ${label}: the ground, the words, the borders and the lines (words set to Auto still follow the ground). The undo arrow puts its colors back.${covered}`,
    )
  else if (covered) designer.say('themes', `The cover is in ${label}.${covered}`)
}

/** Runs a change of the author's templates, reloads them, and says what `change` returns. */
function changeLooks(designer: Designer, change: () => Promise<string>, thenClose = true): Promise<void> {
  return designer.runTask('series', async () => {
    // If `change` fails, the later steps are skipped: the dialog is not closed from here and no
    // success is announced. The reload comes before the message, so the list already shows what
    // the message says.
    const text = await change()
    if (thenClose) designer.set({ dialog: null })
    await designer.reloadLooks()
    designer.say('templates', text)
  })
}

/** The stored template remembers the built-in theme that lies under it. */
async function storeLook(designer: Designer, name: string, series: string): Promise<void> {
  const { design } = designer
  // A cover that came from one of the author's templates has a mark, not a theme, as its
  // `template`. The lookup goes through that template to the theme it was stored with, so the new
  // one names the theme directly and doesn't depend on the older template. If no theme is found,
  // the design is stored as it stands.
  const theme = templateDesign(designer.state)?.template
  await designer.api.coverSaveSeriesLook(name, isCoverTheme(theme) ? { ...design, template: theme } : design, series)
  // Only after the save has succeeded, or the cover would point to a template that doesn't exist.
  designer.update({ template: lookMark(seriesLookKey(name)) }, false)
}

export function hasLookNamed({ looks }: DesignerState, name: string): boolean {
  // Keys are compared, not names, so two spellings with the same key count as one template.
  return looks.some((look) => look.key === seriesLookKey(name))
}

/** `series` is empty when the template is not to be suggested. */
export function saveLook(designer: Designer, typed: string, series: string): Promise<void> {
  const name = lookName(typed)
  // Looked up before the save; once the list is reloaded the name would be found every time.
  const replaced = hasLookNamed(designer.state, name) ? ' (the template of that name before is replaced)' : ''
  return changeLooks(designer, async () => {
    await storeLook(designer, name, series)
    designer.set({ chosenLook: seriesLookKey(name) })
    const suggested = series && `, suggested for “${series}”`
    return `This cover’s design is saved as the template “${name}”${suggested}. Any book can use it from Templates${replaced}.`
  })
}

export async function renameLook(designer: Designer, look: Look, typed: string): Promise<void> {
  const name = lookName(typed)
  const key = seriesLookKey(name)
  // An empty name or an unchanged one ends here without a message.
  if (!name || name === look.name) return
  await changeLooks(designer, async () => {
    // An equal key means that only the spelling changes. The template would then find itself under
    // the new name, so that case must not be refused.
    if (key !== look.key && hasLookNamed(designer.state, name))
      refuse(`A template is already called “${name}”. Choose another name.`)
    await designer.root().api.coverRenameSeriesLook(look.name, name)
    // The open cover's mark holds the old key, and `templateDesign` would no longer find its
    // template. Covers that came from elsewhere keep their mark.
    if (designer.design.template === lookMark(look.key)) designer.update({ template: lookMark(key) }, false)
    return `The template “${look.name}” is now called “${name}”.`
  })
}

export function suggestLook(designer: Designer, { name }: Look, series: string): Promise<void> {
  const suggest = async () => {
    // An empty series takes the suggestion away. The last argument below is false, so the dialog
    // stays open after the change.
    await designer.root().api.coverSuggestSeriesLook(name, series)
    return series
      ? `“${name}” is suggested for the series “${series}”: it is listed first on that series’ books.`
      : `“${name}” is no longer suggested for a series.`
  }
  return changeLooks(designer, suggest, false)
}

const BOOKS_KEEP_THEIRS = 'Books whose covers came from it keep their covers as they are.'

export async function replaceLook(designer: Designer, { name, forSeries = '' }: Look): Promise<void> {
  const says = `The template “${name}” takes the design of this cover as it is now, boxes and all. ${BOOKS_KEEP_THEIRS}`
  if (!(await designer.ask('Replace this template?', says, 'Replace'))) return
  await changeLooks(designer, async () => {
    // The same name gives the same key, so the save takes the place of the old template, and its
    // series is passed on. The open cover is marked as coming from it as well.
    await storeLook(designer, name, forSeries)
    return `The template “${name}” now has this cover’s design.`
  })
}

export async function removeLook(designer: Designer, { name, key }: Look): Promise<void> {
  const says = `The template “${name}” and its pictures are taken off this computer. ${BOOKS_KEEP_THEIRS}`
  if (!(await designer.ask('Remove this template?', says, 'Remove'))) return
  await changeLooks(designer, async () => {
    await designer.root().api.coverRemoveSeriesLook(key)
    return `The template “${name}” is removed.`
  })
}

export function keptTime({ at }: KeptCover): string {
  return new Date(at).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })
}

export async function restoreCopy(designer: Designer, copy: KeptCover): Promise<void> {
  const says = `The cover as it was on ${keptTime(copy)} takes the place of the one on screen. A copy of the cover as it is now is kept first, here in the list.`
  // The lock is tested first, so a locked cover never gets the question.
  if (designer.stoppedByLock() || !(await designer.ask('Put back an earlier cover?', says, 'Restore'))) return
  await designer.runTask('restore', async () => {
    // `coverRestore` is given only the id of the copy, not the design on screen, so waiting edits
    // are flushed first or the copy of the present cover could lack them. The list is reloaded
    // afterwards to show that copy.
    await designer.flush()
    replaceDesign(designer, await designer.api.coverRestore(copy.id))
    await designer.reloadKeptCopies()
    designer.say(
      'earlier',
      'The earlier cover is back. The one before it is kept in this list, and the undo arrow puts it back too.',
    )
  })
}
