import { isStaffView, mayChooseView } from '../../../shared/account/views'
import { PAGE_START_KINDS } from '../../../shared/book/pages/pages'
import { selectedPicture } from '../../pictures/pagePictures'
import { currentBookPage, pageShown } from '../../root/book'
import { comparing, mayCompare } from '../../root/compare'
import { useEditorValue } from '../../root/useEditorValue'
import { useRoot } from '../../root/useRoot'
import { inEditorView, viewOf } from '../../root/view'
import { spreadShown, textShown } from '../../spread/state'
import { BookSizeBox, CompareTool, FitChoice, ModeSwitch, OutputTools, TextBeginsBox } from './bookTools'
import { ToolbarOverflow, type ToolGroup } from './ToolbarOverflow'
import { FontBox, ParagraphStyleBox, SizeBox } from './textBoxes'
import {
  AlignmentTools,
  BreakTools,
  ClassicListTools,
  ClearTool,
  HistoryTools,
  ListTools,
  MarkTools,
  ObjectTools,
  PictureTools,
} from './textTools'
import '../writing.css'

/** Offers only what the book's format can store. */
export function FormattingToolbar() {
  // Sizes and alignments are read from the page as it is styled, so a change of the book must redraw them too.
  const project = useRoot((root) => root.project)
  const classic = useRoot(({ editor }) => !editor.schema.nodes.bulletList)
  const simple = !useRoot(inEditorView)
  const fontChoice = useRoot((root) => isStaffView(viewOf(root), root.api.managesHouses) && mayChooseView(root.account))
  const hasPage = useRoot(pageShown)
  const startsLow = useRoot((root) => {
    const page = currentBookPage(root)
    return page && PAGE_START_KINDS.includes(page.kind) ? page : undefined
  })
  const onPicture = useEditorValue((state) => selectedPicture(state)?.home === 'page')
  const hasText = useRoot(textShown)
  const onSpread = useRoot(spreadShown)
  const [isTranslation, compared] = useRoot((root) => [mayCompare(root), comparing(root)])
  const setup = project && !project.journalOnly && project.pageSetup

  const paragraphTools = (
    <>
      <ParagraphStyleBox />
      {fontChoice && <FontBox />}
      {!classic && <SizeBox />}
    </>
  )
  const pageTools = (
    <>
      {!onSpread && <ModeSwitch />}
      {setup && <BookSizeBox setup={setup} />}
    </>
  )
  // Over a spread they do nothing, and leave their room to what works there.
  const textFold = onSpread ? 6 : undefined
  const groups: (ToolGroup | false | undefined)[] = [
    { id: 'history', tools: <HistoryTools /> },
    hasText && onPicture && { id: 'picture', fold: 11, tools: <PictureTools /> },
    { id: 'paragraph', fold: textFold, tools: paragraphTools },
    !fontChoice && { id: 'font', fold: 'always', tools: <FontBox /> },
    { id: 'marks', fold: textFold, tools: <MarkTools classic={classic} simple={simple} /> },
    { id: 'alignment', fold: 5, tools: <AlignmentTools /> },
    classic
      ? { id: 'classic lists', fold: 4, tools: <ClassicListTools /> }
      : { id: 'lists', fold: 4, tools: <ListTools /> },
    { id: 'objects', fold: 3, tools: <ObjectTools classic={classic} simple={simple} /> },
    { id: 'breaks', fold: 2, tools: <BreakTools /> },
    { id: 'clear', fold: 1, tools: <ClearTool /> },
    startsLow && { id: 'text begins', tools: <TextBeginsBox page={startsLow} /> },
    // Over a spread, Writing is the only way to the words, so it stays in sight.
    !simple && onSpread && { id: 'mode', tail: true, tools: <ModeSwitch /> },
    !simple && { id: setup ? 'page' : 'mode', fold: 8, tail: true, tools: pageTools },
    isTranslation && { id: 'compare', tail: true, tools: <CompareTool /> },
    // A second row would move the page under the pointer whenever a picture is picked or let go.
    hasPage && !compared && { id: 'fit', fold: onSpread ? 0 : 10, tail: true, tools: <FitChoice /> },
    { id: 'output', fold: 9, tail: true, tools: <OutputTools /> },
  ]
  return <ToolbarOverflow groups={groups.filter((group) => !!group)} />
}
