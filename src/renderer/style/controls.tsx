// The controls that several tabs of Book Settings share.
import type { CSSProperties, ReactNode } from 'react'
import type { BookStyle, StyleChoices } from '../../shared/bookStyle/bookStyle'
import { BODY_TEXT_SIZES } from '../../shared/bookStyle/sizes'
import { FONT_OPTIONS, type FontOption } from '../../shared/fonts/fontGroups'
import { unlistedFontLabel } from '../../shared/fonts/missingFonts'
import { IconButton } from '../design/Button'
import { Check, Select } from '../design/fields'
import { focusByArrow } from '../design/nextFocus'
import { Choices, Picks } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { useFontGroups } from '../root/fonts'
import { useRoot } from '../root/useRoot'
import { useBookSettings } from './BookSettings'

/** A figure needs a `title`, which is then also its name. */
export type Choice<Value> = readonly [value: Value, shows: ReactNode, title?: string]

interface ChoiceProps<Value> {
  label: string
  value: Value | undefined
  options: readonly Choice<Value>[]
  onChange(value: NoInfer<Value>): void
}

export function ChoiceButtons<Value extends string>({ options, ...rest }: ChoiceProps<Value>) {
  const Group = options.length > 4 ? Picks : Choices
  const buttons = options.map(([value, children, title]) => ({ value, children, title, 'aria-label': title }))
  return <Group options={buttons} {...rest} />
}

/** The buttons for a field of the style that holds one of a few words. */
export function StyleChoice<Field extends keyof StyleChoices>(props: {
  field: Field
  label: string
  options: readonly Choice<NoInfer<StyleChoices[Field]>>[]
}) {
  const { field, ...rest } = props
  const { style, setStyle } = useBookSettings()
  return <ChoiceButtons<string> value={style[field]} onChange={(value) => setStyle({ [field]: value })} {...rest} />
}

type Flag = {
  [Field in keyof BookStyle]-?: BookStyle[Field] extends boolean | undefined ? Field : never
}[keyof BookStyle]

export function StyleCheck({ field, children }: { field: Flag; children: ReactNode }) {
  const { style, setStyle } = useBookSettings()
  return (
    <Check checked={!!style[field]} onChange={(checked) => setStyle({ [field]: checked })}>
      {children}
    </Check>
  )
}

interface SelectProps {
  /** Not needed inside a `Field`. */
  label?: string
  value: string
  onChange(value: string): void
}

interface FontSelectProps extends SelectProps {
  /** The entries before the fonts. */
  options?: FontOption[]
  /** Fonts to list first as well, and what they are much used for. */
  muchUsed?: { kind: string; fonts: string[] }
}

/** Every font box of Book Settings. */
export function FontSelect({
  options = [{ value: '', label: 'Default (Georgia)' }],
  muchUsed,
  ...rest
}: FontSelectProps) {
  const first = [...new Set(muchUsed?.fonts)].flatMap((font) => FONT_OPTIONS.filter(({ value }) => value === font))
  const groups = [{ label: `Much used for ${muchUsed?.kind}`, options: first }, ...useFontGroups()]
  const userFonts = useRoot((root) => root.userFonts)
  const { value } = rest
  const listed = [{ options }, ...groups].some((group) => group.options.some((option) => option.value === value))
  const shown = listed ? options : [{ value, label: unlistedFontLabel(value, userFonts) }, ...options]
  return <Select options={shown} groups={groups.filter((group) => group.options.length > 0)} {...rest} />
}

export function TextSizeSelect(props: SelectProps) {
  const sizes = BODY_TEXT_SIZES.map((value) => ({ value, label: value.replace('pt', ' pt') }))
  return <Select<string> options={[{ value: '', label: 'Default' }, ...sizes]} {...props} />
}

export const withName = ({ label, name }: { label: string; name: string }) => (name ? `${label} (“${name}”)` : label)

/** Where the book's settings came from, and what a change does to that. The pane has no room for it. */
export function LookSourceWarning() {
  const { asPane, matched, theme, slot, kindChosen } = useBookSettings()
  // Without a kind of book, no look has filled anything in.
  if (asPane || !kindChosen) return null
  if (!slot && !matched) {
    const says = `You have changed some of the settings the ${theme.tab} look filled in. To go back to a ready-made look, choose it again under Theme.`
    return <Problem tone="warning" says={says} />
  }
  return (
    <p className="note">
      {slot
        ? `These settings come from ${withName(slot)}. Changing anything here takes this book away from it; Save Style under Styles keeps the change in ${slot.label} or another place.`
        : `These settings come from the ${matched?.theme.tab} look “${matched?.look.label}”. Changing anything here changes what that look set for this book: it will no longer match the ready-made look. To go back, choose the look again under Theme.`}
    </p>
  )
}

/** The steps in rising order, with a stored value that is none of them in its place. */
export function withValue(steps: readonly number[], value: number | undefined): number[] {
  return [...new Set(value === undefined ? steps : [...steps, value])].sort((a, b) => a - b)
}

export const PANE_TILE_WIDTH = 48

/** Unlike `Tiles`, the arrows only move the focus: a press here restyles the book or opens a dialog. */
export function TileGroup({ label, width, children }: { label: string; width: number; children: ReactNode }) {
  return (
    <div
      className="tile-group"
      role="radiogroup"
      aria-label={label}
      style={{ '--tile-width': `${width}px` } as CSSProperties}
      onKeyDown={(event) => focusByArrow(event, [...event.currentTarget.querySelectorAll('button')])}
    >
      {children}
    </div>
  )
}

interface TileProps {
  label?: string
  title: string
  /** Undefined for a tile that is a plain button. */
  checked?: boolean
  onPress(): void
  pencil?: { label: string; onPress(): void }
  children: ReactNode
}

export function Tile({ label, title, checked, onPress, pencil, children }: TileProps) {
  const radio = checked !== undefined && { role: 'radio', 'aria-checked': checked }
  return (
    <div className="tile">
      <button type="button" aria-label={label} title={title} onClick={onPress} {...radio}>
        {children}
      </button>
      {pencil && <IconButton icon="pencil" label={pencil.label} onClick={pencil.onPress} />}
    </div>
  )
}
