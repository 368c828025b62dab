// A book's photos are copied for print while the author writes, so that its first proof need not wait for them.

import { PAGES_AT_ONCE, readPageText } from '../../core/book/pages/pageStore'
import { sizeClass } from '../../shared/book/markup'
import { assetUrl } from '../../shared/book/pictures/assetUrl'
import { bookPath } from '../../shared/book/pictures/bookPath'
import type { ProjectRecord } from '../../shared/book/project'
import { namedPictures } from '../../shared/draft/pictures'
import { mapFew } from '../../shared/queue'
import { picturesOfDesign, readsAsSpread } from '../../shared/spread/spreadText'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { assetHandler } from '../shell/assetScheme'
import { copyPicturesAhead } from './photoCopies'

/** Once the book has opened and its words are counted. */
const FIRST_LOOK_MS = 20_000
/** For pictures that have come in meanwhile. */
const LOOK_AGAIN_MS = 5 * 60_000

const FILLING_PICTURE = /<img [^<>]*data-size="page"[^<>]*>/g

/** The page's pictures as its printed page names them: by their place there, `photoCopies.ts` tells their size. */
function picturesHtml(text: string, { folders, meta }: ProjectRecord): string {
  const { illus, images } = namedPictures(text)
  const illustration = (file: string) => assetUrl(bookPath(folders.illustrations, file))
  const image = (src: string) => assetUrl(bookPath(folders.chapters, src))
  if (readsAsSpread(text, meta)) {
    const shown = [...illus.map(illustration), ...images.map(image), ...picturesOfDesign(text).map(assetUrl)]
    return shown.map((url) => `&quot;${url}&quot;`).join(' ')
  }
  const filling = new Set(namedPictures((text.match(FILLING_PICTURE) ?? []).join('')).images)
  const picture = (url: string, size: string) => `<img class="${sizeClass(size)}" src="${url}"/>`
  return [
    ...illus.map((file) => picture(illustration(file), 'full')),
    ...images.map((src) => picture(image(src), filling.has(src) ? 'page' : 'full')),
  ].join('')
}

async function copyPicturesOf(book: ProjectRecord, host: Host, signal: AbortSignal) {
  const { folder, chapters, pageSetup } = book
  const printed = chapters.filter((page) => !page.leftOut)
  const htmlOf = async (file: string) => picturesHtml(await readPageText(folder, file).catch(() => ''), book)
  const html = (await mapFew(printed, PAGES_AT_ONCE, ({ file }) => htmlOf(file))).join('')
  const serve = assetHandler(() => folder)
  await copyPicturesAhead({ html, css: '', pageSetup }, serve, host, signal)
}

export function registerCopyAhead(host: Host): void {
  let timer: NodeJS.Timeout | undefined
  let untilChanged = new AbortController()

  function lookIn(wait: number, { signal } = untilChanged): void {
    timer = setTimeout(async () => {
      const book = host.book.get()
      if (book) await copyPicturesOf(book, host, signal).catch(logFailure)
      if (!signal.aborted) lookIn(LOOK_AGAIN_MS)
    }, wait).unref()
  }

  function stop(): void {
    untilChanged.abort()
    untilChanged = new AbortController()
    clearTimeout(timer)
  }

  host.book.onChange((book) => {
    stop()
    if (book) lookIn(FIRST_LOOK_MS)
  })
  // Or the next picture would start the browser again that is just being closed.
  host.window.onClosed(stop)
}
