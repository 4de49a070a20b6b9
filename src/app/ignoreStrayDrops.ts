/** A file that is dropped beside everything that takes files would open in the window, in place of the manager. */
export function ignoreStrayDrops() {
  addEventListener('dragover', event => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  })
  // The code editor lets everything be dropped on it, and leaves it to the browser.
  addEventListener('drop', event => {
    const isField = event.target instanceof Element && event.target.matches('input, textarea')
    if (!isField) event.preventDefault()
  })
}
