import { computed, onScopeDispose, ref, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLoad } from '@/core/asking/useLoad'
import type { RepositoryMod } from '@/core/protocol/mods'
import { formatMoment } from '@/core/texts/dates'
import { parseIso8601 } from '@/core/values/timestamps'

const SEARCH_PAUSE_MS = 300

export type TitleMods = ReturnType<typeof useTitleMods>

/** The mods of a title in the agent's repository, and a search in them. */
export function useTitleMods(agent: string, title: string | null) {
  const { content, failure, isLoading, load } = useLoad(
    () => askAgent(agent, 'title_mods', { title }),
    reply => reply.parameters?.mods ?? [],
  )

  /** As it is typed; a long list is searched once the operator pauses. */
  const search = ref('')
  const sought = ref('')
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(search, text => {
    clearTimeout(timer)
    timer = setTimeout(() => (sought.value = text.toLowerCase()), SEARCH_PAUSE_MS)
  })
  onScopeDispose(() => clearTimeout(timer))

  const found = computed(() =>
    content.value?.filter(({ name, id }) =>
      [name, id].some(text =>
        String(text ?? '')
          .toLowerCase()
          .includes(sought.value),
      ),
    ),
  )

  return { content, found, failure, isLoading, load, search }
}

/** When the repository got the version that it has; empty when the agent doesn't say. */
export function updateTimeOf({ updated_at }: RepositoryMod) {
  const time = parseIso8601(updated_at)
  return time === null ? '' : formatMoment(time, 'minutes')
}
