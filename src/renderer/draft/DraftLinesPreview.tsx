/*
 * Shows how the opening lines of one chapter will look with the present plan and fixes. A hook
 * picks the file, asks the app for its lines whenever the request changes, and turns them into
 * blocks of text or gaps. The component draws those blocks in the book’s font and says below them
 * whether something looks wrong. Nothing is drawn until there are blocks to show.
 */
import { useState } from 'react'
import { type DraftFixes, type DraftInspection, filesOf, stemOf } from '../../shared/draft/draft'
import { bookFilesOfPlan, type ImportPlan } from '../../shared/draft/importPlan'
import { Problem } from '../design/Problem'
import { useAwaited } from '../design/useAwaited'
import { useRoot } from '../root/useRoot'
import { draftPreviewBlocks, type PreviewBlock, previewWarning } from './previewBlocks'

interface Props {
  draft: DraftInspection
  plan: ImportPlan
  fixes: DraftFixes | null
  /** What the book will be set in. */
  fontFamily: string
}

function usePreview({ draft, plan, fixes }: Omit<Props, 'fontFamily'>) {
  const api = useRoot((root) => root.api)
  // Files marked as a part are left out, and so is front matter by its `frontKind`, so the preview
  // takes the first remaining file in the order of the plan.
  const parts = filesOf(draft.groups).flatMap(({ part, path }) => (part ? path : []))
  const file = bookFilesOfPlan(plan).find(({ frontKind, path }) => !frontKind && !parts.includes(path))
  const request: Parameters<typeof api.importPreview> | undefined = file && [
    file.path,
    fixes,
    file.split,
    file.headings ?? [],
    file.frontTo,
  ]
  // `request` is a new array at each render, so its JSON text is compared instead of the array
  // itself. `draft` is listed too, because a newly chosen draft may give the same request.
  const { value, waiting } = useAwaited(async () => {
    if (!request) return undefined
    const { lines } = await api.importPreview(...request)
    return { name: stemOf(request[0]), blocks: draftPreviewBlocks(lines, draft.format) }
  }, [draft, JSON.stringify(request)])

  // The last answer stays until the next has come, or the fields below would jump at every tick of a box.
  const [shown, setShown] = useState(value)
  // Setting state while rendering is allowed in React as long as it settles: the comparison with
  // `value` stops the loop once the two are the same.
  if (!waiting && shown !== value) setShown(value)
  return shown
}

function hintOf({ kind, indent }: PreviewBlock): string | undefined {
  if (kind === 'gap') return 'An empty line: it prints as a gap'
  return indent === 'none' ? 'No indent' : undefined
}

/** The first lines of the draft's first chapter, as they will come into the book. */
export function DraftLinesPreview(props: Props) {
  const preview = usePreview(props)
  if (!preview?.blocks.length) return null
  const { name, blocks } = preview
  // An empty warning means the page looks right, and the same test below chooses between a warning
  // and a plain note.
  const warning = previewWarning(blocks)
  const says = `${warning || 'Paragraphs indented, with no gaps between them.'} The theme sets the font and size.`
  return (
    <section>
      <h3 className="heading">
        How a page will print <span className="note">{name}, its first lines, with the fixes above</span>
      </h3>
      <figure
        className="draft-lines"
        style={{ fontFamily: props.fontFamily }}
        aria-label={`The first lines of ${name} as they will come in`}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
        tabIndex={0}
      >
        {blocks.map((block, at) => (
          <p key={at} data-kind={block.kind} data-indent={block.indent} title={hintOf(block)} dir="auto">
            {block.kind === 'gap' ? 'gap' : block.text}
          </p>
        ))}
      </figure>
      {warning ? <Problem tone="warning" says={says} /> : <p className="note">{says}</p>}
    </section>
  )
}
