import { SignInScreen } from '../account/SignInScreen'
import { lazy } from '../design/lazy'
import { helpOf } from '../help/state'
import { HouseQuestion } from '../house/inWindow'
import { NavigationBar } from '../navigation/NavigationBar'
import { FloatingNotices } from '../notices/Notices'
import { isBlocked, needsSignIn } from '../root/account'
import { useRoot, useRootData } from '../root/useRoot'
import { tourRuns } from '../tour/state'
import { StatusBar } from '../writing/StatusBar'
import { FormattingToolbar } from '../writing/toolbar/FormattingToolbar'
import { DIALOGS } from './dialogs'
import { PageArea } from './PageArea'
import { navOf, windowNavigation } from './places'
import { RightPane } from './RightPane'
import { Sidebar } from './Sidebar'

const Tour = lazy(() => import('../tour/Tour'))
const HelpWindow = lazy(() => import('../help/HelpWindow'))

/** Only places the regions of the window. Each reads what it shows from the root itself. */
export function AppShell() {
  const blocked = useRoot(isBlocked)
  const inArea = useRoot((root) => root.area !== null)
  const accountKnown = useRoot((root) => root.accountKnown)
  const signedOut = useRoot(needsSignIn)
  const touring = useRoot(tourRuns)
  const helpOpen = useRoot((root) => helpOf(root).isOpen)
  return (
    <>
      <div className="app" inert={blocked || touring}>
        <Sidebar />
        <main className="workspace">
          <Navigation />
          {!inArea && <FormattingToolbar />}
          <PageArea />
          <StatusBar />
        </main>
        <RightPane />
      </div>
      {!accountKnown && <div className="overlay whole" aria-busy="true" />}
      {signedOut && <SignInScreen />}
      <FloatingNotices />
      <OpenDialog />
      <OpenQuestion />
      {!touring && <HouseQuestion />}
      {helpOpen && <HelpWindow />}
      {touring && <Tour navOf={navOf} />}
    </>
  )
}

function Navigation() {
  const shown = useRoot(({ project, account }) => project !== null || account.on)
  const navigation = useRootData(windowNavigation)
  return shown && <NavigationBar ref={alignSideHeads} navigation={navigation} />
}

const NAV_HEIGHT = '--side-head-height'

/** The heads of the side panes end where the navigation bar ends, also when it wraps. */
function alignSideHeads(bar: HTMLElement) {
  const app = bar.closest<HTMLElement>('.app')
  const observer = new ResizeObserver(() => {
    const height = `${bar.offsetHeight}px`
    // Setting it restyles the whole window, which is about to be painted for the first time.
    if (app && getComputedStyle(app).getPropertyValue(NAV_HEIGHT) !== height) app.style.setProperty(NAV_HEIGHT, height)
  })
  observer.observe(bar)
  return () => {
    observer.disconnect()
    app?.style.removeProperty(NAV_HEIGHT)
  }
}

function OpenDialog() {
  const Dialog = useRoot(({ dialog }) => (dialog === null ? undefined : DIALOGS[dialog]))
  const closeDialog = useRoot((root) => root.closeDialog)
  return Dialog && <Dialog onClose={closeDialog} />
}

function OpenQuestion() {
  return useRoot((root) => root.question)
}
