/*
 * Lists what was found in a draft and lets the author tick which fixes to apply. It changes no
 * text and keeps no state: the offer and the choices come in as props, and a tick sends a complete
 * new set of choices back through `onChange`. Findings that have a fix get a box, with an example
 * where the wording needs one. Findings left to the author, such as a missing title or an empty
 * file, are notes without a box.
 */
import type { DraftFinding } from '../../shared/draft/checks'
import { stemOf } from '../../shared/draft/draft'
import type { FixChoices, FixesOffer } from '../../shared/draft/fixesOffer'
import { countText, firstFew } from '../../shared/values'
import { Check } from '../design/fields'

/**
 * Limits the names in the notes on missing titles and empty files. Files with several titles are
 * not cut short, as they get a line apiece.
 */
const MAX_NAMED_FILES = 6

interface Props {
  offer: FixesOffer
  /** What the draft comes in. */
  unit: 'page' | 'file'
  choices: FixChoices
  onChange(choices: FixChoices): void
}

function namesOf(findings: DraftFinding[]): string {
  const names = findings.map(({ file }) => stemOf(file))
  return firstFew(names, MAX_NAMED_FILES)
}

/**
 * The finding passed in is the example, and `count` only picks between “It reads” and “They read”.
 * The caller passes the first finding, so the list must not be empty.
 */
function titleFixNote(count: number, { line, file }: DraftFinding): string {
  const why =
    count === 1
      ? 'It reads like a title but is an ordinary paragraph, so the book’s theme cannot style it.'
      : 'They read like titles but are ordinary paragraphs, so the book’s theme cannot style them.'
  return `${why} The words stay; bold comes off, because the theme sets a title’s weight. For example “${line}” (${stemOf(file)}).`
}

/** What was found in the files that go into the book, with a box for each thing that can be fixed. */
export function DraftFixesOffer({ offer: { findings, rules, typedNumbers }, unit, choices, onChange }: Props) {
  // Looks through every kind of finding, so a kind added later also keeps the section open.
  // Without this check an empty draft report would leave a heading with nothing under it.
  if ([...Object.values(findings), rules, typedNumbers].every((found) => found.length === 0)) return null
  const { title_unmarked: untitled, indented, no_title: titleless, many_titles: crowded, empty } = findings
  // Holds the rules that are switched off, not those that are on, so a rule whose id is not in it
  // starts out ticked.
  const { untickedRules } = choices
  // Spreads the present choices before setting the one ticked, or the other boxes and
  // `untickedRules` would be lost.
  const box = (fix: 'numbers' | 'title' | 'indent', label: string, note: string) => (
    <Check checked={choices[fix]} note={note} onChange={(ticked) => onChange({ ...choices, [fix]: ticked })}>
      <b>{label}</b>
    </Check>
  )
  // An empty list has no first entry, so its box is left out. Ticking a rule removes its id from
  // `untickedRules` and unticking appends it: with ids a and b switched off, ticking a leaves just
  // b. The number of untitled chapters is given only from two on; for one, its name is enough.
  return (
    <section>
      <h3 className="heading">A look at the draft</h3>
      <div>
        {typedNumbers[0] &&
          box(
            'numbers',
            `Take the number typed into ${countText(typedNumbers.length, 'chapter title')} out, and let the app number the chapters`,
            `For example “${typedNumbers[0]}”. The title stays; the number is drawn on the page by each chapter’s place in the book, reading as it was typed (Roman, figures or spelled out; Book Settings ▸ Titles changes how), so moving a chapter never leaves a wrong number behind. A chapter that carries no number (a prologue) takes none.`,
          )}
        {untitled[0] &&
          box(
            'title',
            `Mark the first line of ${countText(untitled.length, 'chapter')} as ${untitled.length === 1 ? 'its' : 'their'} title`,
            titleFixNote(untitled.length, untitled[0]),
          )}
        {indented.length > 0 &&
          box(
            'indent',
            `Take the typed indent off the paragraphs in ${countText(indented.length, unit)}`,
            'Lines begin with a tab or spaces. The theme indents paragraphs itself, so a typed indent would add to it; in Markdown, four spaces at the start of a line mean code.',
          )}
        {rules.map(({ id, label, help, count, files }) => (
          <Check
            key={id}
            checked={!untickedRules.includes(id)}
            note={help}
            onChange={(ticked) =>
              onChange({
                ...choices,
                untickedRules: ticked ? untickedRules.filter((other) => other !== id) : [...untickedRules, id],
              })
            }
          >
            <b>{`${label}: ${count} in ${countText(files, unit)}`}</b>
          </Check>
        ))}
      </div>
      {titleless.length > 0 && (
        <p className="note">
          No title line in {titleless.length > 1 && `${titleless.length} chapters: `}
          {namesOf(titleless)}. The file name stands in as the title until you add one (Heading 1 on the first line).
        </p>
      )}
      {crowded.map(({ file, count }) => (
        <p key={file} className="note">
          {stemOf(file)} has {count} chapter titles; only the first is its title. If it holds several chapters, split it
          after the book is set up.
        </p>
      ))}
      {empty.length > 0 && <p className="note">Empty: {namesOf(empty)}.</p>}
    </section>
  )
}
