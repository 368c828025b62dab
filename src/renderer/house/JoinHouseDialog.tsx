/*
 * Asks whether to accept a house's invitation and sends the answer. A successful answer closes the
 * dialog; after a yes the house is also chosen and welcomed, and in both cases the house access is
 * read again. A failure keeps the dialog open with the problem shown, and a refusal over two-step
 * sign-in is explained with the way to set it up. "Later" closes it without answering.
 */
import type { HouseInvitation } from '../../shared/house/records'
import { TWO_STEP_REFUSAL } from '../../shared/house/refusals'
import { needsTwoStep } from '../../shared/house/vocabulary'
import { roleListText } from '../../shared/house/wording'
import { ACCOUNT_SITE } from '../../shared/shell/site'
import { Button } from '../design/Button'
import { ModalDialog } from '../design/ModalDialog'
import { OutsideLink } from '../design/OutsideLink'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useGetRoot, useRoot } from '../root/useRoot'
import { houseChoiceOf, reloadHouseAccess } from './state'

export default function JoinHouseDialog({ invitation, onClose }: { invitation: HouseInvitation; onClose(): void }) {
  const root = useGetRoot()
  const { house, name, roles } = invitation
  const { busy, running, problem, attempt } = useAttempt()
  // One role that needs two-step sign-in is enough to show the note, even if the others do not.
  const twoStep = roles.some(needsTwoStep)
  // This refusal is told by the wording of the problem. It then appears inside the note, with
  // instructions, and is kept out of the general `Problem` below.
  const refused = twoStep && TWO_STEP_REFUSAL.test(problem ?? '')

  // The call comes first: if it is rejected, nothing after it runs and the dialog stays open to
  // try again.
  async function answer(yes: boolean): Promise<void> {
    const taken = await root().api.houseAnswerInvite(house, yes)
    onClose()
    if (yes) {
      // Names the roles that the call returned, not those in the invitation. An empty list leaves
      // the "as" out.
      const as = taken.length > 0 ? ` as ${taken.map((role) => roleListText([role])).join(', ')}` : ''
      houseChoiceOf(root()).choose(house)
      root().showGoodNews(`You are on the ${name} team${as}. ${name} is along the top now.`)
    }
    await reloadHouseAccess(root())
  }

  return (
    <ModalDialog
      title={`Join ${name}?`}
      width={460}
      onClose={onClose}
      footer={
        <>
          <Button disabled={busy} onClick={onClose}>
            Later
          </Button>
          <span className="spacer" />
          <Button disabled={busy} onClick={() => attempt(() => answer(false))}>
            No Thanks
          </Button>
          <Button look="primary" disabled={busy} onClick={() => attempt(() => answer(true), 'join')}>
            {running === 'join' ? 'Joining…' : 'Join'}
          </Button>
        </>
      }
    >
      <p>
        <b>{name}</b> has invited you to join its team as <b>{roleListText(roles)}</b>.
      </p>
      <p className="quiet">
        If you join, {name} gets an area of its own along the top, with the books it puts you on. Its publisher can see
        your name, your email address, your roles on its team, and when you last signed in. Your own books, your
        journals and your plan stay yours, and are never shown to the house.
      </p>
      {twoStep && <TwoStepSignInNote refused={refused} />}
      <Problem says={!refused && problem} />
    </ModalDialog>
  )
}

/**
 * The same instructions serve twice: as a quiet note beforehand, and as a problem once joining was
 * refused.
 */
function TwoStepSignInNote({ refused }: { refused: boolean }) {
  // Decides whether the way to set it up inside the app is mentioned besides the account page.
  const managesHouses = useRoot(({ api }) => api.managesHouses)
  const how = (
    <>
      <OutsideLink
        href={ACCOUNT_SITE}
        title="Opens your account page in your browser. Sign in there with the same email address."
      >
        Set it up on your account page
      </OutsideLink>
      {managesHouses &&
        ' (or here in Typhane: Later, then click your name at the top of the sidebar, Set Up Two-Step Sign-In)'}
      , then join there, or come back and press Join.
    </>
  )
  if (refused) return <Problem says={<>Two-step sign-in isn’t on for this account yet. {how}</>} />
  return (
    <p className="note">
      A publisher or project manager needs two-step sign-in: a code from an authenticator app, as well as the emailed
      one. {how}
    </p>
  )
}
