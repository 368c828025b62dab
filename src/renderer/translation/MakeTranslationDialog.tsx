/*
 * Asks for a language, has a translation made of the open book and opens it in compare mode. The
 * dialog holds the choices, and the work runs through `attempt`, which gives the busy state and
 * the problem to show. With the AI choice on, a request is also copied to the clipboard, and the
 * closing message says what to do next.
 */
import { useState } from 'react'
import {
  bothLanguageNames,
  isRtl,
  LANGUAGES,
  languageBase,
  languageLabel,
  ownLanguageName,
  pageLanguage,
} from '../../shared/book/languages'
import { safeFileName } from '../../shared/exchange/pack'
import { Button } from '../design/Button'
import { Check, Field, Select } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { bookTitle } from '../root/book'
import { translationShown } from '../root/compare'
import type { Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { translateRequestText } from './requestText'

/**
 * Opening comes first: if it fails, none of the later steps run, and the dialog is still there to
 * show the problem. The dialog is closed before the clipboard is tried.
 */
async function makeAndOpenTranslation(root: Root, language: string, withAi: boolean): Promise<void> {
  const book = await root.bookSession.open(() => root.api.makeTranslation(language))
  root.closeDialog()
  root.leaveArea()
  root.setComparing(true)
  // A refused clipboard is answered with other words, not thrown: the translation exists by now,
  // so the attempt must not count as failed.
  const next = withAi
    ? await navigator.clipboard.writeText(translateRequestText(book)).then(
        () =>
          'The request for your AI app is copied: paste it into Claude (with the Folvane connector), and it fills in the text, page by page, here. The original is just as you left it.',
        () =>
          'Ask your AI app (Claude, with the Folvane connector) to use Folvane’s translate_book on it. The original is just as you left it.',
      )
    : 'Its pages are still the original’s words until they are translated. The original is just as you left it, on your shelf.'
  root.showGoodNews(`This is “${book.title}”, a book of its own in ${languageLabel(language)}. ${next}`)
}

export default function MakeTranslationDialog({ onClose }: { onClose(): void }) {
  const root = useGetRoot()
  // Read once: the translation becomes the open book a moment before the dialog closes.
  const [{ title, from }] = useState(() => ({
    title: bookTitle(root()) ?? '',
    from: languageBase(pageLanguage(root().project?.meta.language)),
  }))
  const aiOffered = useRoot((root) => translationShown(root).ai)
  // A Spanish book starts on English and any other on Spanish, so the starting choice is never the
  // book's own language, which the options below leave out.
  const [language, setLanguage] = useState(from === 'es' ? 'en' : 'es')
  // Starts true even where AI is not offered and the box is not drawn, so the button has to
  // combine it with `aiOffered`.
  const [withAi, setWithAi] = useState(true)
  const { busy, problem, attempt } = useAttempt()
  const options = LANGUAGES.filter(({ code }) => code !== from).map(({ code }) => ({
    value: code,
    label: bothLanguageNames(code),
  }))

  // While the translation is being made, closing is ignored and Cancel is disabled, so the dialog
  // stays until the attempt has ended.
  return (
    <ModalDialog
      title="Make a Translation"
      width={560}
      tall
      onClose={() => busy || onClose()}
      footer={
        <>
          <Button disabled={busy} onClick={onClose}>
            Cancel
          </Button>
          <Button
            look="primary"
            disabled={busy}
            onClick={() => attempt(() => makeAndOpenTranslation(root(), language, aiOffered && withAi))}
          >
            {busy ? 'Making…' : 'Make the Translation'}
          </Button>
        </>
      }
    >
      <p>
        A copy of “{title}” becomes a book of its own, beside this one, set to the new language: every page, the
        production notes, the pictures and the cover’s design. Its words are still this book’s until they are
        translated: by an AI through the Folvane connector, or by hand. It remembers which page came from which, so the
        two can be compared. This book is not changed.
      </p>
      <Field label="Translate into">
        <Select autoFocus options={options} value={language} disabled={busy} onChange={setLanguage} />
      </Field>
      {aiOffered && (
        <Check checked={withAi} disabled={busy} onChange={setWithAi}>
          Then fill it in with my AI app (Claude, with the Folvane connector): Folvane copies the request for you to
          paste. The AI writes the text into the translation, page by page; every heading, quotation and mark stays as
          it is.
        </Check>
      )}
      <p className="note">
        The new book’s folder: “{safeFileName(title)} ({ownLanguageName(language)})”.
        {isRtl(language) !== isRtl(from) &&
          ` It runs ${isRtl(language) ? 'right to left' : 'left to right'}: a paragraph set by hand to the right follows the new direction instead.`}
        {language === 'he' &&
          ' Its font becomes Frank Ruhl Libre where the book’s has no Hebrew letters (Book Details > Language has the others).'}{' '}
        Add the translator’s name in Book Details: the copyright page then says who translated it.
      </p>
      <Problem says={problem} />
    </ModalDialog>
  )
}
