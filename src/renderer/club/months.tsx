// A month of the club as a card, and the earlier ones as a table.
import './club.css'
import { Fragment } from 'react'
import { CLUB_BOOKS_PLACE, type ClubEbook, clubEbookActions, clubEbookOf } from '../../shared/club/ebooks'
import { CLUB_NAME, type ClubPrompt, clubMonthLabel, clubWorkTitle } from '../../shared/club/prompts'
import { fileSizeSaid, paragraphsOf } from '../../shared/values'
import { Button, IconButton, LinkButton } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Icon } from '../design/Icon'
import { forPlatform } from '../design/platform'
import type { Root } from '../root/store'
import { useCommand } from '../root/useCommand'
import { useGetRoot, useRoot } from '../root/useRoot'
import { answerClubPrompt, clubEbooksOf, clubOpenMonthOf, downloadClubEbook } from './state'

const keptTip = ({ title }: ClubEbook) => `${title}, in Club Books on this computer`
const downloadTip = ({ title, sizeBytes }: ClubEbook) =>
  `${title}, EPUB, ${fileSizeSaid(sizeBytes)}: kept in Club Books (Documents › Folvane)`

/** The props of a month's buttons. One runs at a time, and its failure is the window's notice. */
function useActions() {
  const getRoot = useGetRoot()
  const ebooks = useRoot((root) => clubEbooksOf(root).value?.ebooks ?? [])
  const { busy, run } = useCommand()

  function button(action: (root: Root) => Promise<unknown>, title?: string) {
    return { title, disabled: busy, onClick: () => run(action) }
  }

  /** When the file is gone, the fresh list offers the download again. */
  const onSaved = (request: 'ebookOpen' | 'ebookReveal', ebook: ClubEbook) =>
    button(
      (root) =>
        root.api[request](ebook.id).catch((failure) => {
          void clubEbooksOf(root).reload()
          throw failure
        }),
      keptTip(ebook),
    )

  return (prompt: ClubPrompt) => {
    const ebook = clubEbookOf(ebooks, prompt.month)
    const may = ebook && clubEbookActions(ebook)
    const download = ebook && button((root) => downloadClubEbook(root, ebook), downloadTip(ebook))
    const link = (url: string) => (url ? { title: url, onClick: () => getRoot().api.openClubLink(url) } : undefined)
    return {
      answer: button((root) => answerClubPrompt(root, prompt)),
      open: ebook && may?.open ? onSaved('ebookOpen', ebook) : undefined,
      reveal: ebook && may?.open ? onSaved('ebookReveal', ebook) : undefined,
      download: may?.download ? download : undefined,
      update: may?.update ? download : undefined,
      read: may?.open || may?.download ? undefined : link(prompt.readingUrl),
      meeting: link(prompt.meetingUrl),
    }
  }
}

function Question({ prompt }: ClubPrompt) {
  return (
    <blockquote className="stack">
      {paragraphsOf(prompt).map((text, place) => (
        <p key={place}>{text}</p>
      ))}
    </blockquote>
  )
}

/** `compact` is for the Dashboard, where the card is one of several. */
export function ClubCard({ prompt, compact = false }: { prompt: ClubPrompt; compact?: boolean }) {
  const { answer, open, reveal, download, update, read, meeting } = useActions()(prompt)
  const month = clubMonthLabel(prompt.month)
  return (
    <section className={compact ? 'club-month card tall' : 'club-month stack'} aria-label={`${CLUB_NAME}, ${month}`}>
      <p className="note">
        {CLUB_NAME} · {month}
      </p>
      <h2 className={compact ? 'heading' : 'title'}>
        {prompt.woman} <br />
        <i>{clubWorkTitle(prompt)}</i>
      </h2>
      {!compact && prompt.about && <p className="quiet">{prompt.about}</p>}
      <Question {...prompt} />
      <div className="actions">
        <Button look={compact ? undefined : 'primary'} {...answer}>
          {!compact && <Icon name="journals" />}
          Answer in Your Club Journal
        </Button>
        {open && <Button {...open}>Open the ebook</Button>}
        {download && (
          <Button {...download}>
            <Icon name="download" />
            Download the ebook
          </Button>
        )}
        {update && <LinkButton {...update}>Download the new version</LinkButton>}
        {read && <LinkButton {...read}>Read it</LinkButton>}
      </div>
      {!compact && (
        <>
          {reveal && (
            <p className="note">
              Saved in {CLUB_BOOKS_PLACE}. <LinkButton {...reveal}>{forPlatform('Show in Finder')}</LinkButton>
            </p>
          )}
          {(meeting || prompt.meeting) && (
            <p>{meeting ? <LinkButton {...meeting}>{prompt.meeting || 'Club meeting'}</LinkButton> : prompt.meeting}</p>
          )}
          <HideButton />
        </>
      )}
    </section>
  )
}

function HideButton() {
  const root = useGetRoot()
  async function hide(): Promise<void> {
    await root().storeLayout({ clubHidden: true })
    root().showGoodNews('The monthly prompt is hidden. Settings > App Settings shows it again.')
  }
  return (
    <footer>
      <Button
        look="quiet"
        title="Hide the monthly prompt (it can be shown again in Settings > App Settings)"
        onClick={hide}
      >
        Hide
      </Button>
    </footer>
  )
}

const inEbookCell = (target: EventTarget) => target instanceof Element && target.closest('[data-ebook]')

export function ClubArchive({ prompts }: { prompts: ClubPrompt[] }) {
  const actionsOf = useActions()
  const unfolded = useRoot(clubOpenMonthOf)
  return (
    <section className="club-archive" aria-label="Earlier months">
      <h2 className="heading">Earlier months</h2>
      <p className="note">every month so far: read the book, answer the prompt, any time</p>
      <table className="table">
        <thead>
          <tr>
            <td aria-label="Open" />
            <th>Month</th>
            <th>Author</th>
            <th>Work</th>
            <th>eBook</th>
          </tr>
        </thead>
        <tbody>
          {prompts.map((prompt) => {
            const { answer, open, download, read } = actionsOf(prompt)
            const [isOpen, month] = [prompt.id === unfolded.id, clubMonthLabel(prompt.month)]
            return (
              <Fragment key={prompt.id}>
                <tr onClick={({ target }) => inEbookCell(target) || unfolded.open(isOpen ? null : prompt.id)}>
                  <td>
                    <IconButton
                      icon="chevron-right"
                      label={`${month}, ${prompt.woman}: ${isOpen ? 'fold away' : 'show'} the prompt`}
                      aria-expanded={isOpen}
                    />
                  </td>
                  <td>{month}</td>
                  <td className="strong">{prompt.woman}</td>
                  <td>
                    <i>{clubWorkTitle(prompt)}</i>
                  </td>
                  <td data-ebook>
                    {open && <Button {...open}>Open</Button>}
                    {download && <Button {...download}>Download</Button>}
                    {read && (
                      <Button {...read} title="The free eBook from Pellow Press">
                        Read
                      </Button>
                    )}
                    {!(open || download || read) && '—'}
                  </td>
                </tr>
                {isOpen && (
                  <tr className="under" ref={bringIntoView}>
                    <td />
                    <td colSpan={4}>
                      <div className="club-month stack">
                        {prompt.about && <p className="quiet">{prompt.about}</p>}
                        <Question {...prompt} />
                        <div className="actions">
                          <Button look="primary" {...answer}>
                            Answer in Your Club Journal
                          </Button>
                        </div>
                      </div>
                    </td>
                  </tr>
                )}
              </Fragment>
            )
          })}
        </tbody>
      </table>
    </section>
  )
}
