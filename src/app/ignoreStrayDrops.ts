/** A file that is dropped beside everything that takes files would open in the window, in place of the manager. */
export function ignoreStrayDrops() {
  addEventListener('dragover', event => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  })
}
