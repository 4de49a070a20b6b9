const FADE_MS = 150

/** Fades out the static layer of index.html that stands until the page draws itself. */
export function hideStartupPlaceholder() {
  const placeholder = document.getElementById('loading-state')
  if (!placeholder) return
  placeholder.classList.add('hide')
  setTimeout(() => placeholder.remove(), FADE_MS)
}
