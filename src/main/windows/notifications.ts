import type { NotificationReply, NotificationRequest } from '@/bridge/channels'
import type { ShellWindow } from '../shell/shell'

/** Shows a desktop notification, unless the operator is looking at the main window anyway. */
export async function showNotification(
  { body = '', icon, silent, timeoutType, ignoreFocus }: NotificationRequest,
  main: { window?: ShellWindow; isFocused: boolean; icon: string },
): Promise<NotificationReply> {
  const { window } = main
  if (!window || (main.isFocused && !ignoreFocus))
    return { success: true, shown: false, reason: 'Window is focused' }

  const notification = {
    title: 'Velmora Manager',
    body,
    icon: icon ?? main.icon,
    silent: silent ?? false,
    sticky: timeoutType === 'never',
  }
  // The desktop may have notifications switched off; nobody waits for them.
  await window
    .notify(notification, () => void window.focus().catch(() => {}))
    .catch(cause => console.warn('The desktop shows no notification:', cause))
  return { success: true, shown: true }
}
