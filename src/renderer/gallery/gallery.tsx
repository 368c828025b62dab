// Brings the samples to life. The look comes from the address: ?scheme=slate&theme=dark&sides=light

import { createRoot } from 'react-dom/client'
import { ICONS, type IconName } from '../../shared/icons'
import { installTooltips } from '../design/tooltips'
import { SAMPLES } from './samples'

for (const [name, value] of new URLSearchParams(location.search)) document.documentElement.dataset[name] = value

// The svg elements added here are empty, so this has to come before the loop that draws the paths.
for (const name of Object.keys(ICONS))
  document
    .getElementById('icons')
    ?.insertAdjacentHTML('beforeend', `<span><svg class="icon" data-icon="${name}"></svg>${name}</span>`)

for (const icon of document.querySelectorAll<SVGElement>('[data-icon]')) {
  icon.setAttribute('viewBox', '0 0 16 16')
  icon.innerHTML = `<path d="${ICONS[icon.dataset.icon as IconName]}"/>`
}

for (const button of document.querySelectorAll('button'))
  button.onclick = () => {
    // A missing attribute stays missing; a present one goes from 'true' to 'false', and from
    // anything else to 'true'.
    for (const state of ['aria-expanded', 'aria-pressed'])
      if (button.hasAttribute(state)) button.setAttribute(state, String(button.getAttribute(state) !== 'true'))
    // Tabs and radios go on to the siblings: the pressed one gets 'true' and each other child of
    // the same parent 'false'.
    if (button.role !== 'tab' && button.role !== 'radio') return
    for (const sibling of button.parentElement?.children ?? [])
      sibling.setAttribute(button.role === 'tab' ? 'aria-selected' : 'aria-checked', String(sibling === button))
  }

// Last, so that the loops above leave the real components alone.
for (const [id, Sample] of Object.entries(SAMPLES)) {
  // A sample whose id has no element in the page is skipped, since createRoot throws without a
  // container.
  const place = document.getElementById(id)
  if (place) createRoot(place).render(<Sample />)
}
installTooltips()
