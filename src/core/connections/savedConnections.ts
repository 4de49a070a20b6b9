import { ref } from 'vue'
import type { SavedConnection, StoredConnection } from '@/bridge/channels'
import { isBrowserMode } from '@/bridge/browserMode'
import { createPool } from '../asking/createPool'
import { plainCopy } from '../values/exactNumbers'
import { storedJson } from '../values/storedJson'
import { readBrowserList, writeBrowserList } from './browserList'

export type { SavedConnection } from '@/bridge/channels'

/** Older installations kept their list in the page's local storage. */
const OLDER_KEYS = ['websocketConnections', 'websocketConnections_backup'] as const

/** The saved agents exist but could not be read. Nothing is written over them meanwhile. */
export const savedAgentsUnreadable = ref(false)

/** Grows when the list was written, also by another manager: for what shows more of it than its connections hold. */
export const savedListWrites = ref(0)

/** Whoever reads or changes the list waits for the one before, so no change is lost. */
const inTurn = createPool(1)

/** Reads the saved agents. Rejects when they can't be read. */
export async function loadConnections(): Promise<SavedConnection[]> {
  const { stored, list } = await inTurn(readList)
  if (differ(stored, list)) {
    changeSavedConnections(() => {}).catch(cause =>
      console.error('[ws] Failed to persist field migration:', cause),
    )
  }
  return list
}

/**
 * The way to change the saved agents: loads them, lets `change` alter the list or return a new one, and writes it
 * if anything is different. Rejects when the list can't be read or written.
 */
export function changeSavedConnections(
  change: (list: SavedConnection[]) => SavedConnection[] | void,
): Promise<SavedConnection[]> {
  return inTurn(async () => {
    const { stored, list } = await readList()
    const changed = change(list) ?? list
    if (differ(stored, changed)) await writeList(changed)
    return changed
  })
}

/** Replaces the whole list, for example by an imported one. To change what is there, use `changeSavedConnections`. */
export async function persistConnections(list: SavedConnection[]): Promise<void> {
  await changeSavedConnections(() => list)
}

/** Fills in what entries of earlier versions lack. */
export function migrateConnectionFields(list: readonly StoredConnection[]): SavedConnection[] {
  return list.map((entry, index) => ({
    ...entry,
    displayName: 'displayName' in entry ? entry.displayName! : entry.name,
    hierarchy: 'hierarchy' in entry ? entry.hierarchy! : index,
    autoConnect: 'autoConnect' in entry ? entry.autoConnect! : true,
  }))
}

interface PasswordIssue {
  name: string
  displayName: string
  issue: string
}

/** Names the saved agents that have no password and so can't connect. Rejects when the list can't be read. */
export async function checkPasswordIntegrity(): Promise<{ valid: boolean; issues: PasswordIssue[] }> {
  const issues = (await loadConnections()).filter(lacksPassword).map(({ name, displayName }) => ({
    name,
    displayName: displayName || name,
    issue: 'Missing or empty password',
  }))
  if (issues.length) {
    console.error('[Password Integrity Check] Found connections with missing passwords:', issues)
  } else {
    console.info('[Password Integrity Check] All connection passwords are present')
  }
  return { valid: issues.length === 0, issues }
}

export const lacksPassword = ({ password }: SavedConnection) => !password?.trim()

const differ = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)

/** The list as it is stored, and completed. */
async function readList() {
  try {
    const stored = isBrowserMode() ? await readBrowserList() : await readHostList()
    const list = migrateConnectionFields(stored)
    savedAgentsUnreadable.value = false
    return { stored, list }
  } catch (cause) {
    savedAgentsUnreadable.value = true
    console.error('[ws] The saved agents could not be read:', cause)
    throw cause
  }
}

async function writeList(list: SavedConnection[]) {
  if (isBrowserMode()) await writeBrowserList(list)
  else await desktopAPI!.connectionsPersist.write(plainCopy(list))
}

async function readHostList(): Promise<StoredConnection[]> {
  const list = await desktopAPI!.connectionsPersist.read()
  return list?.length ? list : moveOlderList()
}

/** Hands the list of an older installation to the host, once. Rejects while the host can't take it. */
async function moveOlderList(): Promise<StoredConnection[]> {
  const list = storedJson<StoredConnection[]>(OLDER_KEYS[0], []).read()
  if (!list.length) return []

  await desktopAPI!.connectionsPersist.write(list)
  for (const key of OLDER_KEYS) localStorage.removeItem(key)
  console.info("[ws] The saved agents have moved to the host's file")
  return list
}
