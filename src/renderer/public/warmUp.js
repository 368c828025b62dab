// Runs while the window's own scripts are still being read, when the page has nothing else to do. The first use of a
// face or of the number formats is slow, and would otherwise come between the book and its first showing.

const sample = document.body.appendChild(document.createElement('p'))
sample.textContent = (1000).toLocaleString()
for (const face of ['--sans', '--serif']) {
  sample.style.fontFamily = `var(${face})`
  sample.getBoundingClientRect()
}
sample.remove()
