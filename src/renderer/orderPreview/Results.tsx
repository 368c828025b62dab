import type { PrintFinding } from '../../shared/orders/findings'
import { formatCents } from '../../shared/orders/money'
import type { OrderPreviewJob, OrderPreviewStatus } from '../../shared/orders/preview'
import { copiesText } from '../../shared/orders/printPrice'
import { countText } from '../../shared/values'
import { Button } from '../design/Button'
import { Bar } from '../design/messages'

interface Props {
  job: OrderPreviewJob
  status?: OrderPreviewStatus
  /** The pages can be looked at. */
  opened: boolean
  /** 0 is the cover. */
  onGo(page: number): void
  onCheckAgain(): void
}

interface Row {
  kind: 'Problem' | 'Printer' | 'Warning'
  text: string
  page?: number
}

function rowsOf(findings: PrintFinding[], kind: 'Problem' | 'Warning'): Row[] {
  return findings
    .filter((finding) => finding.kind === kind.toLowerCase())
    .map(({ text, what, pages }) => ({ kind, text, page: what === 'cover' ? 0 : pages[0] }))
}

function stateLine(status: Props['status'], problems: number, warnings: number) {
  const also = warnings > 0 ? ` · ${countText(warnings, 'warning')}` : ''
  if (problems > 0)
    return {
      tone: 'failed',
      says: `${countText(problems, 'problem')} to fix before this can be printed${also}`,
    } as const
  if (status?.state === 'ready') return { tone: 'good', says: `Ready to print: ${status.pages} pages${also}` } as const
  if (status?.state === 'error')
    return { tone: 'failed', says: status.text || 'Something went wrong. Press Check Again.' } as const
  return { says: status ? 'Checking the files with the printer…' : 'Checking the files…' }
}

/** What both checks have found, and the decisions. */
export function Results({ job, status, opened, onGo, onCheckAgain }: Props) {
  const printers = status?.state === 'printer-problems' ? [...new Set(status.problems)] : []
  const problems = [...rowsOf(job.findings, 'Problem'), ...printers.map((text): Row => ({ kind: 'Printer', text }))]
  const warnings = rowsOf(job.findings, 'Warning')
  const rows = [...problems, ...warnings]
  const line = stateLine(status, problems.length, warnings.length)
  const price = opened && problems.length === 0 && status?.state === 'ready' && formatCents(status.totalCents)

  return (
    <section className="results" aria-label="Checks">
      <Bar {...line}>
        {!line.tone && <progress aria-label={line.says} />}
        {(line.tone === 'failed' || status?.state === 'checking') && (
          <Button title="After a fix in the book: the files are made and checked again" onClick={onCheckAgain}>
            Check Again
          </Button>
        )}
        <Button
          look="primary"
          disabled={!price}
          title={
            price
              ? `These are the files that will be printed, exactly as they are (${copiesText(job.copies)}, ${price})`
              : 'Approve comes on once the files have passed both checks'
          }
          onClick={() => orderPreviewApi.approve()}
        >
          Approve
        </Button>
      </Bar>
      {rows.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a long list scrolls, and may have no button to reach it by
        <ul className="entries" aria-label="Findings" tabIndex={0}>
          {rows.map(({ kind, text, page }) => (
            <li key={text} className={kind === 'Warning' ? 'warning' : 'failed'}>
              <span className="when label">{kind}</span>
              <p className="say">{text}</p>
              {page !== undefined && (
                <Button onClick={() => onGo(page)}>{page ? `Go to page ${page}` : 'See the cover'}</Button>
              )}
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
