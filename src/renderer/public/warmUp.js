// Runs while the window's own scripts are still being read, when the page has nothing else to do. The first use of a
// face, a kind of control or the number formats is slow, and would otherwise come between the book and its first
// showing. Georgia is the face of a new book.

const sample = document.body.appendChild(document.createElement('div'))
sample.innerHTML = `
  <p style="font-family: var(--sans)">a <b>a</b></p>
  <p style="font-family: var(--serif)">a</p>
  <p style="font-family: Georgia" contenteditable>a</p>
  <select><option>a</option></select>
  <svg><path d="M0 0h1" /></svg>`
sample.getBoundingClientRect()
sample.textContent = (1000).toLocaleString()
sample.remove()
