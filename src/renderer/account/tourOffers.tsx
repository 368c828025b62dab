import { Button } from '../design/Button'
import { Check } from '../design/fields'
import { useGetRoot, useRoot } from '../root/useRoot'
import { startAppTour, tourAfterSignIn, tourOf } from '../tour/state'

const TOUR_OFFER_TEXT =
  'A walk around the app, a few minutes long, pointing at each part as you go: each area along the top and what is under it, then your book, the page, the settings, and where everything else lives.'

export function SignInTourBox() {
  const wanted = useRoot(tourAfterSignIn)
  const { set } = useRoot(tourOf)
  return (
    <section className="card tour-offer">
      <h3 className="strong">New here? Take the tour.</h3>
      <p className="note">{TOUR_OFFER_TEXT}</p>
      <Check checked={wanted} onChange={(afterSignIn) => set({ afterSignIn })}>
        Show me around once I’m signed in
      </Check>
    </section>
  )
}

export function ProfileTourBox() {
  const root = useGetRoot()
  return (
    <section className="card tour-offer">
      <h3 className="strong">The tour</h3>
      <p className="note">{TOUR_OFFER_TEXT}</p>
      <Button onClick={() => startAppTour(root())}>Take the Tour</Button>
    </section>
  )
}
