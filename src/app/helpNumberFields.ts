import { firstNumber, withoutGroups } from '@/core/values/typedNumbers'

/**
 * The browser drops from a number field what doesn't fit its own language, without a word: an English one makes 25 of
 * "0,25". So a comma goes in as a point wherever decimals are allowed, and of a pasted text the first number.
 */
export function helpNumberFields() {
  /** What was typed for the point that stands in a field. */
  let typed: { field?: HTMLInputElement; mark?: string } = {}

  document.addEventListener('beforeinput', event => {
    const { target: field, inputType, data } = event
    if (!isNumberField(field) || !data) return
    const isWhole = takesWholeNumbers(field)

    if (inputType === 'insertFromPaste' || inputType === 'insertFromDrop') {
      const number = firstNumber(data, isWhole)
      if (!number) return
      event.preventDefault()
      insert(number)
    }
    if (inputType !== 'insertText') return
    const isGrouped = withoutGroups(field.value) !== field.value
    if (isWhole) {
      if (data !== '.' || !isGrouped) return
      // The browser takes no second point, so the thousands before it lose theirs.
      event.preventDefault()
      field.select()
      insert(withoutGroups(field.value))
    } else if (data === ',' || data === '.') {
      event.preventDefault()
      if (insert(data) || insert('.')) typed = { field, mark: data }
      else if (isGrouped && typed.field === field && typed.mark !== data) {
        // "1.234,5" and "1,234.5": the first mark stood between thousands.
        field.select()
        insert(withoutGroups(field.value))
        insert('.')
      }
    }
  })

  // Before the field's own component reads it.
  document.addEventListener(
    'change',
    ({ target: field }) => {
      if (!isNumberField(field) || !takesWholeNumbers(field)) return
      const number = withoutGroups(field.value)
      if (number === field.value) return
      field.value = number
      field.dispatchEvent(new InputEvent('input', { bubbles: true }))
    },
    { capture: true },
  )
}

const isNumberField = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'number'

/** A field whose `step` doesn't tell says it by its `inputmode`. */
const takesWholeNumbers = ({ inputMode, step }: HTMLInputElement) =>
  inputMode === 'numeric' || Number.isInteger(Number(step || 1))

/** Types a text where the cursor stands, so that it can be undone. False when the browser takes nothing of it. */
function insert(text: string) {
  let isTaken = false
  // What was selected goes all the same, and then nothing is in its place.
  const note = (event: Event) => (isTaken = (event as InputEvent).data !== '')
  document.addEventListener('input', note, { capture: true, once: true })
  document.execCommand('insertText', false, text)
  document.removeEventListener('input', note, { capture: true })
  return isTaken
}
