// Runs while the window's own scripts are still being read, when the page has nothing else to do. The first use of a
// face or a kind of control is slow, and would otherwise come between the book and its first showing. Georgia is the
// face of a new book.

const sample = document.body.appendChild(document.createElement('div'))
sample.innerHTML = `
  <p style="font-family: var(--sans)">a <b>a</b></p>
  <p style="font-family: var(--serif)">a</p>
  <p style="font-family: Georgia" contenteditable>a</p>
  <select><option>a</option></select>
  <svg><path d="M0 0h1" /></svg>`
sample.getBoundingClientRect()
sample.remove()

// While a debugger is attached, as the desktop shell is, each new error makes the browser parse its script again, and
// React makes some as it loads. The window's first script turns the traces on again.
Error.stackTraceLimit = 0
