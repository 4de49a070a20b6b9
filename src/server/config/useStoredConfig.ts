import { computed, shallowRef } from 'vue'
import { useLoad } from '@/core/asking/useLoad'
import { contestedLists, mergeEdits } from '@/core/editing/differences'
import type { Failure } from '@/core/protocol/envelope'
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import { plainCopy, writeExactJson } from '@/core/values/exactNumbers'
import { readGameConfig, writeGameConfig } from '../gameConfigRequests'
import type { AskAboutLists } from '../listQuestion'

/** A server's game configuration as the agent stores it, with what the operator edits on top. */
export function useStoredConfig(
  agent: string,
  server: string,
  mayOverwrite: AskAboutLists,
  /** Brings what was read into the form in which it is edited. */
  adapt = (content: GameConfigDocument) => content,
) {
  /** As it is edited. Undefined until it could be read: until then there is nothing to save. */
  const config = shallowRef<GameConfigDocument>()
  /** As last read or saved. */
  const saved = shallowRef<GameConfigDocument>()
  const hasChanges = computed(() => !isSame(config.value, saved.value))

  const { failure, load } = useLoad(
    () => readGameConfig(agent, server),
    ({ content }) => {
      const theirs = adapt(content)
      // What was read before tells at the save that a list has changed since.
      if (!findContested(theirs).length) take(theirs)
      return theirs
    },
  )

  const findContested = (theirs: GameConfigDocument) =>
    contestedLists({ base: saved.value, mine: config.value, theirs })

  /** Puts what the agent holds now beneath the edits. */
  function take(theirs: GameConfigDocument) {
    if (isSame(theirs, saved.value)) return
    config.value = mergeEdits({ base: saved.value, mine: config.value, theirs })
    saved.value = theirs
  }

  /** Undefined when the operator would rather not overwrite a list. What is edited meanwhile stays unsaved. */
  async function save(hotreload?: boolean): Promise<{ status: 'ok' } | Failure | undefined> {
    // What others have saved since, and the agent itself, such as the list of mods, must not go back to its older state.
    const now = await readGameConfig(agent, server)
    if (now.status === 'error') return now
    const theirs = adapt(now.content)
    const contested = findContested(theirs)
    if (contested.length && !(await mayOverwrite(contested))) return undefined
    take(theirs)
    if (contested.length) return save(hotreload) // by the time of the answer, more may have changed

    const content = plainCopy(config.value!)
    const reply = await writeGameConfig(agent, server, { read: now.content, content, hotreload })
    if (reply.status === 'ok') saved.value = content
    // Tells whether it was done, and in which form the agent keeps the values.
    if (reply.status === 'ok' || reply.mayBeDone) void load()
    return reply
  }

  return { config, saved, failure, hasChanges, load, save }
}

/** Whether both would be stored as the same text: the order of their members counts, too. */
const isSame = (one: unknown, other: unknown) => writeExactJson(one) === writeExactJson(other)
