import { isSecretName, maskSecrets } from '@/core/access/secrets'
import { writeExactJson } from '@/core/values/exactNumbers'
import type { ApplicationInstance } from '@/core/protocol/applications'
import { formatMoment } from '@/core/texts/dates'
import type { Fact } from './FactPanel.vue'

/** In the operator's own time. */
export function createdAt({ details }: ApplicationInstance): string {
  const time = new Date(details?.created_at ?? NaN)
  return Number.isNaN(time.getTime()) ? 'N/A' : formatMoment(time)
}

export const portOf = ({ details }: ApplicationInstance) => details?.application?.port

/** All settings of an application, in the agent's order. Secrets are concealed, also those inside a group. */
export function settingsOf({ details }: ApplicationInstance): Fact[] {
  return Object.entries(details?.application ?? {}).map(([key, value]) => ({
    label: key.replaceAll('_', ' ').replace(/\b\w/g, letter => letter.toUpperCase()),
    value:
      typeof value === 'object' && value !== null ? writeExactJson(maskSecrets(value)) : String(value ?? ''),
    isSecret: isSecretName(key),
  }))
}
