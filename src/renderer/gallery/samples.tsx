// The real components of `design`, by the id of their place in gallery.html.
import { type PointerEvent, useState } from 'react'
import { EDIT_COLORS } from '../../shared/account/profile'
import { boxStyle } from '../../shared/cover/layerStyle'
import { Board, Guide, PickedFrame, useBoxDrag } from '../design/Board'
import { Button, IconButton } from '../design/Button'
import { ColorPicker } from '../design/ColorPicker'
import { Fold } from '../design/Fold'
import { Check, ColorField, ColorWell, Field, Input, SearchInput, Select, Slider, TextArea } from '../design/fields'
import { HintIcon } from '../design/HintIcon'
import { Icon } from '../design/Icon'
import { Bar, Empty, Waiting } from '../design/messages'
import { Choices, Picks, Sections, Tabs, Tiles } from '../design/OneOf'
import { PageJump } from '../design/PageJump'
import { Menu, Popover } from '../design/Popover'
import { Problem } from '../design/Problem'
import { ConfirmQuestion, NameQuestion } from '../design/questions'
import { FoldContext, SettingsRow } from '../design/SettingsRow'
import { SortHead } from '../design/SortHead'
import { Stepper } from '../design/Stepper'
import { Swatches } from '../design/Swatches'
import { useDrag } from '../design/useDrag'

/**
 * The two names are the prop names of the controls, so a sample can spread the result straight
 * into one. Many samples call this inside their JSX, which React allows only while the calls run
 * in the same order on each render: none may move behind a condition or into a render callback.
 * `first` counts on the first render alone.
 */
function useValue<Value>(first: Value) {
  const [value, onChange] = useState(first)
  return { value, onChange }
}

/**
 * The same pair for Check, which calls its value `checked`. The declared type keeps 'mixed' in the
 * state, so a box can start partly checked and later hold true or false.
 */
function useChecked(first: boolean | 'mixed') {
  const [checked, onChange] = useState(first)
  return { checked, onChange }
}

/**
 * Each word serves as both the value and the text shown. Here the text is `children`, as Choices,
 * Picks, Tabs and Sections take it; `listed` below puts it in `label` for Select. options('Novel')
 * gives [{ value: 'Novel', children: 'Novel' }].
 */
const options = (...words: string[]) => words.map((value) => ({ value, children: value }))
const listed = (...words: string[]) => words.map((value) => ({ value, label: value }))

function Fields() {
  const email = useValue('marian@')
  return (
    <div className="cols">
      <div className="stack">
        <Field label="Book title">
          <Input {...useValue('An Almanac of Small Tides')} />
        </Field>
        <Field label="Tagline" note="a line for the cover">
          <Input placeholder="optional" {...useValue('')} />
        </Field>
        <Field label="Folder">
          <Input value="Drafts" disabled />
        </Field>
      </div>
      <div className="stack">
        <Field label="E-mail" problem={/@.+\../.test(email.value) ? null : 'That address is not complete.'}>
          <Input {...email} />
        </Field>
        <Field label="Readers">
          <Select
            options={listed('Adult')}
            groups={[{ label: 'Young', options: listed('Teen', 'Child') }]}
            {...useValue('Adult')}
          />
        </Field>
      </div>
      <div className="stack">
        <Field label="Summary" hint="optional">
          <TextArea rows={4} {...useValue('A pilot’s daughter keeps his tide tables.')} />
        </Field>
        <SearchInput label="Find a book" {...useValue('')} />
      </div>
    </div>
  )
}

/**
 * Each entry pairs a tile's name with the path that draws it in a 24 by 24 box. The order of the
 * entries is the order of the tiles, and the list is built once, outside the component, since
 * nothing in it changes.
 */
const LAYOUTS = Object.entries({ Above: 'M4 3h16v10H4z', Below: 'M4 11h16v10H4z', Beside: 'M4 3h8v18H4z' }).map(
  ([value, d]) => ({
    value,
    children: (
      <>
        <svg viewBox="0 0 24 24" aria-hidden="true">
          <path d={d} fill="var(--edge)" />
        </svg>
        {value}
      </>
    ),
  }),
)

/**
 * The state kept in named constants is what more than one prop or control needs; the other
 * controls get theirs from a hook call in the JSX. The optional ColorPicker calls no hook of this
 * component, so showing or hiding it does not upset the order of the calls after it.
 */
function ChoiceSamples() {
  // One boolean drives both radio buttons, so exactly one of them is checked at any time.
  const [copy, setCopy] = useState(false)
  // The size feeds both the stepper and the text it shows: 22 reads as '22 pt'. The softness below
  // is used in the same way.
  const size = useValue(22)
  // PageJump's onGo passes on only 1 to 214. A jump to 0 or 215 leaves the page at its last value,
  // 88 at the start.
  const page = useValue(88)
  // Holds the colour the picker was opened on, and '' while it is closed. Previews go to `color`
  // and leave this alone, so there is something to return to.
  const picking = useValue('')
  const softness = useValue(40)
  // Shared by the field, the well and the picker, so a preview shows in the first two at once.
  const color = useValue('#1d3b42')
  return (
    <div className="cols">
      <div>
        <Check {...useChecked(true)}>Check for updates automatically</Check>
        <Check {...useChecked('mixed')}>Serif: for the text of a book</Check>
        <Check {...useChecked(true)} disabled>
          Spelled out (One, Two, Three)
        </Check>
        <Check kind="switch" {...useChecked(true)}>
          Show My Changes
        </Check>
        <Check
          kind="radio"
          name="where"
          checked={!copy}
          onChange={() => setCopy(false)}
          note="Your files stay where they are."
        >
          Set up the book right there
        </Check>
        <Check kind="radio" name="where" checked={copy} onChange={() => setCopy(true)}>
          Copy into a new book folder
        </Check>
      </div>
      <div className="stack">
        <Choices label="Appearance" options={options('As my computer', 'Light', 'Dark')} {...useValue('Light')} />
        <Picks
          label="Type of book"
          options={options('Novel', 'Memoir', 'Poetry', 'Essays', 'Cookbook')}
          {...useValue('Memoir')}
        />
        <div className="inline">
          <Stepper
            label="Title size"
            min={8}
            max={24}
            shows={`${size.value} pt`}
            less="A point smaller"
            more="A point larger"
            {...size}
          />
          <Stepper label="Margin" min={0.3} max={2} step={0.05} unit="in" {...useValue(0.75)} />
          <PageJump page={page.value} pages={214} onGo={(to) => to >= 1 && to <= 214 && page.onChange(to)} />
        </div>
        <Slider label="Softness" min={0} max={100} shows={`${softness.value}%`} {...softness} />
      </div>
      <div className="stack">
        <div className="inline">
          <ColorField label="Rule color" {...color} />
          <ColorWell label="Front color" color={color.value} onClick={() => picking.onChange(color.value)} />
          <HintIcon text="The second well opens the picker." />
        </div>
        {picking.value && (
          <ColorPicker
            title="Front"
            value={picking.value}
            onPreview={color.onChange}
            onSave={() => picking.onChange('')}
            onCancel={() => {
              // Puts back the colour from before the previews. Opened on #1d3b42 and previewed as
              // #ffffff, the well returns to #1d3b42. Saving skips this step, because `color`
              // already holds the last preview.
              color.onChange(picking.value)
              picking.onChange('')
            }}
          />
        )}
        <Swatches
          label="Editing color"
          colors={EDIT_COLORS}
          {...useValue(Object.keys(EDIT_COLORS)[0] as keyof typeof EDIT_COLORS)}
        />
        <div style={{ width: 200 }}>
          <Tiles label="Layout" options={LAYOUTS} {...useValue('Above')} />
        </div>
      </div>
    </div>
  )
}

/**
 * The value each control starts with has to be among its own options. For Sections that may be in
 * either group: 'Titles' is in the first.
 */
function TabSamples() {
  const groups = [
    { heading: 'Book Settings', options: options('Theme', 'Titles') },
    { heading: 'App Settings', options: options('Editing') },
  ]
  // The Cover tab is written out because `options` makes only a value and its text, with no way to
  // mark an entry as disabled.
  return (
    <div className="cols">
      <div>
        <Tabs major label="Areas" options={options('Dashboard', 'Bookshelf', 'Club')} {...useValue('Bookshelf')} />
        <Tabs
          label="Shelves"
          options={[...options('Drafts', 'Proofs'), { value: 'Cover', children: 'Cover', disabled: true }]}
          {...useValue('Drafts')}
        />
      </div>
      <Sections label="Settings sections" groups={groups} {...useValue('Titles')} />
    </div>
  )
}

function Settings() {
  // One set of rows is drawn twice, plain and inside FoldContext. The hooks run once, here in
  // Settings, so both copies share their values: choosing another font in one changes the other
  // too.
  const rows = (
    <>
      <SettingsRow label="Font" hint="all headings">
        <Select label="Heading font" options={listed('EB Garamond', 'Georgia')} {...useValue('Georgia')} />
      </SettingsRow>
      <SettingsRow label="Weight">
        <Choices label="Title weight" options={options('Regular', 'Bold')} {...useValue('Bold')} />
      </SettingsRow>
    </>
  )
  return (
    <div className="cols">
      <div>{rows}</div>
      <div>
        <FoldContext value={true}>{rows}</FoldContext>
      </div>
      <Fold
        title="Private Pages"
        hint="(author-only)"
        end={<IconButton icon="plus" label="New private page" keys="⌘⌥N" />}
      >
        <p className="stack note">No private pages yet.</p>
      </Fold>
    </div>
  )
}

function Overlays() {
  // A single value says which question is open, so the two can never be open together.
  const [asking, setAsking] = useState<'trash' | 'name' | null>(null)
  // Shared by the Line spacing menu and the Spacing menu inside the popover, so a choice in one is
  // ticked in the other.
  const [spacing, setSpacing] = useState('Single')
  // The tag's sideways shift in pixels, since React adds px to a plain number here.
  const [left, setLeft] = useState(0)
  const startDrag = useDrag()
  // Held here and not in the popover's content: that content comes from a callback, where a hook
  // would belong to whatever component calls it. The chosen font also outlasts the popover.
  const font = useValue('Georgia')
  // Closes whichever question is open and ignores the answer, as the gallery has nothing to rename
  // or throw away.
  const onAnswer = () => setAsking(null)
  // Built anew on each render, so that the tick follows `spacing`.
  const spacings = ['Single', 'Double'].map((label) => ({
    label,
    checked: label === spacing,
    run: () => setSpacing(label),
  }))
  // The drag handlers made at a press keep the `left` of that moment, so each dx is added to the
  // place where the drag began. From 40, moves with dx 10 and then 25 put the tag at 50 and then
  // 65. Cancelling sets 40 again.
  return (
    <div className="line">
      <Menu
        label="Options"
        icon="dots"
        items={[
          { label: 'Rename…', keys: '⌘⇧R', run: () => setAsking('name') },
          { label: 'Move Up', disabled: true, run() {} },
          'separator',
          { label: 'Move to Trash…', danger: true, run: () => setAsking('trash') },
        ]}
      />
      <Menu label="Line spacing" icon="line-spacing" button={<Icon name="chevron-down" />} keepFocus items={spacings} />
      <Popover label="More formatting" keepFocus>
        {(close) => (
          <div className="inline">
            <Select label="Font" options={listed('EB Garamond', 'Georgia')} {...font} />
            <Menu label="Spacing" keepFocus items={spacings} />
            <Button onClick={close}>Done</Button>
          </div>
        )}
      </Popover>
      <span
        className="tag"
        style={{ translate: left, userSelect: 'none' }}
        onPointerDown={(press) =>
          startDrag(press, { onMove: ({ dx }) => setLeft(left + dx), onCancel: () => setLeft(left) })
        }
      >
        Drag me
      </span>
      {asking === 'trash' && (
        <ConfirmQuestion
          danger
          title="Move “Ebb” to the Trash?"
          says="You can take it out again from there."
          yes="Move to Trash"
          onAnswer={onAnswer}
        />
      )}
      {asking === 'name' && (
        <NameQuestion
          title="Rename Chapter"
          label="Name"
          initial="Ebb"
          yes="Rename"
          check={(name) => (name.includes('/') ? 'A name cannot hold a slash.' : null)}
          onAnswer={onAnswer}
        />
      )}
    </div>
  )
}

function Messages() {
  // The first two bars sit in a frame as they would along a page, and the third floats by itself.
  // Their buttons have no handlers, so pressing one changes nothing here.
  return (
    <>
      <div className="framed">
        <Bar says="2 changes from Hugh Pallister to review on this page.">
          <Button look="quiet">Accept All on Page</Button>
        </Bar>
        <Bar tone="warning" says="This page was changed outside the app while you had it open.">
          <Button>Keep Mine</Button>
          <Button>Use the Other Version</Button>
        </Bar>
      </div>
      <div className="cols">
        <Bar floating tone="good" says="Your journal “Low Water” is open.">
          <Button look="quiet">OK</Button>
        </Bar>
        <Problem says="That file could not be read as a picture." />
        <Problem tone="warning" says="You already have a book called “Plain Bread”." />
      </div>
    </>
  )
}

function States() {
  // Three things a panel can show in place of its content: nothing chosen yet, still loading, and
  // failed. The failure uses Empty again, with a warning icon and a button to retry.
  return (
    <div className="cols">
      <Empty icon="page-plain" title="Pick a page" says="Choose a chapter on the left, or start a new one.">
        <Button look="primary">New Chapter</Button>
      </Empty>
      <Waiting says="Reading the shelf…" />
      <Empty icon="warning" title="The shelf could not be read" says="The folder “Books” is not where it was.">
        <Button look="primary">Try Again</Button>
      </Empty>
    </div>
  )
}

/**
 * Kept in order of title, because the table shows this array as it stands when it is sorted by
 * title. A new book has to go in at its alphabetical place.
 */
const BOOKS = [
  { title: 'An Almanac of Small Tides', words: 52_930 },
  { title: 'Plain Bread', words: 34_016 },
  { title: 'What the River Kept', words: 61_480 },
]

function Table() {
  // False means by title, ascending; true means by words, descending. Each heading sets its own
  // order, so a second press on it changes nothing. toSorted returns a copy: by words the rows run
  // 61,480, 52,930, 34,016, and BOOKS keeps its order for the way back.
  const [byWords, setByWords] = useState(false)
  return (
    <table className="table">
      <thead>
        <tr>
          <SortHead label="Title" sorted={!byWords && 'ascending'} onSort={() => setByWords(false)} />
          <SortHead label="Words" className="num" sorted={byWords && 'descending'} onSort={() => setByWords(true)} />
        </tr>
      </thead>
      <tbody>
        {(byWords ? BOOKS.toSorted((a, b) => b.words - a.words) : BOOKS).map(({ title, words }) => (
          <tr key={title}>
            <td className="strong">{title}</td>
            <td className="num">{words.toLocaleString('en')}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}

/**
 * `box` is in the units of the board's geometry, 6.25 by 3, and the same zoom must go to
 * useBoxDrag and to Board so that the pointer and the box keep together.
 */
function BoardSample({ words, color, background }: Record<'words' | 'color' | 'background', string>) {
  const zoom = 0.5
  const [box, setBox] = useState({ x: 1, y: 0.9, w: 4.2, h: 0.6 })
  const startDrag = useBoxDrag(zoom)
  // The text and its PickedFrame get this same style, so the frame stays on the box while it moves
  // or widens.
  const style = { ...boxStyle(box), font: '34pt/1.2 var(--serif)', textAlign: 'center', color } as const
  const onPointerDown = (press: PointerEvent) =>
    startDrag(press, {
      // `box` is the one from the render in which the press came, so dx and dy are added to the
      // starting place. A move by 0.5 and 0.2 takes x from 1 to 1.5 and y from 0.9 to 1.1; any
      // other mode changes only the width, here from 4.2 to 4.7.
      onMove: (mode, { dx, dy }) =>
        setBox(mode === 'move' ? { ...box, x: box.x + dx, y: box.y + dy } : { ...box, w: box.w + dx }),
      // Nothing is left to do at the end, as onMove has already stored the last place.
      onEnd() {},
      onCancel: () => setBox(box),
    })
  // The guides' numbers follow from the board's size and must change with it. An inset of 0.125 on
  // each side leaves 6 by 2.75, one of 0.375 leaves 5.5 by 2.25, and the crease stands at half the
  // width, 3.125.
  return (
    <div onPointerDown={onPointerDown}>
      <Board geometry={{ width: 6.25, height: 3 }} zoom={zoom} background={background}>
        <div className="box" style={style}>
          {words}
        </div>
        <Guide box={{ x: 0.125, y: 0.125, w: 6, h: 2.75 }} />
        <Guide kind="safe" box={{ x: 0.375, y: 0.375, w: 5.5, h: 2.25 }} />
        <Guide kind="crease" box={{ x: 3.125, y: 0, w: 0, h: 3 }} />
        <PickedFrame id="title" style={style} words={words} widthTitle="Drag to make the box wider or narrower" />
      </Board>
    </div>
  )
}

/**
 * Each BoardSample has its own box state, so dragging on one board leaves the other still.
 */
function Boards() {
  return (
    <div className="line">
      <BoardSample words="Small Tides" color="#eadfc2" background="#1d3b42" />
      <BoardSample words="Paper Boat" color="#2a2418" background="#f2c66d" />
    </div>
  )
}

/**
 * The gallery gives each entry a React root of its own, so samples share no state or context with
 * one another.
 */
export const SAMPLES = {
  boards: Boards,
  fields: Fields,
  choices: ChoiceSamples,
  tabs: TabSamples,
  settings: Settings,
  overlays: Overlays,
  messages: Messages,
  states: States,
  table: Table,
}
