/*
 * Drives the desktop shell as a user and a page would, in a real browser. `openPage` builds an app
 * around a bit of HTML and opens it: `user.page` is the app's own page, and `user.frame` is the
 * surrounding one, which holds menus, boxes and file dialogs. Requests and events cross between
 * page and shell over the `api` bridge, which the tests watch with mock handlers. Other tests go
 * to the hidden pages, the picture tools or the bare browser directly. Where a test claims that
 * nothing gets out, it runs a local server and checks that it is not reached.
 */
import { createSocket } from 'node:dgram'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { launchBrowser } from '../../src/desktop/chromium/browser'
import { LARGEST_RESOURCE, type WindowOptions } from '../../src/desktop/port'
import { refuse } from '../../src/shared/errors'
import { axeFaults } from '../support/axe'
import { buildWithPage } from '../support/builtApp'
import { freePort } from '../support/drivenWindow'
import { realHiddenPages, realShell } from '../support/realShell'
import { tempFolder } from '../support/tempFolder'

/**
 * Its natural width of 7 tells a loaded picture from a failed one, which has 0.
 */
const SQUARE = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>'
/**
 * The path is relative, so the tests have to be started from the folder that holds node_modules.
 */
const FONT = readFileSync('node_modules/@fontsource-variable/eb-garamond/files/eb-garamond-latin-wght-normal.woff2')
const FONT_CSS = '@font-face { font-family: Own; src: url("book-font://font/own%20one.woff2") }'
/**
 * Answers the one address that `FONT_CSS` asks for, with the space still encoded, and 404 for all
 * others.
 */
const fonts = (address: string) =>
  address === 'book-font://font/own%20one.woff2' ? { status: 200, body: FONT } : { status: 404 }

/** The bridge as the tests use it: any channel with any arguments. */
declare const api: Record<string, (...args: unknown[]) => Promise<unknown>>

/**
 * The default input takes the focus by itself, which the tests of keys, focus and pasting build
 * on.
 */
async function openPage(options: Partial<WindowOptions> = {}, html = '<input autofocus>') {
  const { shell, open } = await realShell(buildWithPage(html))
  return { shell, open, ...(await open(options)) }
}

test('the bridge carries plain data both ways, in order, and failures as their sentence', async () => {
  const onMessage = vi.fn()
  // Echoes the arguments of `readChapter` and refuses every other request, so one handler serves
  // both the round trip and the failure.
  const onRequest = (channel: string, args: unknown[]) =>
    channel === 'read-chapter' ? args : refuse('No book is open.')
  const { window, user } = await openPage({ onRequest, onMessage, arguments: ['--folvane-manages-houses'] })

  // Values that plain JSON would drop or change, such as `undefined`, bytes and NaN, together with
  // a lone surrogate that UTF-8 cannot hold. `toStrictEqual` also notices if the key `none` gets
  // lost.
  const data = [undefined, null, { bytes: new Uint8Array([0, 255]), none: undefined }, '~u “😀”\0\ud800', Number.NaN]
  expect(await user.page.evaluate((data) => api.readChapter!(...data), data)).toStrictEqual(data)
  expect(await user.page.evaluate(() => api.countPages!().catch((error) => error.message))).toBe('No book is open.')
  expect(await user.page.evaluate(() => api.managesHouses)).toBe(true)

  await user.page.evaluate(() => {
    // This first listener would report "removed". It is taken off after the second is added, which
    // shows that removing one leaves the other in place.
    const remove = api.onMenu!(() => api.openSite!('removed')) as unknown as () => void
    api.onMenu!((command: string) => api.openSite!(command))
    remove()
  })
  const commands = Array.from({ length: 200 }, (_, n) => String(n))
  // The events are sent without waiting in between, and the whole list is compared, so a lost,
  // doubled or swapped one fails the test.
  for (const command of commands) window.send('menu', command)
  await expect.poll(() => onMessage.mock.calls).toEqual(commands.map((command) => ['open-site', [command]]))
})

test('a long text crosses the bridge in pieces, whole', async () => {
  const { user } = await openPage({ onRequest: (_, [text]) => text })
  const same = await user.page.evaluate(async () => {
    // Nine characters 500,000 times make 4.5 million. The comparison happens in the page, so only
    // a boolean has to come back to the test.
    const text = 'one word '.repeat(5e5)
    return (await api.readChapter!(text)) === text
  })
  expect(same).toBe(true)
})

test('a page reaches no network, no other address, no new window and no permission', async () => {
  const reached = vi.fn()
  const port = await freePort()
  // The connection event comes with the bare TCP connection, so even an attempt that never becomes
  // a request is counted.
  const server = createServer().on('connection', reached).listen(port, '127.0.0.1')
  onTestFinished(() => void server.close())
  const onLink = vi.fn()
  const { user } = await openPage({ onLink }, '<a href="https://example.com/a" target="_blank">out</a>')

  const outcomes = await user.page.evaluate(async (port) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}`)
    const permission = async (name: string) => (await navigator.permissions.query({ name } as never)).state
    // The results stand in the order of the expected list below. The fetch uses no-cors, as
    // otherwise a server that was reached could still look like a failure for want of CORS
    // headers. The encoded slash in the third address tries to climb out of the served folder.
    return [
      await new Promise((tell) => Object.assign(socket, { onopen: () => tell('open'), onerror: () => tell('failed') })),
      await fetch(`http://127.0.0.1:${port}`, { mode: 'no-cors' }).catch(() => 'failed'),
      await fetch('/..%2Fmain.cjs').then((response) => response.status),
      ...(await Promise.all(['geolocation', 'clipboard-read', 'clipboard-write'].map(permission))),
      window.open('https://example.com/b'),
      Object.getOwnPropertyNames(window).filter((name) => /^(to(Shell|Application)|shell)/.test(name)),
    ]
  }, port)
  expect(outcomes).toEqual(['failed', 'failed', 403, 'denied', 'denied', 'granted', null, []])

  // Each address is tried on the page itself and on the top window, where a thrown error is
  // swallowed. The click that follows works only if the page is still there.
  for (const address of ['https://example.com/', 'about:blank', '/renderer/proof/index.html'])
    await user.page.evaluate(`location.href = '${address}'; try { top.location = '${address}' } catch {}`)
  await user.page.click('a')
  // Only the opened window and the clicked link are reported, in that order. The attempts to
  // navigate are not passed on as links.
  await expect.poll(() => onLink.mock.calls).toEqual([['https://example.com/b'], ['https://example.com/a']])
  expect(user.frame.context().pages()).toHaveLength(1)
  expect(reached).not.toHaveBeenCalled()
})

test('the browser’s own keys are cancelled, but only after the page has seen them', async () => {
  const { user } = await openPage()
  await user.page.evaluate(() => {
    // Keeps the event itself beside its state on arrival, so that the same event can be asked
    // again once all handlers have run.
    const presses: [KeyboardEvent, boolean][] = []
    Object.assign(window, { presses })
    document.body.onkeydown = (event) => {
      if (!/^(Control|Alt)$/.test(event.key)) presses.push([event, event.defaultPrevented])
      // Even a page that stops the event must not keep the browser's keys from being cancelled.
      event.stopPropagation()
    }
  })
  await user.page.focus('input')
  // The first four would reload, open a tab or go back, and have to be cancelled. The last three
  // move, select and type in the input, and must be left alone.
  const keys = ['F5', 'Control+r', 'Control+t', 'Alt+ArrowLeft', 'Control+ArrowLeft', 'Control+a', 'x']
  for (const key of keys) await user.frame.keyboard.press(key)
  expect(await user.page.evaluate('presses.map(([event, early]) => early ? "early" : event.defaultPrevented)')).toEqual(
    [true, true, true, true, false, false, false],
  )
})

test('schemes serve pictures and fonts, and refuse what would end the pipe', async () => {
  // The huge file is the same valid picture with spaces up to one character over the limit, so its
  // size is what gets it refused.
  const folder = tempFolder({ 'a.svg': SQUARE, 'huge.svg': SQUARE.padEnd(LARGEST_RESOURCE + 1) })
  const assets = (address: string) => ({ file: join(folder, new URL(address).pathname) })
  const policy = `<meta http-equiv="Content-Security-Policy" content="img-src book-asset:; font-src 'self' book-font:">`
  const { user } = await openPage({ schemes: { 'book-asset': assets, 'book-font': fonts } }, policy)
  const widthOf = (name: string) =>
    user.page.evaluate(async (src) => {
      const picture = document.body.appendChild(Object.assign(new Image(), { src }))
      await picture.decode().catch(() => {})
      return picture.naturalWidth
    }, `book-asset://book/${name}`)

  // The good picture comes last, which shows that the scheme still answers after a refused and a
  // failed request.
  expect([await widthOf('huge.svg'), await widthOf('gone.svg'), await widthOf('a.svg')]).toEqual([0, 0, 7])

  const style = await user.page.addStyleTag({ content: 'p {}' })
  await style.evaluate((element: Element, css) => element.replaceChildren(css), FONT_CSS)
  expect(await user.page.evaluate(async () => (await document.fonts.load('9px Own'))[0]?.status)).toBe('loaded')
})

test('a box is out of the page’s reach, holds the shortcuts, and gives the focus back', async () => {
  const { shell, window, user } = await openPage()
  const run = vi.fn()
  shell.setMenu([{ label: 'File', submenu: [{ label: 'Save', shortcut: 'Mod+S', run }] }])
  await user.page.focus('input')
  const box = { kind: 'question', message: 'Sure?', buttons: ['Yes', 'No'], cancelButton: 1 } as const
  // Not awaited here, since the promise settles only when the box is answered. The buttons are
  // copied because `as const` made them read-only.
  const answer = shell.showBox({ ...box, buttons: [...box.buttons] })
  await user.box.waitFor()
  await expect(user.page.evaluate(() => parent.document.title)).rejects.toThrow(/SecurityError/)
  // The page tries to take the focus back and to fake the shortcut. Neither may work while the box
  // is open.
  await user.page.evaluate(() => {
    focus()
    document.querySelector('input')!.focus()
    dispatchEvent(new KeyboardEvent('keydown', { key: 's', ctrlKey: true }))
  })
  await expect.poll(() => user.page.evaluate(() => document.hasFocus())).toBe(false)
  await user.frame.keyboard.press('Control+s')
  // Escape answers with the `cancelButton`, so button 1, "No", is what the box returns.
  await user.frame.keyboard.press('Escape')
  expect(await answer).toEqual({ button: 1, checked: false })
  expect(run).not.toHaveBeenCalled()

  await expect.poll(() => user.page.evaluate(() => document.hasFocus())).toBe(true)
  // Typed without a click, so the letters land in the input only if the focus came back to it.
  await user.frame.keyboard.type('on')
  expect(await user.page.inputValue('input')).toBe('on')

  // This box belongs to the window, and closing the window settles it with the cancel button
  // instead of leaving its promise open.
  const unanswered = shell.showBox({ ...box, buttons: [...box.buttons] }, window)
  window.close()
  expect((await unanswered).button).toBe(1)
})

test('file dialogs answer real paths, and text reaches the clipboard', async () => {
  const { shell, user } = await openPage()
  const folder = tempFolder({ 'Drafts/one.txt': '' })
  // Neither "not" nor "there" exists, so the dialog has to fall back to Drafts, the nearest folder
  // that does, for one.txt to be found.
  const opened = shell.showOpenDialog({ title: 'Open', pick: 'file', startAt: join(folder, 'Drafts', 'not', 'there') })
  await user.frame.getByText('one.txt').dblclick()
  expect(await opened).toEqual([join(folder, 'Drafts', 'one.txt')])

  const saved = shell.showSaveDialog({ title: 'Save', path: join(folder, 'Book.pdf') })
  await user.answerFileDialog(join(folder, 'Drafts', 'Mine.pdf'))
  expect(await saved).toBe(join(folder, 'Drafts', 'Mine.pdf'))

  await shell.copyText('copied “text”')
  await user.page.press('input', 'Control+v')
  expect(await user.page.inputValue('input')).toBe('copied “text”')
})

test('a large folder is listed without laying out what is out of sight', async () => {
  const { shell, user } = await openPage()
  // The names have to be ordered by number for End to reach 300. In plain text order "Photo
  // 99.png" would be last.
  const names = Array.from({ length: 300 }, (_, n) => `Photo ${n + 1}.png`)
  const folder = tempFolder(Object.fromEntries(names.map((name) => [name, ''])))
  const opened = shell.showOpenDialog({ title: 'Open', pick: 'file', startAt: folder })
  // A click on the first file puts the focus in the list, where End and Enter then work.
  await user.frame.getByText('Photo 1.png').click()
  const last = user.frame.getByText('Photo 300.png')
  // With this option a cell counts as invisible while `content-visibility: auto` skips its layout,
  // although it is in the document.
  const isLaidOut = () => last.evaluate((cell) => cell.checkVisibility({ contentVisibilityAuto: true }))
  expect(await isLaidOut()).toBe(false)
  await user.frame.keyboard.press('End')
  await expect.poll(isLaidOut).toBe(true)
  await user.frame.keyboard.press('Enter')
  expect(await opened).toEqual([join(folder, 'Photo 300.png')])
})

test('a further window has its own size, title and messages, and a busy one holds up no other', async () => {
  const { open, user: main } = await openPage({ onRequest: () => 'main' })
  const onClosed = vi.fn()
  const { window, user } = await open({ page: 'proof', title: 'Proof', size: { width: 700, height: 550 }, onClosed })
  expect([await window.size(), await user.frame.title()]).toEqual([{ width: 700, height: 550 }, 'Proof'])
  // The proof page is given no bridge at all.
  expect(await user.page.evaluate(() => typeof api)).toBe('undefined')

  // A window asked for at 3000 × 2000 is held to 1920 × 1200.
  const large = await open({ page: 'proof', title: 'Large', size: { width: 3000, height: 2000 } })
  expect(await large.window.size()).toEqual({ width: 1920, height: 1200 })

  // The timer lets `evaluate` return before the endless loop starts. Without it the test itself
  // would hang on this line.
  await user.page.evaluate('void setTimeout(() => { for (;;); })')
  expect(await main.page.evaluate(() => api.getSettings!())).toBe('main')
  // The stuck page cannot take part in its own closing, yet the window must go and report it
  // exactly once.
  await user.close()
  await expect.poll(() => onClosed).toHaveBeenCalledOnce()
  expect(await main.page.evaluate(() => api.getSettings!())).toBe('main')
})

/**
 * The functions are globals, so that `page.call` can reach them by name. `show` gives back the
 * font's loading status, and `fail` throws a sentence that must arrive unchanged.
 */
const HIDDEN_PAGE = `<style>@page { size: 5in 8in }</style><script>
  async function show(css, text) {
    document.head.append(Object.assign(document.createElement('style'), { textContent: css }))
    document.body.textContent = await text
    return (await document.fonts.load('9px Own'))[0].status
  }
  function fail() { throw new Error('It does not fit.') }
</script>`

test('a hidden page is called and printed, and fails at once when it goes', async () => {
  const pages = realHiddenPages(buildWithPage(HIDDEN_PAGE))
  const page = await pages.open({ page: 'layout', schemes: { 'book-font': fonts } })
  expect(await page.call('show', FONT_CSS, 'Words')).toBe('loaded')
  // The anchors rule out an "Error:" before the sentence and a stack after it.
  await expect(page.call('fail')).rejects.toThrow(/^It does not fit\.$/)
  // The page's own 5 × 8 in size, at 72 points to the inch, is the box of 360 × 576.
  expect(Buffer.from(await page.printToPdf()).toString('latin1')).toMatch(/^%PDF.*\/MediaBox \[0 0 360 576\]/s)

  // The expectation is attached before `close`, so the rejection already has a handler when it
  // comes.
  const endless = expect(page.call('eval', 'new Promise(() => {})')).rejects.toThrow('The page stopped')
  await pages.close()
  await endless
  await expect(page.printToPdf()).rejects.toThrow('The page stopped')
  // Closing ends the pages that are open, not the opener: a further `open` starts afresh.
  const next = await pages.open({ page: 'layout', schemes: {} })
  expect(await next.call('parseInt', '12')).toBe(12)
})

test('pictures are measured, cropped and scaled', async () => {
  const { pictures } = realHiddenPages()
  const png = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAAD0lEQVR4nGP4z8DAwPAfAAcAAf9+CLHQAAAAAElFTkSuQmCC',
    'base64',
  )
  expect(await pictures.size(png)).toEqual({ width: 2, height: 1 })
  expect(await pictures.size(Buffer.from('no picture'))).toBeUndefined()
  const size = { width: 30, height: 20 }
  // The crop takes the right one of the two pixels and stretches it to 30 × 20. The result is
  // known as a JPEG by its first two bytes, ff d8.
  const jpeg = await pictures.toJpeg(png, { crop: { x: 1, y: 0, width: 1, height: 1 }, size, quality: 85 })
  expect([...jpeg.subarray(0, 2), await pictures.size(jpeg)]).toEqual([0xff, 0xd8, size])

  const halfSeeThrough = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAYAAAD0In+KAAAAD0lEQVR4nGNgYGD4D8QNAAWEAYB31AOXAAAAAElFTkSuQmCC',
    'base64',
  )
  // With `ifOpaque`, a picture that can be seen through comes back as empty data instead of a JPEG
  // with its transparency lost.
  const copies = [png, halfSeeThrough].map((picture) => pictures.toJpeg(picture, { size, quality: 85, ifOpaque: true }))
  expect((await Promise.all(copies)).map(({ length }) => length > 0)).toEqual([true, false])
})

test('events that are sent while a page is on its way reach it once it listens', async () => {
  const onMessage = vi.fn()
  // The bridge's own `openSite` is the listener here, so each menu event comes straight back as a
  // message.
  const { window } = await openPage({ onMessage }, '<script type="module">api.onMenu(api.openSite)</script>')
  // The reload is not awaited, so both events are sent before the new page listens. They have to
  // be kept for it, in order.
  window.reload()
  for (const command of ['first', 'second']) window.send('menu', command)
  await expect.poll(() => onMessage.mock.calls.flatMap(([, args]) => args)).toEqual(['first', 'second'])
})

test('a file of the book never runs, not even by its address in the page’s own origin', async () => {
  // Works as a script and as a worker: with a document it changes the title, without one it posts
  // a message. Either would give it away.
  const file = join(tempFolder({ 'a.js': 'self.document ? (document.title = "ran") : postMessage("ran")' }), 'a.js')
  const html = '<title>safe</title><script src="/book-asset/book/a.js"></script>'
  const { user } = await openPage({ schemes: { 'book-asset': () => ({ file }) } }, html)
  const asWorker = await user.page.evaluate(
    () =>
      new Promise((tell) =>
        Object.assign(new Worker('/book-asset/book/a.js'), {
          onmessage: () => tell('ran'),
          onerror: () => tell('safe'),
        }),
      ),
  )
  expect([await user.page.title(), asWorker]).toEqual(['safe', 'safe'])
})

test('WebRTC sends nothing', async () => {
  const reached = vi.fn()
  // Port 0 lets the system pick a free one. It is read only after the page has opened, when the
  // socket is bound.
  const server = createSocket('udp4').on('message', reached).bind(0)
  onTestFinished(() => void server.close())
  const { user } = await openPage()
  const candidates = await user.page.evaluate(async (port) => {
    const connection = new RTCPeerConnection({ iceServers: [{ urls: `stun:127.0.0.1:${port}` }] })
    // Without a channel the connection would have nothing to gather candidates for, and the test
    // would prove nothing.
    connection.createDataChannel('out')
    // The handler is set before `setLocalDescription` starts the gathering. A first event without
    // a candidate marks the end, so `undefined` means that none was found.
    const first = new Promise((tell) => (connection.onicecandidate = ({ candidate }) => tell(candidate?.candidate)))
    await connection.setLocalDescription()
    return first
  }, server.address().port)
  expect([candidates, reached.mock.calls]).toEqual([undefined, []])
})

test('the browser’s own requests, which nobody intercepts, reach nothing, and its crash dumps stay in our profile', async () => {
  const [port, profile] = [await freePort(), tempFolder()]
  const server = createServer((_, response) => response.end('reached')).listen(port, '127.0.0.1')
  onTestFinished(() => void server.close())
  // Starts the browser without the shell around it, so no handler stands between its requests and
  // the network.
  const { session, close } = await launchBrowser(profile, ['--headless'])
  onTestFinished(close)
  const { targetId } = await session.ask('Target.createTarget', { url: 'about:blank' })
  // A flattened attachment shares the existing connection, and `child` addresses the new page by
  // its session id.
  const { sessionId } = await session.ask('Target.attachToTarget', { targetId, flatten: true })
  const { errorText } = await session.child(sessionId).ask('Page.navigate', { url: `http://127.0.0.1:${port}/` })
  // The request fails at the lookup, even for a numeric address, so no connection is tried.
  expect(errorText).toBe('net::ERR_NAME_NOT_RESOLVED')
  expect(readdirSync(join(profile, 'Crash Reports'))).toContain('pending')
})

test('an open menu passes axe, and tells its shortcuts apart from its names', async () => {
  const { shell, user } = await openPage()
  shell.setMenu([{ label: 'File', submenu: [{ label: 'Save', shortcut: 'Mod+S' }] }])
  await user.frame.getByRole('menuitem', { name: 'File' }).click()
  // An exact match fails if the shortcut is part of the item's accessible name. It belongs in
  // `aria-keyshortcuts`, with Control or Meta depending on the platform.
  const save = user.frame.getByRole('menuitem', { name: 'Save', exact: true })
  expect(await save.getAttribute('aria-keyshortcuts')).toMatch(/^(Control|Meta)\+S$/)
  expect(await axeFaults(user.frame)).toEqual([])
})
