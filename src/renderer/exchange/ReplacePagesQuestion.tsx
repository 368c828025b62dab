import { baseName } from '../../shared/book/folders'
import type { BookAlreadyHere } from '../../shared/exchange/copies'
import { Problem } from '../design/Problem'
import { ConfirmQuestion } from '../design/questions'

interface Props extends BookAlreadyHere {
  onAnswer(replace: true | null): void
}

export default function ReplacePagesQuestion({ title, folder, copyVersion, sentVersion, changed, onAnswer }: Props) {
  const says = (
    <>
      <p>
        You have “{title}” already, in <b>{baseName(folder)}</b>. This copy, given back by an editor account, is the
        same book, revised. <b>Replace All</b> writes every page in it over yours, the page as it is now going to
        History first (a page’s … menu), and adds the pages you do not have; pictures and the cover it holds are written
        over too, yours kept first in the book folder’s .kvlettrow/replaced. Pages the copy does not hold, your journal
        and your conversations stay as they are.
      </p>
      {sentVersion > copyVersion && (
        <Problem
          says={`This copy is of version ${copyVersion}, and you have sent version ${sentVersion} since. Everything you changed between the two would be written over.`}
        />
      )}
      {!!changed?.length && (
        <Problem
          says={
            <>
              Since the last version went to your editor you changed: <b>{changed.join(', ')}</b>. Replace All writes
              the editor’s copy over those changes. They are kept in History, but they come off the page.
            </>
          }
        />
      )}
      {changed?.length === 0 && sentVersion <= copyVersion && (
        <p>You have changed nothing since the last version went, so nothing of yours is written over.</p>
      )}
    </>
  )
  return (
    <ConfirmQuestion title="Replace your pages?" width={480} says={says} yes="Replace All" danger onAnswer={onAnswer} />
  )
}
