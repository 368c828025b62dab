// The Kinds of Style editor: what the author sets for one kind of paragraph, over the book's look.
import { type ReactNode, useMemo } from 'react'
import {
  type RoleId,
  type RoleStyle,
  type RoleStyles,
  STYLES,
  type StyleRole,
  withRoleStyle,
} from '../../shared/bookStyle/roles'
import type { BookLook } from '../../shared/bookStyle/savedLooks'
import { SIZE_STEPS, SPACING_STEPS } from '../../shared/bookStyle/sizes'
import { twoDecimals } from '../../shared/bookStyle/styleValues'
import { Button } from '../design/Button'
import { Select } from '../design/fields'
import { Tabs } from '../design/OneOf'
import { SettingsRow } from '../design/SettingsRow'
import { FontSelect, withValue } from './controls'
import { roleDefaultsFor } from './roleDefaults'

/**
 * These names are matched against each role's `group`, and their order is the order of the
 * headings and tabs. A role whose group is not in this list would appear in neither picker.
 */
const GROUPS = ['Text', 'Headings', 'Front matter'] as const

/**
 * Sizes are multiples of the text's size, so exactly 1 is put into words and anything else reads
 * as a multiple.
 */
const sizeLabel = (em: number) => (em === 1 ? 'the text’s size' : `${twoDecimals(em)} × the text`)
/**
 * Counts lines of space: 0 reads "none", 1 reads "1 line", and 0.5 reads "0.5 lines".
 */
const linesLabel = (em: number) => (em === 0 ? 'none' : em === 1 ? '1 line' : `${em} lines`)
const CAPS_LABELS = { normal: 'As typed', uppercase: 'All capitals', smallcaps: 'Small capitals' }
const ALIGN_LABELS = { left: 'Left', center: 'Centred', right: 'Right', justify: 'Justified' }

/**
 * The caller holds both the look and the selected role, and nothing is kept here between renders.
 * `onChange` receives the whole set of styles with one role's change worked in, not the change
 * alone, so it can replace `styles` outright.
 */
interface Props {
  look: BookLook
  onChange(styles: RoleStyles | undefined): void
  selected: RoleId
  onSelect(role: RoleId): void
  /** For a narrow pane: tabs and a select in place of the list of roles. */
  menu?: boolean
  /**
   * Leaves one role out of the picker, for a caller that edits it elsewhere.
   */
  hide?: RoleId
  /** Stands in place of the reset button. */
  beside?: ReactNode
  /** Controls for the whole book's font, size and alignment, which stand in for those of Paragraph. */
  bookText?: ReactNode
}

/**
 * Picks the role to show, works out what it inherits, and sends each edit through `withRoleStyle`
 * on the look's current styles. The picker is the only part that differs between the wide and
 * narrow layouts; the rows under it are the same.
 */
export function RoleStylesEditor({ look, onChange, selected, onSelect, menu, hide, beside, bookText }: Props) {
  const { style, fontFamily } = look
  const roles = STYLES.filter(({ id }) => id !== hide)
  // Looked up in the full `STYLES`, not in `roles`, so that a hidden role still yields its group.
  const group = STYLES.find(({ id }) => id === selected)?.group
  // When the selected role is hidden, the first visible role of its group is shown instead. With
  // `chapterTitle` both selected and hidden, the editor opens on a neighbour from the same group
  // rather than on nothing.
  const role = roles.find(({ id }) => id === selected) ?? roles.find((role) => role.group === group)
  // Hooks must run in the same order on each render, so the memo below needs an id even when no
  // role was found. The fallback serves just that case, since the component then returns null.
  const id = role?.id ?? 'paragraph'
  const defaults = useMemo(() => roleDefaultsFor(style, fontFamily, id), [style, fontFamily, id])
  if (!role) return null

  const Picker = menu ? RoleMenu : RoleList
  // The book's own controls replace the font, size and alignment rows, and do so for Paragraph
  // alone.
  const showsBookText = !!bookText && id === 'paragraph'
  // A role without a style of its own gets an empty object, so each row falls to its default. A
  // row's change carries one key, while the reset button passes null for the whole role and is
  // disabled when there is nothing to clear.
  return (
    <div className={menu ? 'role-styles stack' : 'role-styles'}>
      <Picker roles={roles} shown={role} isSet={({ id }) => !!style.styles?.[id]} onSelect={onSelect} />
      <div className="stack">
        {!menu && <h2 className="heading">{role.label}</h2>}
        <p className="note">{role.note}.</p>
        <div>
          {showsBookText && bookText}
          <RoleRows
            own={style.styles?.[id] ?? {}}
            defaults={defaults}
            onlyWhenSet={showsBookText ? ['font', 'size', 'align'] : []}
            onChange={(change) => onChange(withRoleStyle(style.styles, id, change))}
          />
        </div>
        {beside ?? (
          <div className="inline">
            <Button disabled={!style.styles?.[id]} onClick={() => onChange(withRoleStyle(style.styles, id, null))}>
              Reset to Theme Default
            </Button>
            <span className="note">Every setting of {role.label} back to the theme’s.</span>
          </div>
        )}
      </div>
    </div>
  )
}

/**
 * `shown` is compared by identity in the list, so it has to be an element of `roles` and not a
 * copy.
 */
interface PickerProps {
  roles: StyleRole[]
  shown: StyleRole
  isSet(role: StyleRole): boolean
  onSelect(role: RoleId): void
}

/**
 * The dot has no text, so it takes the image role for its label to be announced by a screen
 * reader.
 */
function SetHere({ title }: { title: string }) {
  return <i className="dot is-set" role="img" aria-label="(set here)" title={title} />
}

/**
 * Lists the roles under their group headings. `aria-current` becomes undefined rather than false,
 * which leaves the attribute off the rows that are not shown.
 */
function RoleList({ roles, shown, isSet, onSelect }: PickerProps) {
  return (
    <nav className="sections" aria-label="Styles">
      {GROUPS.flatMap((group) => [
        <span key={group} className="label">
          {group}
        </span>,
        ...roles
          .filter((role) => role.group === group)
          .map((role) => (
            <button
              key={role.id}
              type="button"
              className="row"
              aria-current={role === shown || undefined}
              onClick={() => onSelect(role.id)}
            >
              <span className="name cut">{role.label}</span>{' '}
              {isSet(role) && <SetHere title="Set here, over the look" />}
            </button>
          )),
      ])}
    </nav>
  )
}

/**
 * Splits the same choice in two for a narrow pane: a tab picks the group, then a select picks the
 * role within it. A set role is marked in the select by a bullet in its label, as options are
 * given as plain text.
 */
function RoleMenu({ roles, shown, isSet, onSelect }: PickerProps) {
  const rolesOf = (group: string) => roles.filter((role) => role.group === group)
  // A tab carries the dot as soon as one role of its group is set, so an override can be found
  // without opening that group.
  const tabs = GROUPS.map((value) => ({
    value,
    children: (
      <>
        {value} {rolesOf(value).some(isSet) && <SetHere title="A Style here is set over the look" />}
      </>
    ),
  }))
  // The tab is derived from the shown role, so changing tabs means selecting the first role of the
  // new group. Pressing the current tab does nothing; without that check it would jump back to the
  // group's first role. A group with no visible roles keeps the present selection.
  return (
    <>
      <Tabs
        major
        label="Kinds of Style"
        options={tabs}
        value={shown.group}
        onChange={(group) => group !== shown.group && onSelect(rolesOf(group)[0]?.id ?? shown.id)}
      />
      <SettingsRow label="Style">
        <Select
          label="Style"
          value={shown.id}
          options={rolesOf(shown.group).map((role) => ({
            value: role.id,
            label: role.label + (isSet(role) ? ' •' : ''),
          }))}
          onChange={onSelect}
        />
      </SettingsRow>
    </>
  )
}

/**
 * `own` holds what is set for the role itself and `defaults` what applies otherwise. A change that
 * carries undefined for its key takes that setting back to the default.
 */
interface RowsProps {
  own: RoleStyle
  defaults?: Required<RoleStyle>
  onlyWhenSet: (keyof RoleStyle)[]
  onChange(change: RoleStyle): void
}

function RoleRows({ own, defaults, onlyWhenSet, onChange }: RowsProps) {
  // Compared with undefined because false and 0 are real settings. A key in `onlyWhenSet` still
  // gets its row once it has a value, so that an override can be seen and cleared.
  const shows = (key: keyof RoleStyle) => own[key] !== undefined || !onlyWhenSet.includes(key)
  // The empty value stands for "not set". Its label names the inherited setting when the defaults
  // are known.
  const usual = (words?: string) => ({ value: '', label: words ? `${words} (default)` : 'Theme default' })

  // Builds one select for a setting of any type by passing its values through text. Bold offers
  // "true" and "false", and the chosen text is matched back to the real boolean. The empty choice
  // matches no value, so `find` gives undefined and the setting is cleared.
  function row<Key extends keyof RoleStyle>(
    key: Key,
    label: string,
    values: readonly Required<RoleStyle>[Key][],
    words: (value: Required<RoleStyle>[Key]) => string,
  ) {
    const options = values.map((value) => ({ value: String(value), label: words(value) }))
    return (
      shows(key) && (
        <SettingsRow label={label}>
          <Select
            label={label}
            value={String(own[key] ?? '')}
            options={[usual(defaults && words(defaults[key])), ...options]}
            onChange={(text) => onChange({ [key]: values.find((value) => String(value) === text) })}
          />
        </SettingsRow>
      )
    )
  }

  // Font stands apart from `row` because it uses `FontSelect`, whose choices go beyond a fixed
  // list. Its empty choice is turned into undefined, which clears the override.
  return (
    <>
      {shows('font') && (
        <SettingsRow label="Font">
          <FontSelect
            label="Font"
            value={own.font ?? ''}
            options={[
              usual(defaults?.font),
              { value: 'book', label: 'The book’s font (Text)' },
              { value: 'heading', label: 'The titles’ font (Titles)' },
            ]}
            onChange={(font) => onChange({ font: font || undefined })}
          />
        </SettingsRow>
      )}
      {row('size', 'Size', withValue(SIZE_STEPS, own.size), sizeLabel)}
      {row('bold', 'Weight', [true, false], (bold) => (bold ? 'Bold' : 'Regular'))}
      {row('italic', 'Italics', [true, false], (italic) => (italic ? 'Italic' : 'Upright'))}
      {row('caps', 'Capitals', ['normal', 'uppercase', 'smallcaps'], (caps) => CAPS_LABELS[caps])}
      {row('align', 'Alignment', ['left', 'center', 'right', 'justify'], (align) => ALIGN_LABELS[align])}
      {row('before', 'Space above', withValue(SPACING_STEPS, own.before), linesLabel)}
      {row('after', 'Space below', withValue(SPACING_STEPS, own.after), linesLabel)}
    </>
  )
}
