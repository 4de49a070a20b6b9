import { inject, type InjectionKey, type Ref } from 'vue'
import type { ContestedList } from '@/core/editing/differences'
import { notify } from '@/core/notifications/notificationService'
import { aboutServer } from '@/core/servers/about'
import { useI18n } from '@/core/texts/texts'
import { writeExactJson } from '@/core/values/exactNumbers'

/** Whether a save may undo what others have done to lists since they were read. */
export type AskAboutLists = (lists: ContestedList[]) => Promise<boolean>

/** For editors that lie below the component with the question. */
export const askAboutLists: InjectionKey<AskAboutLists> = Symbol('lists that others have changed')
export const useProvidedListQuestion = () => inject(askAboutLists)!

/** Asks with the `ListQuestion` of a tab. Whoever has left that learns that nothing was saved. */
export function useListQuestion(
  agent: string,
  server: string,
  question: Readonly<Ref<{ open(fact: string, entries: string): Promise<boolean> } | null>>,
  nameOf = (path: string[]) => path.join('.'),
): AskAboutLists {
  const { t } = useI18n()

  return async lists => {
    for (const { path, entries } of lists) {
      const fact = t('ServerSettings.messages.listChanged', { list: nameOf(path) })
      const lines = entries.map(entry => (typeof entry === 'string' ? entry : writeExactJson(entry)))
      const held = lines.join('\n') || t('common.none')
      if (await question.value?.open(fact, held)) continue
      if (!question.value) {
        const title = t('ServerSettings.messages.failedToUpdateConfiguration')
        const about = aboutServer(agent, server)
        notify({ type: 'error', title, text: `${fact}\n${held}`, about, duration: 0 })
      }
      return false
    }
    return true
  }
}
