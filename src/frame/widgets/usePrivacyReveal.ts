import { computed, reactive, ref, toValue, type MaybeRefOrGetter } from 'vue'

/** A disabled field can't be focused, so a press on what holds it shows the value and the next one hides it. */
function isFromDisabledControl({ currentTarget }: Event) {
  return (
    currentTarget instanceof Element &&
    (currentTarget.matches(':disabled') || !!currentTarget.querySelector('input:disabled, textarea:disabled'))
  )
}

/**
 * Which of a form's concealed fields are shown at the moment, by keys of your choice. `active` is the
 * decision of `shouldConcealValue` or `shouldConcealConfigValue` for the field.
 */
export function usePrivacyReveal() {
  const revealed = reactive(new Set<string>())

  return {
    privacyConcealed: (key: string, active: boolean) => active && !revealed.has(key),
    revealPrivacy(key: string, active: boolean, event?: Event) {
      if (!active) return
      if (event && isFromDisabledControl(event) && revealed.has(key)) revealed.delete(key)
      else revealed.add(key)
    },
    concealPrivacy: (key: string) => void revealed.delete(key),
  }
}

/** The same for one field, or for the frame around it. */
export function useFieldConcealment(active: MaybeRefOrGetter<boolean>) {
  const isRevealed = ref(false)

  return {
    concealed: computed(() => toValue(active) && !isRevealed.value),
    onPointerdown(event: Event) {
      if (!toValue(active)) return
      if (isFromDisabledControl(event)) isRevealed.value = !isRevealed.value
      else if (event.target instanceof Element && event.target.matches('input, textarea'))
        isRevealed.value = true
    },
    onBlur() {
      isRevealed.value = false
    },
  }
}
