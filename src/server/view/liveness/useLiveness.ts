import { computed, type Ref } from 'vue'
import type { ServerRecord } from '@/core/protocol/servers'
import { useNow } from '@/core/useNow'
import { seemsStuck } from './liveness'

const LOOK_MS = 5_000

export function useLiveness(record: Readonly<Ref<ServerRecord>>, hasFigures: Readonly<Ref<boolean>>) {
  const now = useNow(LOOK_MS)
  const isStuck = computed(() => seemsStuck(record.value, hasFigures.value, now.value))
  return { isStuck }
}
