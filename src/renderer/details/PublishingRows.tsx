// What the title page and the copyright page say: publisher, year, ISBNs, rights and translator.

import { useState } from 'react'
import { copyrightLines, PUBLIC_DOMAIN_HELP } from '../../shared/book/details/copyright'
import { ISBN_HELP, isbnProblem } from '../../shared/book/details/isbn'
import { originalTitleLine, translatedByLine } from '../../shared/book/details/translationLines'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import type { ProjectRecord } from '../../shared/book/project'
import { ISBN_SHOPS, KDP_BOOKSHELF } from '../../shared/shell/site'
import { Button, LinkButton } from '../design/Button'
import { Check, Select } from '../design/fields'
import { OutsideLink } from '../design/OutsideLink'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { rewriteCopyrightPage } from '../pages/actions'
import { useGetRoot, useRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { LANGUAGE_OPTIONS } from './LanguageRows'
import { DetailsRow, ISBN_WIDTH, NARROW, TextRow } from './rows'
import { useDetails } from './state'

interface Props {
  project: ProjectRecord
}

/**
 * The public-domain and first-published rows show in the editor view alone. TranslationRows
 * decides for itself whether it shows.
 */
export function PublishingRows({ project }: Props) {
  const editorView = useRoot(inEditorView)
  return (
    <>
      <TextRow field="publisher" label="Publisher" />
      <PublisherMarkRow project={project} />
      <TextRow field="year" label="Year" width={NARROW} placeholder={String(new Date().getFullYear())} />
      <IsbnRow field="isbn" label="Paperback ISBN" />
      <IsbnRow field="ebookIsbn" label="eBook ISBN" hint="optional for Kindle" />
      <DetailsRow label="">
        <p className="note">
          {ISBN_HELP} <OutsideLink href={KDP_BOOKSHELF}>KDP Bookshelf</OutsideLink> ·{' '}
          <OutsideLink href={ISBN_SHOPS.us}>Bowker (US ISBNs)</OutsideLink> ·{' '}
          <OutsideLink href={ISBN_SHOPS.uk}>Nielsen (UK ISBNs)</OutsideLink>
        </p>
      </DetailsRow>
      {editorView && <PublicDomainRow project={project} />}
      {editorView && <TextRow field="firstPublished" label="First published" hint="the original imprint, if any" />}
      <TranslationRows project={project} />
    </>
  )
}

/**
 * The mark is stored as a path in the Book Details, which bookFileUrl turns into an address for
 * the picture; an empty string means no mark, and that is what Remove stores.
 */
function PublisherMarkRow({ project }: Props) {
  const api = useRoot((root) => root.api).forBook(project.folder)
  const [{ publisherMark }, updateDetails] = useDetails()
  const { problem, attempt } = useAttempt()
  // Shared by both buttons, which differ only in where the path comes from. A rejected choice ends
  // up in `problem`, under the buttons.
  const take = (choose: () => Promise<string | null>) =>
    attempt(async () => {
      const publisherMark = await choose()
      // When the choice gives null the mark the book already has is kept. The inner
      // `publisherMark` is the new path and hides the stored one of the same name.
      if (publisherMark) updateDetails({ publisherMark })
    })
  return (
    <DetailsRow label="Publisher’s mark" hint="on the title page">
      {publisherMark ? (
        <img className="seal" src={bookFileUrl(publisherMark)} alt="Publisher’s mark" />
      ) : (
        <p className="quiet">None: the title page carries the publisher’s name alone.</p>
      )}
      <div className="actions">
        <Button title="The Pellow Press seal, above the publisher’s name" onClick={() => take(() => api.houseMark())}>
          Use the Pellow Press seal
        </Button>
        <Button
          title="A mark of the publisher’s own: PNG or SVG, one color, on a transparent background"
          onClick={() => take(() => api.importImage('cover'))}
        >
          Choose a File…
        </Button>
        {publisherMark && (
          <Button look="quiet" onClick={() => updateDetails({ publisherMark: '' })}>
            Remove
          </Button>
        )}
      </div>
      <Problem says={problem} />
      <p className="note">
        Sits above the publisher’s name on the title page, in the proof, the printed book and the eBook. The file is
        kept in the book’s Cover folder.
      </p>
    </DetailsRow>
  )
}

/**
 * Only warns: a doubtful number is still stored as typed, so “123” is saved beside its warning.
 * TextRow hands `aria-invalid` on to the box and puts the warning under it.
 */
function IsbnRow(row: { field: 'isbn' | 'ebookIsbn'; label: string; hint?: string }) {
  const [meta] = useDetails()
  // Falsy when there is nothing to say, which leaves the box valid and the warning empty. The
  // message starts with the row’s label, since the paperback and the eBook number can both be
  // wrong at once.
  const problem = isbnProblem(meta[row.field])
  return (
    <TextRow {...row} width={ISBN_WIDTH} aria-invalid={!!problem}>
      <Problem tone="warning" says={problem && `${row.label}: ${problem}`} />
    </TextRow>
  )
}

function PublicDomainRow({ project }: Props) {
  // A getter, called at the click, so that rewriteCopyrightPage gets the root of that moment and
  // not the one of the last render.
  const root = useGetRoot()
  const [meta, updateDetails] = useDetails()
  // Worked out as if the box were ticked, so the note can quote the notice before the author
  // decides. Nothing is stored by this.
  const { copyright } = copyrightLines({ ...meta, publicDomain: true })
  return (
    <DetailsRow label="Public domain" hint="the text, not this edition">
      <Check checked={meta.publicDomain} onChange={(publicDomain) => updateDetails({ publicDomain })}>
        The text of this book is in the public domain
      </Check>
      <p className="note">
        The copyright page then says so: “{copyright}” and that the design and any new material are the publisher’s.{' '}
        {PUBLIC_DOMAIN_HELP.replace('Public domain: ', '')}
      </p>
      {project.chapters.some(({ kind }) => kind === 'copyright') && (
        <p className="note">
          A copyright page from before these lines followed Book Details keeps its old words:{' '}
          <LinkButton onClick={() => rewriteCopyrightPage(root())}>
            write the copyright page again from the template
          </LinkButton>{' '}
          (the page as it is goes to History).
        </p>
      )}
    </DetailsRow>
  )
}

/**
 * Shown for a book made as a translation, and for one where the translator, the original title or
 * the original language is filled in by hand.
 */
function TranslationRows({ project: { translation } }: Props) {
  const [meta, updateDetails] = useDetails()
  const wanted = !!(translation || meta.translator || meta.originalTitle || meta.originalLanguage)
  // They stay while the sheet is open, or emptying the last box would take it from under the caret.
  const [shown, setShown] = useState(wanted)
  // useState looks at `wanted` in the first render alone, so this line catches a translator or a
  // title that arrives later. Setting state while rendering is allowed here because the test of
  // `shown` stops it after one turn. Nothing sets it back to false.
  if (wanted && !shown) setShown(true)
  // Comes after the hooks, whose order must not change between renders.
  if (!shown) return null

  // Both lines are made by the shared functions from the current values, so the notes quote the
  // wording as the author types. An empty credit switches the note to what will happen once a name
  // is there.
  const credit = translatedByLine(meta)
  const original = originalTitleLine(meta)
  // The book’s own language is left out of the choices for the original. “Not said” has the value
  // '', because a select needs a string; it is stored as undefined, and undefined is read back as
  // ''.
  return (
    <>
      <TextRow
        field="translator"
        label="Translator"
        hint="who translated it"
        placeholder="Name, as the copyright page should say it"
      >
        <p className="note">
          {credit
            ? `The copyright page says: “${credit}”, and the eBook names the translator.`
            : 'Once it is filled in, the copyright page says who translated the book, and the eBook names them.'}
        </p>
      </TextRow>
      <TextRow field="originalTitle" label="Original title" hint="its title in the original">
        {original && <p className="note">The copyright page says: “{original}”.</p>}
      </TextRow>
      <DetailsRow label="Original language" hint="translated from">
        <Select
          label="Original language"
          options={[
            { value: '', label: 'Not said' },
            ...LANGUAGE_OPTIONS.filter(({ value }) => value !== meta.language),
          ]}
          value={meta.originalLanguage ?? ''}
          onChange={(code) => updateDetails({ originalLanguage: code || undefined })}
        />
        {translation && (
          <p className="note">
            This book is a translation of “{translation.title}”, made with File &gt; Make a Translation….
          </p>
        )}
      </DetailsRow>
    </>
  )
}
