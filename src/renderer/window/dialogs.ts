import type { ComponentType } from 'react'
import { lazy } from '../design/lazy'
import type { DialogId } from '../root/store'

/** A dialog reads what it shows from the root itself, and is drawn on a `ModalDialog`. */
type Dialog = ComponentType<{ onClose: () => void }>

/** The dialogs of the window, by the id that `openDialog` takes. */
export const DIALOGS: Record<DialogId, Dialog> = {
  challenge: lazy(() => import('../progress/WritingChallengeDialog')),
  'choose-book-for-editing': lazy(() => import('../orders/ChooseBookForEditingDialog')),
  history: lazy(() => import('../history/PageHistoryDialog')),
  'kindle-proof': lazy(() => import('../publish/KindleProofView')),
  link: lazy(() => import('../writing/LinkDialog')),
  'make-translation': lazy(() => import('../translation/MakeTranslationDialog')),
  manageFonts: lazy(() => import('../fonts/ManageFontsDialog')),
  'merge-author-names': lazy(() => import('../shelf/MergeAuthors')),
  print: lazy(() => import('../publish/PrintDialog')),
  'print-order': lazy(() => import('../orders/PrintOrderDialog')),
  'new-book': lazy(() => import('../draft/NewBookDialog')),
  prepare: lazy(() => import('../draft/PrepareManuscriptDialog')),
  profile: lazy(() => import('../account/ProfileScreen')),
  publish: lazy(() => import('../publish/PublishDialog')),
  'publish-template': lazy(() => import('../guided/PublishTemplateDialog')),
  settings: lazy(() => import('../settings/SettingsWindow')),
  'word-export': lazy(() => import('../word/WordExportDialog')),
  'submit-review': lazy(() => import('../orders/RequestEditingDialog')),
}
