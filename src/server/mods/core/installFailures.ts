/*
 * Turns the failures of fetching and installing a mod into texts for the operator. Fetching is
 * judged by how the download ended, installing by what the agent's refusal says.
 */
import { reasonOf } from '@/core/asking/reasonOf'
import type { FetchEnd } from '@/core/mods/installMod'
import type { Failure } from '@/core/protocol/envelope'
import { translate } from '@/core/texts/texts'

/** Why an item didn't come into the repository; nothing when it did. */
export function fetchFailure(fetched: FetchEnd, title: string): string | undefined {
  switch (fetched.end) {
    case 'done':
      return undefined
    // Only this end carries the agent's refusal, so only here can its reason be named.
    case 'notAccepted':
      return `Failed to start download for ${title}: ${reasonOf(fetched.failure)}`
    case 'notStarted':
      return `Download did not start for ${title} (timeout or tracking error)`
    case 'stalled':
      return `${title} download timed out`
    case 'incomplete':
      return `${title} download finished unclear — mod not marked downloaded`
    default:
      return `${title} failed to download`
  }
}

/**
 * A refusal that mentions "no subitems", in capitals or not, gets a text of its own; others are
 * quoted with their reason.
 */
export const installFailure = (failure: Failure, title: string) =>
  /no subitems/i.test(failure.details)
    ? translate('ViewPzomboid.messages.subitemsMissing', { title })
    : translate('ViewPzomboid.messages.modInstallFailed', { title, error: reasonOf(failure) })
