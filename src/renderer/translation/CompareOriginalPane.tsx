/*
 * Shows the original's page, read-only, beside the translation being edited, with a bar for each
 * side and a note where the two differ. The open page's file decides what is loaded through the
 * api, and the answer brings the original's own values, style and language. That page is drawn in
 * an editor of its own, which is then paired with the app's editor to line up and compare
 * paragraphs. The Checked marks don't depend on this loading: they are read from the open project.
 */
import { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { useEffect, useState } from 'react'
import { languageLabel, textDirection } from '../../shared/book/languages'
import type { Api } from '../../shared/channels/mainWindow'
import type { OriginalPage } from '../../shared/translation/original'
import { Button, IconButton } from '../design/Button'
import { Bar, Empty, Waiting } from '../design/messages'
import { useAwaited } from '../design/useAwaited'
import { useCopy } from '../design/useCopy'
import type { FieldValues } from '../editor/bookFieldValues'
import { EditorContent } from '../editor/EditorContent'
import { editorExtensions } from '../editor/editorExtensions'
import { replaceEditorText } from '../editor/formats/pageText'
import { PageSheet } from '../editor/PageSheet'
import { Timer } from '../editor/session/timer'
import { shownContents, shownValues } from '../editor/shownFields'
import { bookTitle, currentBookPage } from '../root/book'
import { translationShown } from '../root/compare'
import { useGetRoot, useRoot } from '../root/useRoot'
import { zoomInForce } from '../root/zoom'
import { startParagraphLining } from './paragraphLining'
import { blockKinds, hasPartner, paragraphMismatchAt } from './paragraphMismatch'
import { translateRequestText } from './requestText'
import './compare.css'

const MISMATCH_DELAY_MS = 400

type FoundPage = Extract<OriginalPage, { found: true }> & { fields: FieldValues }

/**
 * A page that was not found is passed on as it is, with its reason in `why`. For a found page the
 * field values and the contents are worked out from the original's own data, and no contents
 * become an empty list.
 */
async function loadOriginal(api: Pick<Api, 'originalPage'>, file: string) {
  const page = await api.originalPage(file)
  if (!page.found) return page
  const contents = (await shownContents(page, page.listed)) ?? []
  return { ...page, fields: { values: shownValues(page.values), contents } }
}

/** Everything of compare mode but the translation's own sheet, which must stay mounted. `compare.css` places them. */
export default function CompareOriginalPane() {
  const root = useGetRoot()
  const { folder, file } = useRoot((root) => ({ folder: root.project?.folder, file: currentBookPage(root)?.file }))
  // The folder is a key beside the file because two books can hold a page under the same file
  // name: switching books must load again. Without a book page open nothing is asked for, and the
  // pane says so.
  const { value, waiting, problem, reload } = useAwaited(
    () => (file ? loadOriginal(root().api, file) : undefined),
    [folder, file],
  )
  const page = value?.found ? value : undefined
  // Not finding the page is an ordinary answer with a `why`, while `problem` comes from the
  // loading itself. Both end in the same message with Try Again, which runs the load again.
  const failure = value?.found === false ? value.why : problem
  return (
    <>
      <Bar
        icon="lock"
        data-compare="original"
        title="The original manuscript. It can’t be changed here: correct the translation on the right."
        says={
          <>
            Original, not editable: <BookTitle title={page?.title} />
            {page && ` · ${languageLabel(page.language)} · ${page.name}`}
          </>
        }
      >
        <IconButton icon="close" label="Close Compare with Original" onClick={() => root().setComparing(false)} />
      </Bar>
      <section className="original-page" aria-label="Original">
        {page && <OriginalPageView page={page} />}
        {!file && <Empty says="Only the book’s pages have an original to compare with." />}
        {file && !page && !failure && <Waiting says="Opening the original…" />}
        {failure && (
          <Empty icon="warning" says={failure}>
            <Button disabled={waiting} onClick={reload}>
              Try Again
            </Button>
          </Empty>
        )}
      </section>
      <CheckedBar />
    </>
  )
}

function BookTitle({ title }: { title?: string | null }) {
  return (
    <b className="cut" title={title ?? undefined}>
      {title}
    </b>
  )
}

function CheckedBar() {
  const root = useGetRoot()
  const { project, title, file } = useRoot((root) => ({
    project: root.project,
    title: bookTitle(root),
    file: currentBookPage(root)?.file,
  }))
  if (!project) return null
  const isChecked = (file: string) => !!project.translation?.checked?.includes(file)
  // Counted over the chapters, not by the length of the checked list: with three files marked, one
  // of them not among the chapters, the bar says 2.
  const count = project.chapters.filter(({ file }) => isChecked(file)).length

  function toggle(file: string) {
    // The state is read at the click, not at the last drawing. The mark is signed with the
    // profile's name, or with the account's email where the name is empty.
    const { bookSession, profile, account } = root()
    return bookSession.checkTranslationPage(file, !isChecked(file), profile.name || account.email || '')
  }

  return (
    <Bar
      data-compare="translation"
      says={
        <>
          Translation: <BookTitle title={title} /> · {languageLabel(project.meta.language)} · {count} of{' '}
          {project.chapters.length} pages checked
        </>
      }
    >
      {file && (
        <Button
          aria-pressed={isChecked(file)}
          title={
            isChecked(file)
              ? 'Checked against the original. Click to take the mark off.'
              : 'Mark this page Checked: meaning, names and voice are right against the original.'
          }
          onClick={() => toggle(file)}
        >
          {isChecked(file) ? '✓ Checked' : 'Mark Checked'}
        </Button>
      )}
    </Bar>
  )
}

function OriginalPageView({ page }: { page: FoundPage }) {
  const zoom = useRoot(zoomInForce)
  const [editor, setEditor] = useState<Editor>()

  // Each loaded page gets a new editor, because the field values are handed to the extensions when
  // these are made. The cleanup destroys the editor its own run made.
  useEffect(() => {
    // An element that can't be edited takes no keyboard focus by itself, so `tabindex` puts the
    // page within reach of the Tab key.
    const attributes = { 'aria-label': 'Original page text', 'aria-readonly': 'true', role: 'textbox', tabindex: '0' }
    const { format, fields, head, language } = page
    const extensions = editorExtensions({ format, fieldValues: fields })
    // `editable: false` stops typing, not commands: the text and settings below still go in.
    const made = new Editor({ extensions, editable: false, editorProps: { attributes } })
    replaceEditorText(made, page.text, format)
    made
      .chain()
      .setBookDirection(textDirection(language))
      .setBookPage(page)
      .setChapterNumber(head.label)
      .setDropCap(head.dropCap)
      .run()
    setEditor(made)
    return () => made.destroy()
  }, [page])

  // The editor is made in an effect, after the first drawing, so there is nothing to show until
  // then. `Comparison` gets the editor only once it exists.
  return (
    editor && (
      <>
        <PageSheet
          pageSetup={page.pageSetup}
          bookStyle={page.style}
          language={page.language}
          look="book"
          pageKind={page.kind}
          pageStart={page.start}
          spaced={page.spaced}
          classic={page.format === 'classic'}
          zoom={zoom}
          content={<EditorContent editor={editor} />}
        />
        <Comparison original={editor} isCopyright={page.kind === 'copyright'} />
      </>
    )
  )
}

/**
 * Blocks without a partner count as empty, so adding one to the translation doesn't make the page
 * look translated. Nothing is put between blocks: splitting a paragraph leaves the joined words
 * the same.
 */
const wordsOf = ({ children }: Node) => children.map((block) => (hasPartner(block) ? block.textContent : '')).join('')

/** Lines the two pages up, and says under the original how they differ. Above it, that would move the page being typed in. */
function Comparison({ original, isCopyright }: { original: Editor; isCopyright: boolean }) {
  const { editor, loadedToken } = useRoot(({ editor, loadedToken }) => ({ editor, loadedToken }))
  const [doc, setDoc] = useState(editor.state.doc)

  // The function returned by `startParagraphLining` is the cleanup. `loadedToken` starts the
  // pairing afresh even when the editor object stays the same.
  useEffect(() => startParagraphLining(original, editor), [original, editor, loadedToken])

  // The document is looked at once straight away, then a while after an edit instead of during it.
  // Stopping the timer in the cleanup keeps a late look from reporting on an editor that is no
  // longer paired.
  useEffect(() => {
    const look = () => setDoc(editor.state.doc)
    const timer = new Timer(window, look)
    const lookSoon = () => timer.start(MISMATCH_DELAY_MS)
    look()
    editor.on('update', lookSoon)
    return () => {
      timer.stop()
      editor.off('update', lookSoon)
    }
  }, [editor, loadedToken])

  const words = wordsOf(original.state.doc)
  // This comes before the paragraph check: while the words are identical, that is the thing to
  // say. Without `trim` a page with no text on either side, such as one of pictures, would be
  // called untranslated.
  if (words.trim() && words === wordsOf(doc)) return <NotTranslated />
  const [left, right] = [blockKinds(original.state.doc), blockKinds(doc)]
  // A translation's copyright page has lines of its own.
  const at = isCopyright ? undefined : paragraphMismatchAt(left, right)
  // Compared with undefined because 0 is a real answer: a mismatch in the very first block, shown
  // as paragraph 1.
  if (at === undefined) return null
  return (
    <Bar
      says={`From about paragraph ${at + 1} the two sides no longer match (the original has ${left.length} on this page, the translation ${right.length}): a paragraph was split, joined, added or left out. Keep one paragraph for one paragraph, so each lines up with its partner.`}
    />
  )
}

function NotTranslated() {
  // The project itself when AI is offered and there is no handoff, otherwise something falsy,
  // which leaves out the request and its button.
  const book = useRoot((root) => translationShown(root).ai && !root.project?.handoff && root.project)
  const request = book && translateRequestText(book)
  const { copied, copy } = useCopy()
  return (
    <Bar says="This page is not translated yet: it still holds the original’s words. Folvane does not translate by itself: your AI app (Claude, with the Folvane connector) fills the pages in, or you type the translation over the words on the right.">
      {request && (
        <Button onClick={() => copy(request)}>
          {copied === request ? 'Copied: paste it into Claude' : 'Copy the Request for Your AI App'}
        </Button>
      )}
    </Bar>
  )
}
