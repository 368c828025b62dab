/*
 * Sets how chapters open in the printed book, and which running heads and page numbers it carries.
 * `OutputTab` decides how much to show around `ChapterRows`, which does the editing. The depth of
 * a chapter's title is handled in inches from the top of the page, and goes through the shared
 * chapter-drop functions on its way to and from the style. The preset buttons and the stepper are
 * two views of that one value, so a change in either shows in both.
 */
import { isOneSidedSpiral, isSpiral } from '../../shared/book/paper/bindings'
import { PAGE_SIZES } from '../../shared/book/paper/pageSizes'
import {
  CHAPTER_DROP_PRESETS,
  chapterDropFor,
  chapterDropPreset,
  chapterTitleTop,
} from '../../shared/bookStyle/chapterDrop'
import { SettingsRow } from '../design/SettingsRow'
import { Stepper } from '../design/Stepper'
import { useBookSettings } from './BookSettings'
import { ChoiceButtons, LookSourceWarning, StyleCheck, StyleChoice } from './controls'
import { ChapterOpeningIcon, ChapterStartIcon } from './figures'

export function OutputTab() {
  const { setup, asPane } = useBookSettings()
  const spiral = isSpiral(setup)
  // In the right pane only the chapter rows appear, without the look warning, the headings and the
  // Kindle note.
  if (asPane) return <ChapterRows />
  return (
    <>
      <LookSourceWarning />
      <h2 className="heading">{spiral ? 'Spiral-bound book (print PDF)' : 'Paperback (print PDF)'}</h2>
      <ChapterRows />
      <h2 className="heading">Kindle eBook</h2>
      <p className="note">
        The Kindle file follows Text (paragraph style) and Titles. Everything else is the reader’s choice on their
        device.
      </p>
    </>
  )
}

/**
 * Used by both forms of the tab, so it reads the settings itself instead of taking props.
 */
function ChapterRows() {
  const { setup, style, setStyle } = useBookSettings()
  // With one-sided printing there is no left or right page to choose, so a note replaces the
  // “Chapters start” row. The field keeps its value while the row is hidden.
  const oneSided = isOneSidedSpiral(setup)
  // In inches. It turns a preset's share of the page into a depth, and is the stepper's upper
  // limit.
  const { height } = PAGE_SIZES[setup.size]
  // A depth that matches no preset gives `custom`, which is passed on as undefined so that no
  // button looks chosen.
  const preset = chapterDropPreset(style, setup)
  // Buttons and stepper both end here with inches from the page's top edge, and `chapterDropFor`
  // turns them into the value the style keeps. A share of 0.5 on a page 9 inches high arrives as
  // 4.5. The stepper shows one decimal, so a title at 2.34 inches reads 2.3, but the style is not
  // rounded until the author uses the stepper.
  const setDepth = (inches: number) => setStyle({ chapterDrop: chapterDropFor(inches, style, setup) })
  return (
    <>
      {oneSided && (
        <p className="note">
          Printed on one side of the sheet, every chapter simply starts on the next sheet, and every page carries the
          chapter title.
        </p>
      )}
      <SettingsRow label="Chapters start" hidden={oneSided}>
        <StyleChoice
          field="chapterStart"
          label="Chapters start"
          options={[
            [
              'right',
              <ChapterStartIcon start="right" />,
              'On a right-hand page: a blank left-hand page before it when it falls so',
            ],
            ['next', <ChapterStartIcon start="next" />, 'On the next page, left or right: no blank pages'],
          ]}
        />
      </SettingsRow>
      <SettingsRow label="Start of chapter" hint="inches from the top of the page">
        <div className="inline">
          <ChoiceButtons
            label="Start of chapter"
            value={preset === 'custom' ? undefined : preset}
            options={[
              ['top', <ChapterOpeningIcon share={CHAPTER_DROP_PRESETS.top} />, 'Near the top'],
              ['third', <ChapterOpeningIcon share={CHAPTER_DROP_PRESETS.third} />, 'A third of the way down'],
              ['half', <ChapterOpeningIcon share={CHAPTER_DROP_PRESETS.half} />, 'Halfway down'],
            ]}
            onChange={(preset) => setDepth(CHAPTER_DROP_PRESETS[preset] * height)}
          />
          <span title="Inches from the top edge of the page to the chapter's title">
            <Stepper
              label="Start of chapter, inches from the top of the page"
              value={Number(chapterTitleTop(style, setup).toFixed(1))}
              min={0}
              max={height}
              step={0.1}
              unit="in"
              onChange={setDepth}
            />
          </span>
        </div>
        <p className="note">
          Where a chapter’s title sits on its opening page, measured from the page’s top edge, on the printed page and
          on the page on screen. The book’s own title stands a third of the way down the title page.
        </p>
      </SettingsRow>
      <SettingsRow label="Page furniture">
        <StyleCheck field="runningHeads">Running heads (book title on left pages, chapter title on right)</StyleCheck>
        <StyleCheck field="pageNumbers">Page numbers (counted from the first chapter)</StyleCheck>
      </SettingsRow>
      <p className="note">
        “On the next page” saves paper: no blank left-hand pages before chapters. Traditional books start chapters on
        the right.
      </p>
    </>
  )
}
