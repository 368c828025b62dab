/*
 * Shows a row of titles and opens the menu of one of them at a time. The variable open holds that
 * title and the function that takes its menu away. Moving to another title goes through show,
 * which closes the old menu without reporting anything. When a menu ends by itself, or its title
 * is pressed again, leave runs: it puts in the menus that were waiting, then calls onLeave and, if
 * an item was chosen, choose.
 */
import type { MenuEntryView, MenuView } from '../../frameView'
import { takeKeysOfPage } from '../waitingKeys'
import { el, neighbour } from './dom'
import { openMenu } from './menu'

export interface MenuBar {
  element: HTMLElement
  setMenus(menus: MenuView[]): void
  /** Opens the menu that begins with the letter, or the first. Returns whether there is one. */
  focus(letter?: string): boolean
}

interface Title {
  menu: MenuEntryView
  element: HTMLButtonElement
}

/** `onLeave` comes before `choose`, so that the command finds the focus where the author left it. */
export function menuBar(choose: (key: string) => void, onLeave: () => void): MenuBar {
  const element = el('div', { className: 'menu-bar', role: 'menubar', ariaLabel: 'Application menu' })
  let titles: Title[] = []
  let open: { title: Title; remove(): void } | undefined
  /** Menus that came while one was open: nothing should move under the pointer. */
  let waiting: MenuView[] | undefined

  function close() {
    if (!open) return
    open.remove()
    open.title.element.ariaExpanded = 'false'
    open = undefined
  }

  function leave(key?: string) {
    // Has to come first: while open is set, setMenus would only put the menus back into waiting.
    // After a menu that ended by itself, remove runs a second time here and finds nothing left to
    // take away.
    close()
    if (waiting) setMenus(waiting)
    onLeave()
    if (key !== undefined) choose(key)
  }

  function show(title: Title | undefined, startOnFirst: boolean) {
    if (!title) return
    close()
    const { left, bottom } = title.element.getBoundingClientRect()
    title.element.ariaExpanded = 'true'
    const remove = openMenu(
      title.menu.submenu ?? [],
      { x: left, y: bottom },
      {
        label: title.menu.label,
        startOnFirst,
        onSideways: (step) => show(neighbour(titles, title, step), true),
        onEnd: leave,
      },
    )
    open = { title, remove }
  }

  function titleOf(menu: MenuEntryView): Title {
    const title = {
      menu,
      element: el(
        'button',
        { role: 'menuitem', tabIndex: -1, ariaHasPopup: 'menu', ariaExpanded: 'false' },
        menu.label,
      ),
    }
    title.element.onpointerdown = (event) => {
      // The menu opened below takes the focus, and the press would otherwise move it away again.
      event.preventDefault()
      if (open?.title === title) leave()
      else show(title, false)
    }
    title.element.onpointermove = () => {
      if (open && open.title !== title) show(title, false)
    }
    return title
  }

  function setMenus(menus: MenuView[]) {
    waiting = open ? menus : undefined
    if (open) return
    titles = menus.filter((menu) => menu !== 'separator').map(titleOf)
    element.replaceChildren(...titles.map((title) => title.element))
  }

  function focus(letter = ''): boolean {
    // Every label starts with the empty string, so without a letter this finds the first title.
    const named = titles.find(({ menu }) => menu.label.toLowerCase().startsWith(letter.toLowerCase()))
    show(named, true)
    if (named) takeKeysOfPage()
    return named !== undefined
  }

  return { element, setMenus, focus }
}
