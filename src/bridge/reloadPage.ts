/** Starts the page anew. On the desktop the host does it, which also finds a page that has moved. */
export function reloadPage() {
  if (globalThis.desktopAPI) globalThis.desktopAPI.reloadApp()
  else location.reload()
}
