// The toolbar's groups that format the page's text.
import type { ChainedCommands, Editor } from '@tiptap/core'
import { redoDepth, undoDepth } from '@tiptap/pm/history'
import type { EditorState } from '@tiptap/pm/state'
import { offeredPictureSizes } from '../../../shared/book/pictures/pictureSizes'
import { sceneBreakMark } from '../../../shared/book/text/ornaments'
import { DEFAULT_BOOK_STYLE } from '../../../shared/bookStyle/bookStyle'
import { Menu } from '../../design/Popover'
import { forPlatform } from '../../design/platform'
import { clearFormatting, indentBlock, insertTable, outdentBlock } from '../../editor/commands/blockFormat'
import { insertSceneBreak } from '../../editor/commands/blocks'
import {
  type Alignment,
  setLineSpacing,
  setTextColor,
  shownAlignment,
  toggleAlignment,
} from '../../editor/commands/formatByHand'
import { changeOwnPage, changePicture, selectedPicture } from '../../pictures/pagePictures'
import { insertPicture } from '../../pictures/state'
import { useEditorValue } from '../../root/useEditorValue'
import { useGetRoot, useRoot } from '../../root/useRoot'
import { pictureBooksShown } from '../../root/view'
import { ColorSwatches, ToolbarButton, ToolbarSelect, usePageCommands } from './controls'

/** What decides which tools there are. */
interface Offer {
  classic: boolean
  /** The Author view, which leaves out what few authors need. */
  simple: boolean
}

const TEXT_COLORS = `#000000 #434343 #666666 #999999 #b7b7b7 #980000 #cc0000 #e69138 #f1c232 #6aa84f #45818e #3c78d8
  #3d85c6 #674ea7 #a64d79`.split(/\s+/)
const HIGHLIGHT_COLORS = ['#fff2a8', '#ffd6a5', '#ffc9de', '#d4f5c4', '#c9e7ff', '#e3d5ff', '#e5e5e5']
const NO_COLOR_IN_CLASSIC =
  'Text color: not in this book’s file format (classic text keeps bold, italics, strikethrough and fonts only). An editor’s changes and Notes have their own color.'

const LINE_SPACINGS = [
  { label: 'Default', value: '' },
  { label: 'Single', value: '1' },
  { label: '1.15', value: '1.15' },
  { label: '1.5', value: '1.5' },
  { label: 'Double', value: '2' },
]

const isActive = (name: string) => (editor: Editor) => editor.isActive(name)
const mark = (name: string) => ({
  active: isActive(name),
  command: (editor: Editor) => editor.commands.toggleMark(name),
})
const blockAttrs = ({ selection }: EditorState) => selection.$from.parent.attrs

export function HistoryTools() {
  return (
    <>
      <ToolbarButton
        icon="undo"
        label="Undo"
        keys="⌘Z"
        onSpread
        enabled={({ state }) => undoDepth(state) > 0}
        command={({ commands }) => commands.undo()}
      />
      <ToolbarButton
        icon="redo"
        label="Redo"
        keys="⌘⇧Z"
        onSpread
        enabled={({ state }) => redoDepth(state) > 0}
        command={({ commands }) => commands.redo()}
      />
    </>
  )
}

function setPictureAttribute(editor: Editor, name: string, value: unknown): void {
  const picture = selectedPicture(editor.state)
  if (picture) changePicture(editor, picture.position, { [name]: value })
}

export function PictureTools() {
  const pictureBooks = useRoot(pictureBooksShown)
  const size = useEditorValue((state): string => selectedPicture(state)?.attrs.size ?? '')
  const isAlone = useEditorValue((state) => !!selectedPicture(state)?.attrs.alone)
  const sizes = offeredPictureSizes(pictureBooks, size)
  const has = ({ state }: Editor, flag: string) => !!selectedPicture(state)?.attrs[flag]
  return (
    <>
      <span className="note">Picture</span>
      <ToolbarSelect
        label="The picture’s size, as a share of the text’s width"
        width={96}
        value={size}
        disabled={isAlone}
        options={[{ value: '', label: 'As it is' }, ...sizes.map(({ id, label }) => ({ value: id, label }))]}
        command={(editor, id) => setPictureAttribute(editor, 'size', id || null)}
      />
      <ToolbarButton
        icon="pin"
        label="Keep with the line after it (its caption): a page never comes between them in print"
        active={(editor) => !has(editor, 'loose')}
        command={(editor) => setPictureAttribute(editor, 'loose', !has(editor, 'loose'))}
      />
      <ToolbarButton
        icon="fit"
        label="On a page of its own in print, as large as the page allows"
        active={(editor) => has(editor, 'alone')}
        command={(editor) => {
          const picture = selectedPicture(editor.state)
          if (picture) changeOwnPage(editor, picture, !picture.attrs.alone)
        }}
      />
    </>
  )
}

export function MarkTools({ classic, simple }: Offer) {
  return (
    <>
      <ToolbarButton icon="bold" label="Bold" keys="⌘B" {...mark('bold')} />
      <ToolbarButton icon="italic" label="Italic" keys="⌘I" {...mark('italic')} />
      <ToolbarButton icon="underline" label="Underline" keys="⌘U" {...mark('underline')} />
      {!simple && (
        <>
          <ToolbarButton icon="strike" label="Strikethrough" keys="⌘⇧X" {...mark('strike')} />
          <ColorSwatches
            icon="text-color"
            label="Text color"
            mark="textStyle"
            colors={TEXT_COLORS}
            noneLabel="Automatic"
            refusal={classic ? NO_COLOR_IN_CLASSIC : undefined}
            command={setTextColor}
          />
          <ColorSwatches
            icon="highlight"
            label="Highlight"
            mark="highlight"
            colors={HIGHLIGHT_COLORS}
            noneLabel="No highlight"
            command={({ commands }, color) => (color ? commands.setHighlight({ color }) : commands.unsetHighlight())}
          />
        </>
      )}
    </>
  )
}

export function AlignmentTools() {
  const align = (alignment: Alignment) => ({
    active: (editor: Editor) => shownAlignment(editor) === alignment,
    command: (editor: Editor) => toggleAlignment(editor, alignment),
  })
  return (
    <>
      <ToolbarButton icon="align-left" label="Align left" keys="⌘L" {...align('left')} />
      <ToolbarButton icon="align-center" label="Center" keys="⌘E" {...align('center')} />
      <ToolbarButton icon="align-right" label="Align right" keys="⌘R" {...align('right')} />
      <ToolbarButton icon="justify" label="Justify" keys="⌘J" {...align('justify')} />
    </>
  )
}

export function ListTools() {
  return (
    <>
      <ToolbarButton
        icon="bullets"
        label="Bullets"
        keys="⌘⇧L"
        active={isActive('bulletList')}
        command={({ commands }) => commands.toggleBulletList()}
      />
      <ToolbarButton
        icon="numbers"
        label="Numbering"
        keys="⌘⇧7"
        active={isActive('orderedList')}
        command={({ commands }) => commands.toggleOrderedList()}
      />
      <ToolbarButton icon="outdent" label="Decrease indent" keys="⇧Tab" command={outdentBlock} />
      <ToolbarButton icon="indent" label="Increase indent" keys="Tab" command={indentBlock} />
      <LineSpacingMenu />
    </>
  )
}

export function ClassicListTools() {
  const markerIs = (kind: RegExp) => (editor: Editor) => kind.test(blockAttrs(editor.state).marker ?? '')
  return (
    <>
      <ToolbarButton
        icon="bullets"
        label="Bullets"
        active={markerIs(/^\D+$/)}
        command={({ commands }) => commands.toggleClassicBullets()}
      />
      <ToolbarButton
        icon="numbers"
        label="Numbering"
        active={markerIs(/\d/)}
        command={({ commands }) => commands.toggleClassicNumbers()}
      />
      <LineSpacingMenu />
    </>
  )
}

function LineSpacingMenu() {
  const { disabled, run } = usePageCommands()
  const current = useEditorValue((state): string => blockAttrs(state).lineHeight ?? '')
  return (
    <Menu
      icon="line-spacing"
      label="Line spacing"
      title={forPlatform("Line spacing: this paragraph's own, over the book's (⌘1 / ⌘5 / ⌘2)")}
      disabled={disabled}
      keepFocus
      items={LINE_SPACINGS.map(({ label, value }) => ({
        label,
        checked: value === current,
        run: () => run((editor) => setLineSpacing(editor, value)),
      }))}
    />
  )
}

export function ObjectTools({ classic, simple }: Offer) {
  const root = useGetRoot()
  return (
    <>
      <ToolbarButton
        icon="quote"
        label="Quote"
        active={isActive('blockquote')}
        command={({ commands }) => commands.toggleBlockquote()}
      />
      {!classic && (
        <ToolbarButton
          icon="link"
          label="Link"
          keys="⌘K"
          active={isActive('link')}
          command={() => root().openDialog('link')}
        />
      )}
      <ToolbarButton icon="picture" label="Insert picture" onSpread command={() => insertPicture(root())} />
      {!classic && !simple && <TableMenu />}
    </>
  )
}

function TableMenu() {
  const { editor, disabled, run } = usePageCommands()
  const inTable = useEditorValue(() => editor.isActive('table'))
  const item = (label: string, change: (chain: ChainedCommands) => ChainedCommands) => ({
    label,
    disabled: !inTable,
    run: () => run((editor) => change(editor.chain()).run()),
  })
  return (
    <Menu
      icon="table"
      label="Table"
      disabled={disabled}
      keepFocus
      items={[
        { label: 'Insert table (3 × 3)', run: () => run(insertTable) },
        'separator',
        item('Add row above', (chain) => chain.addRowBefore()),
        item('Add row below', (chain) => chain.addRowAfter()),
        item('Add column left', (chain) => chain.addColumnBefore()),
        item('Add column right', (chain) => chain.addColumnAfter()),
        item('Header row on/off', (chain) => chain.toggleHeaderRow()),
        'separator',
        item('Delete row', (chain) => chain.deleteRow()),
        item('Delete column', (chain) => chain.deleteColumn()),
        { ...item('Delete table', (chain) => chain.deleteTable()), danger: true },
      ]}
    />
  )
}

export function BreakTools() {
  const sceneBreak = useRoot(({ project }) => sceneBreakMark(project?.style ?? DEFAULT_BOOK_STYLE))
  const sign = sceneBreak.image ? 'your own picture' : sceneBreak.text
  const noteGoesBack = useRoot(({ project }) => !!project?.handoff)
  return (
    <>
      <ToolbarButton
        icon="page-note"
        label={`Add a note (${noteGoesBack ? 'it goes back with your changes' : 'yours only'}; never published)`}
        command={({ commands }) => commands.insertNote()}
      />
      <ToolbarButton
        icon="page-break"
        label="Page break"
        title={forPlatform('Page break: what follows starts on a new page in the printed book (⌘↩)')}
        command={({ commands }) => commands.insertPageBreak()}
      />
      <ToolbarButton
        icon="scene-break"
        label="Scene break"
        title={`Scene break: puts ${sign} on a line of its own after this paragraph (which symbol: Book Settings > Titles)`}
        command={(editor) => insertSceneBreak(editor, sceneBreak)}
      />
    </>
  )
}

export function ClearTool() {
  return <ToolbarButton icon="clear" label="Clear formatting" command={clearFormatting} />
}
