import { inject, type InjectionKey, type Ref } from 'vue'
import type { ContestedList } from '@/core/editing/differences'
import { notify } from '@/core/notifications/notificationService'
import { aboutServer } from '@/core/servers/about'
import type { TextKey } from '@/core/texts/keys'
import { useI18n } from '@/core/texts/texts'
import { writeExactJson } from '@/core/values/exactNumbers'

/** Whether a save may undo what others have done to lists since they were read. */
export type AskAboutLists = (lists: ContestedList[]) => Promise<boolean>

/** For editors that lie below the component with the question. */
export const askAboutLists: InjectionKey<AskAboutLists> = Symbol('lists that others have changed')
export const useProvidedListQuestion = () => inject(askAboutLists)!

/**
 * Asks with the `ConfirmDialog` of a tab. After a no, or when the tab was left meanwhile, a message keeps showing what the
 * list holds, so that it can be added by hand.
 */
export function useListQuestion(
  agent: string,
  server: string,
  dialog: Readonly<Ref<{ open(question: string, options: { mayInterrupt: true }): Promise<boolean> } | null>>,
  /** How the form calls its lists, by their place in what is saved. */
  labels: Record<string, TextKey> = {},
): AskAboutLists {
  const { t } = useI18n()

  return async lists => {
    for (const { path, entries } of lists) {
      const lines = entries.map(entry => (typeof entry === 'string' ? entry : writeExactJson(entry)))
      const held = lines.join('\n') || t('common.none')
      const place = path.join('.')
      const list = labels[place] ? t(labels[place]) : place
      const change = `${t('ServerSettings.messages.listChanged', { list })}\n\n${held}`
      const question = `${change}\n\n${t('ServerSettings.messages.overwriteList')}`
      if (await dialog.value?.open(question, { mayInterrupt: true })) continue
      const title = t('ServerSettings.messages.nothingSaved')
      notify({ type: 'warning', title, text: change, about: aboutServer(agent, server), duration: 0 })
      return false
    }
    return true
  }
}
