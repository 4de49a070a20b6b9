import { askAgent } from '@/core/asking/askAgent'
import { getConnection } from '@/core/connections/registry'
import type { ModId } from '@/core/protocol/mods'
import { listFolder } from '@/core/servers/listFolder'
import { toBase64 } from '@/core/values/base64'

/** The workshop items of the maker's own add-on. It needs a configuration file before the server starts. */
export const pellmarkWorkshopItemIds = ['3170254811', '3170254902', '3170255036']

export const isPellmark = (id: ModId) => pellmarkWorkshopItemIds.includes(String(id))

const FILE_MS = 60_000

/** Windows tells no capital from a small letter. */
const isNamed = (wanted: string) => (name: string) => name.toLowerCase() === wanted

/** "Server-Id" and "API-Key" stand for what the operator has to fill in. */
const TEMPLATE = `{
	"debugEnabled": 0,
	"connectionVerification": 0,
	"serverId": "Server-Id",
	"apiKey": "API-Key",
	"preventDynamicItemPopulation": 0,
	"chatSanitizeBattlEyeJoinLeave": 0,
	"chatSanitizeBattlEyePrefix": 0,
	"advancedChatInterface": 0,\t
"enableMetricsDump": 1\t
}`

/** Writes the add-on's empty configuration where there is none yet. True when it was written. */
export async function writePellmarkTemplate(agent: string, server: string): Promise<boolean> {
  // Only a listing proves that the file is missing: a failed one must not cost the operator the real file.
  const list = async (root?: string) => {
    const found = await listFolder(agent, server, { root, levels: 1, timeoutMs: FILE_MS })
    return found.status === 'ok' && found.wasListed ? found.entries.map(({ name }) => name) : undefined
  }
  const top = await list()
  if (!top) return false
  const folder = top.find(isNamed('profiles'))
  const files = folder ? await list(folder) : []
  if (!files || files.some(isNamed('pellmark.cfg'))) return false

  const isWindows = getConnection(agent)?.systemInfo?.os?.family === 'windows'
  const text = isWindows ? TEMPLATE.replaceAll('\n', '\r\n') : TEMPLATE
  const content = toBase64(new TextEncoder().encode(text))
  const filepath = 'profiles/pellmark.cfg'
  return (await askAgent(agent, 'write_file', { server, filepath, content }, FILE_MS)).status === 'ok'
}
