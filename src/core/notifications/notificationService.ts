import { reactive } from 'vue'

/** The duration of a message that says what to do next, or tells its reasons at length. */
export const READING_MS = 12_000

export type NotificationType = 'info' | 'success' | 'warning' | 'error'

export interface NotificationEntry {
  id: number
  type: NotificationType
  /** The server or host that it concerns, if it needs saying. */
  about: string
  title: string
  text: string
  open: boolean
  /** In milliseconds; 0 keeps the notification until it is closed. */
  duration: number
}

interface NotificationOptions {
  type?: string
  /**
   * Names the server or host that the message concerns, by `aboutServer` or `aboutAgent`: for all that may come when the
   * operator is on another screen.
   */
  about?: string
  title?: string
  text?: string
  duration?: number
}

const TYPES: Record<string, NotificationType> = {
  info: 'info',
  success: 'success',
  warn: 'warning',
  warning: 'warning',
  error: 'error',
}

export class NotificationService {
  state = reactive({ notifications: [] as NotificationEntry[] })
  nextId = 1
  timers = new Map<number, ReturnType<typeof setTimeout>>()

  /** A message equal to one that still shows takes its place, and stays if that one waits to be closed. */
  notify({ type, about = '', title = '', text = '', duration = 4000 }: NotificationOptions) {
    const id = this.nextId++
    const told = { type: this.mapType(type), about, title, text }
    const former = this.state.notifications.find(entry => isSame(entry, told))
    if (former) this.remove(former.id)
    if (former?.duration === 0) duration = 0
    this.state.notifications.push({ id, ...told, open: true, duration })
    if (duration > 0)
      this.timers.set(
        id,
        setTimeout(() => this.remove(id), duration),
      )
    return id
  }

  remove(id: number) {
    clearTimeout(this.timers.get(id))
    this.timers.delete(id)
    const index = this.state.notifications.findIndex(entry => entry.id === id)
    if (index >= 0) this.state.notifications.splice(index, 1)
  }

  clear() {
    for (const timer of this.timers.values()) clearTimeout(timer)
    this.timers.clear()
    this.state.notifications.length = 0
  }

  mapType(type?: string): NotificationType {
    return (type && TYPES[type]) || 'info'
  }

  getNotifications() {
    return this.state.notifications
  }
}

type Told = Pick<NotificationEntry, 'type' | 'about' | 'title' | 'text'>

const isSame = (one: Told, other: Told) =>
  one.type === other.type && one.about === other.about && one.title === other.title && one.text === other.text

/** The one queue of the page; it exists before the application does. */
export const notificationService = new NotificationService()

/** Tells the operator about an outcome. A title given alone becomes the text of a box without a title line. */
export function notify({ type = 'info', title, text, ...others }: NotificationOptions) {
  notificationService.notify({
    ...others,
    type,
    title: title && text && title !== text ? title : '',
    text: text || title || 'Notification',
  })
}
