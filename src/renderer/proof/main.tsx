import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { installTooltips } from '../design/tooltips'
import { ProofScreen } from './ProofScreen'
import './proof.css'

installTooltips()
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <ProofScreen />
  </StrictMode>,
)
