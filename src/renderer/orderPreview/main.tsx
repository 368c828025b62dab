import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import type { OrderPreviewJob, OrderPreviewStatus } from '../../shared/orders/preview'
import { installTooltips } from '../design/tooltips'
import { PreviewScreen } from './PreviewScreen'
import './orderPreview.css'

const root = createRoot(document.getElementById('root') as HTMLElement)
let job: OrderPreviewJob | undefined

function show(status?: OrderPreviewStatus): void {
  const checkAgain = () => {
    show({ state: 'checking' })
    orderPreviewApi.checkAgain()
  }
  root.render(
    <StrictMode>
      {job && <PreviewScreen key={job.interior.address} job={job} status={status} onCheckAgain={checkAgain} />}
    </StrictMode>,
  )
}

installTooltips()
// Not in an effect: the first job comes as soon as this script has run.
orderPreviewApi.onJob((next) => {
  job = next
  show()
})
orderPreviewApi.onStatus(show)
