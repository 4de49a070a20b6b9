/** Hands data to the browser as a download: text, a list of byte values, bytes, or a blob that keeps its own type. */
export function downloadAsFile(
  data: Blob | string | number[] | BufferSource,
  fileName?: string,
  mimeType = 'application/octet-stream',
) {
  const part = Array.isArray(data) ? Uint8Array.from(data) : data
  const address = URL.createObjectURL(part instanceof Blob ? part : new Blob([part], { type: mimeType }))
  const link = document.createElement('a')
  link.href = address
  link.download = fileName || 'download'
  document.body.append(link)
  link.click()
  link.remove()
  URL.revokeObjectURL(address)
}
