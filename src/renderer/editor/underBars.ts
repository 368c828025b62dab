/** Pixels at the top of the page's desk that lie under bars. The page begins as much lower there (`window/window.css`). */
export function underBars(page: Element): number {
  const desk = page.closest('.desk')
  return (desk && Number.parseFloat(getComputedStyle(desk).scrollPaddingTop)) || 0
}
