import { computed, ref, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useBusy } from '@/core/asking/useBusy'
import { useLatest } from '@/core/asking/useLatest'
import { useLoad } from '@/core/asking/useLoad'
import type { Failure } from '@/core/protocol/envelope'
import { listServers } from '@/core/servers/listServers'
import { readDravelConfig } from './dravelConfig'
import type { Template } from './applyTemplate'

export type TemplateChoice = ReturnType<typeof useTemplate>

/** From which template the new server gets its settings and mods. It counts once it is confirmed. */
export function useTemplate(agent: string, title: () => string | null) {
  const isOpen = ref(false)
  const type = ref<Template['type']>('existing')
  const input = ref('')
  const isConfirmed = ref(false)
  /** The template is none, or the agent could not be asked about it. */
  const fault = shallowRef<Failure | 'format'>()
  const {
    content,
    failure: serversFailure,
    load: loadServers,
    stop: stopLoading,
  } = useLoad(
    () => listServers(agent),
    reply => reply.servers ?? [],
  )
  const servers = computed(() =>
    content.value?.filter(server => server.title === title()).map(({ id }) => String(id)),
  )
  const { busy, run } = useBusy()
  const ask = useLatest()

  function reset() {
    input.value = ''
    isConfirmed.value = false
    fault.value = undefined
  }

  function open() {
    reset()
    isOpen.value = true
    type.value = 'existing'
    void loadServers()
  }

  function close() {
    ask()
    stopLoading()
    reset()
    isOpen.value = false
  }

  function choose(chosen: Template['type']) {
    reset()
    type.value = chosen
  }

  const confirm = () =>
    run('confirming', async () => {
      const isLatest = ask()
      const wanted = title()
      fault.value = undefined
      if (type.value === 'dravel') {
        isConfirmed.value = !!readDravelConfig(input.value)
        fault.value = isConfirmed.value ? undefined : 'format'
        return
      }
      const reply = await askAgent(agent, 'server', { server: input.value })
      if (!isLatest()) return
      isConfirmed.value = reply.status === 'ok' && reply.server?.title === wanted
      if (!isConfirmed.value) fault.value = reply.status === 'ok' ? 'format' : reply
    })

  const template = computed<Template | undefined>(() =>
    isOpen.value && isConfirmed.value ? { type: type.value, input: input.value } : undefined,
  )

  return {
    isOpen,
    type,
    input,
    isConfirmed,
    fault,
    servers,
    serversFailure,
    template,
    isChecking: computed(() => !!busy.value),
    open,
    close,
    choose,
    confirm,
    loadServers,
  }
}
