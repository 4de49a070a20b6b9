/** Shows which number counts. Whoever has only looked into another window types over it, not behind it. */
export function showCounted(field: HTMLInputElement, value: number) {
  if (field.value === String(value)) return
  field.value = String(value)
  if (!document.hasFocus()) field.select()
}
