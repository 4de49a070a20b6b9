import { ref, shallowRef } from 'vue'
import { useLatest } from '@/core/asking/useLatest'
import type { WebhookKind } from '../rules/webhookRecord'
import { judgeAddress, probeDiscordWebhook, type AddressVerdict } from './checkAddress'

/** Says about an address what can be known of it, each time it changes. Late answers to an earlier one don't count. */
export function useAddressCheck() {
  const verdict = shallowRef<AddressVerdict>()
  const isLoading = ref(false)
  const begin = useLatest()

  async function check(address: string, kind: WebhookKind) {
    const isLatest = begin()
    const url = address.trim()
    isLoading.value = false
    verdict.value = url ? judgeAddress(url, kind) : undefined
    if (!url || verdict.value) return
    isLoading.value = true
    const found = await probeDiscordWebhook(url)
    if (!isLatest()) return
    verdict.value = found
    isLoading.value = false
  }

  return { verdict, isLoading, check }
}
