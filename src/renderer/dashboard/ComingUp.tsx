/*
 * Lists what lies ahead for the open book's challenge and for the club. One selector gathers both
 * from the root and passes them, with today's date, to `comingUpList`, and the component only
 * draws the entries that come back. An entry without a date is headed “This month”.
 */
import { dayText } from '../../shared/days'
import { shownPrompts } from '../club/state'
import { Button } from '../design/Button'
import { challengeOf } from '../progress/state'
import { bookTitle } from '../root/book'
import type { Root } from '../root/store'
import { useRoot, useRootData } from '../root/useRoot'
import { comingUpList } from './comingUpList'

/**
 * Without a challenge none is passed and no title is added. An untitled book gives an empty title,
 * and of the club's shown prompts just the first is used.
 */
function comingUpOf(root: Root) {
  const challenge = challengeOf(root)
  return comingUpList(root.today, {
    challenge: challenge && { ...challenge, title: bookTitle(root) ?? '' },
    club: shownPrompts(root)[0],
  })
}

export function ComingUp() {
  const api = useRoot((root) => root.api)
  const items = useRootData(comingUpOf)
  return (
    <>
      <h2 className="heading">Coming up</h2>
      <p className="note">the dates the app knows: nothing to type here</p>
      <ul className="entries">
        {items.map(({ id, date, text, url }) => (
          <li key={id}>
            <span className="when">{date ? dayText(date) : 'This month'}</span>
            <p className="say">{text}</p>
            {url && <Button onClick={() => api.openClubLink(url)}>Open the link</Button>}
          </li>
        ))}
      </ul>
    </>
  )
}
