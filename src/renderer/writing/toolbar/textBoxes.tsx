// The toolbar's drop-downs for paragraph style, font and size.
import { PARAGRAPH_ROLE_LABELS, type ParagraphRole, pageKindRoles } from '../../../shared/book/text/paragraphRoles'
import { shownFontGroups } from '../../../shared/fonts/fontGroups'
import { firstFamily } from '../../../shared/fonts/fontList'
import { unlistedFontLabel } from '../../../shared/fonts/missingFonts'
import type { SelectOption } from '../../design/fields'
import { type ParagraphStyle, paragraphStyleOf, setParagraphStyle } from '../../editor/commands/blockFormat'
import { setFont, setTextSize, styleTextSize, TEXT_SIZE_STEPS } from '../../editor/commands/formatByHand'
import { currentBookPage } from '../../root/book'
import { useFontGroups } from '../../root/fonts'
import { useEditorValue } from '../../root/useEditorValue'
import { useRoot } from '../../root/useRoot'
import { ToolbarSelect } from './controls'

type StyleOption = SelectOption<ParagraphStyle>

const heading = (level: number, label: string): StyleOption => ({ value: `heading:${level}`, label })
const role = (name: ParagraphRole): StyleOption => ({ value: `role:${name}`, label: PARAGRAPH_ROLE_LABELS[name] })

export function ParagraphStyleBox() {
  const editor = useRoot((root) => root.editor)
  const kind = useRoot((root) => currentBookPage(root)?.kind)
  const style = useEditorValue(() => paragraphStyleOf(editor))
  const ownTitle = (kind === 'chapter' && 'Chapter Title') || (kind === 'part' && 'Section Title')
  const thisPage = [...(ownTitle ? [heading(1, ownTitle)] : []), ...pageKindRoles(kind, true).map(role)]
  const options: StyleOption[] = [
    { value: 'paragraph', label: 'Paragraph' },
    ...(ownTitle ? [] : [heading(1, 'Title')]),
    heading(2, 'Section Heading'),
    heading(3, 'Subheading'),
    heading(4, 'Minor Heading'),
    ...[5, 6].map((level) => heading(level, 'Minor Heading')).filter(({ value }) => value === style),
    { value: 'quote', label: 'Quote' },
    { value: 'entry', label: 'Entry' },
  ]
  if (style.startsWith('role:') && !thisPage.some(({ value }) => value === style))
    options.push(role(style.slice('role:'.length) as ParagraphRole))
  return (
    <ToolbarSelect
      label="Paragraph style"
      width={112}
      value={style}
      options={options}
      groups={thisPage.length > 0 ? [{ label: 'This page', options: thisPage }] : []}
      command={setParagraphStyle}
    />
  )
}

const MANAGE_FONTS_CHOICE = '--manage-fonts--'
const MANAGE_GROUP = { label: 'Fonts', options: [{ value: MANAGE_FONTS_CHOICE, label: 'Manage Fonts…' }] }

export function FontBox() {
  const openDialog = useRoot((root) => root.openDialog)
  const editor = useRoot((root) => root.editor)
  const bookFont = useRoot(({ project }) => project && firstFamily(project.pageSetup.fontFamily))
  const userFonts = useRoot((root) => root.userFonts)
  const fontsShown = useRoot((root) => root.settings.fontsShown)
  const groups = shownFontGroups(useFontGroups(), fontsShown)
  const font = useEditorValue((): string => editor.getAttributes('textStyle').fontFamily ?? '')
  const options = [{ value: '', label: bookFont ? `${bookFont} (book font)` : 'Book font' }]
  if (font && !groups.some((group) => group.options.some(({ value }) => value === font))) {
    options.push({ value: font, label: unlistedFontLabel(font, userFonts) })
  }
  return (
    <ToolbarSelect
      label="Font"
      width={118}
      value={font}
      options={options}
      groups={[...groups, MANAGE_GROUP]}
      command={(editor, value) => (value === MANAGE_FONTS_CHOICE ? openDialog('manageFonts') : setFont(editor, value))}
    />
  )
}

const size = (points: number) => ({ value: `${points}pt`, label: String(points) })

export function SizeBox() {
  const editor = useRoot((root) => root.editor)
  const styleSize = useEditorValue(() => styleTextSize(editor))
  const ownSize = useEditorValue((): string => editor.getAttributes('textStyle').fontSize ?? '')
  return (
    <ToolbarSelect
      label="Font size"
      keys="⌘] / ⌘["
      width={60}
      data-figure
      value={ownSize || size(styleSize).value}
      options={[]}
      groups={[
        { label: 'This style’s size', options: [size(styleSize)] },
        { label: 'Other sizes', options: TEXT_SIZE_STEPS.filter((step) => step !== styleSize).map(size) },
      ]}
      command={(editor, value) => setTextSize(editor, Number.parseFloat(value))}
    />
  )
}
