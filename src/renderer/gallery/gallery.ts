// Brings the samples to life. The look comes from the address: ?scheme=slate&theme=dark&sides=light

import { ICONS, type IconName } from '../../shared/icons'

// Each pair becomes a data attribute on the root element: theme=dark gives data-theme="dark".
for (const [name, value] of new URLSearchParams(location.search)) document.documentElement.dataset[name] = value

// Must run before the next loop, which draws every element with data-icon: these svg elements are
// empty until then.
for (const name of Object.keys(ICONS))
  document
    .getElementById('icons')
    ?.insertAdjacentHTML('beforeend', `<span><svg class="icon" data-icon="${name}"></svg>${name}</span>`)

for (const icon of document.querySelectorAll<SVGElement>('[data-icon]')) {
  icon.setAttribute('viewBox', '0 0 16 16')
  icon.innerHTML = `<path d="${ICONS[icon.dataset.icon as IconName]}"/>`
}

// HTML has no attribute for the indeterminate state, so it can only be set from script.
for (const box of document.querySelectorAll<HTMLInputElement>('#half')) box.indeterminate = true

for (const button of document.querySelectorAll('button'))
  button.onclick = () => {
    // Only an attribute the button already has is flipped, so a plain button gains no state.
    for (const state of ['aria-expanded', 'aria-pressed'])
      if (button.hasAttribute(state)) button.setAttribute(state, String(button.getAttribute(state) !== 'true'))
    if (button.role !== 'tab' && button.role !== 'radio') return
    for (const sibling of button.parentElement?.children ?? [])
      sibling.setAttribute(button.role === 'tab' ? 'aria-selected' : 'aria-checked', String(sibling === button))
  }
