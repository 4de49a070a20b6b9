/*
 * Collects errors from window events, from Vue's error hook and from direct reports, and leads
 * them all through processException. There an error gets a severity, must pass the limit of its
 * category, and is then stored, logged and perhaps shown to the operator. The listeners work only
 * between initialize and destroy, whereas reportError also works without them; it just can't
 * notify before a notification service was handed over. The log lives in memory and keeps the
 * newest entries.
 */
import type { App } from 'vue'
import type { NotificationService } from '@/core/notifications/notificationService'
import { MINUTE } from '@/core/values/time'

export const ErrorCategory = {
  COMPONENT: 'component',
  SCRIPT: 'script',
  PROMISE: 'promise',
  WEBSOCKET: 'websocket',
  API: 'api',
} as const
/**
 * The type shares its name with the constant, so one import serves both as value and as type.
 */
export type ErrorCategory = (typeof ErrorCategory)[keyof typeof ErrorCategory]

export const ErrorSeverity = { LOW: 'low', MEDIUM: 'medium', HIGH: 'high', CRITICAL: 'critical' } as const
export type ErrorSeverity = (typeof ErrorSeverity)[keyof typeof ErrorSeverity]

export interface ErrorLogEntry {
  id: string
  timestamp: string
  category: ErrorCategory
  severity: ErrorSeverity
  message: string
  stack: string
  context: Record<string, unknown>
}

/** Severity by the words of the message; the first rule that matches decides. */
const SEVERITY_WORDS: [ErrorSeverity, string[]][] = [
  [ErrorSeverity.CRITICAL, ['ChunkLoadError', 'Network Error', 'SecurityError']],
  [ErrorSeverity.HIGH, ['TypeError', 'ReferenceError', 'SyntaxError']],
  [ErrorSeverity.MEDIUM, ['Error']],
]

/** Catches what no screen handled: records it, drops floods, tells the operator about what is critical. */
export class ExceptionHandler {
  isInitialized = false
  logEntries: ErrorLogEntry[] = []
  /**
   * Accepted errors by category and minute; dropped ones aren't counted.
   */
  rateLimitCounter = new Map<string, number>()
  notificationSystem?: NotificationService
  sessionId = this.generateSessionId()
  config = {
    maxLogEntries: 100,
    rateLimitPerMinute: 10,
    enableNotifications: true,
    enableConsoleLogging: true,
    onlyShowCriticalNotifications: true,
  }

  /**
   * An arrow function in a field keeps `this` when the window calls it, and gives destroy the same
   * reference to remove. A method bound anew at each use couldn't be removed.
   */
  private readonly onScriptError = (event: ErrorEvent) => {
    // Something that was measured has changed size again, so it is measured once more: no fault.
    if (event.message.startsWith('ResizeObserver loop')) return event.preventDefault()
    const { filename, lineno, colno } = event
    // Browsers give no error object for some script failures, such as those in cross-origin
    // scripts, so one is made from the message.
    this.processException({
      error: event.error ?? new Error(event.message || 'Unknown script error'),
      category: ErrorCategory.SCRIPT,
      context: { filename, lineno, colno, url: location.href },
    })
  }

  private readonly onUnhandledRejection = ({ reason }: PromiseRejectionEvent) => {
    // A promise can reject with any value; wrapping it gives the entry a message and a stack.
    // Rejecting with 'gone' is recorded with the message "gone".
    this.processException({
      error: reason instanceof Error ? reason : new Error(String(reason)),
      category: ErrorCategory.PROMISE,
      context: { url: location.href },
    })
  }

  initialize(notificationSystem: NotificationService) {
    // A second call changes nothing, not even the notification service. After destroy, initialize
    // works again.
    if (this.isInitialized) {
      console.warn('[ExceptionHandler] Already initialized')
      return
    }
    this.notificationSystem = notificationSystem
    this.setupGlobalErrorHandlers()
    this.isInitialized = true
    console.log('[ExceptionHandler] Simple exception handler initialized')
  }

  setupGlobalErrorHandlers() {
    addEventListener('error', this.onScriptError)
    addEventListener('unhandledrejection', this.onUnhandledRejection)
  }

  setupVueErrorHandler(app: App) {
    // Vue has a single such hook for each app, so this replaces one that was set before. The
    // instance may be null, which leads to the name 'Unknown'.
    app.config.errorHandler = (error, instance, info) => {
      const type = instance?.$options
      this.processException({
        error,
        category: ErrorCategory.COMPONENT,
        context: { component: type?.name ?? type?.__name ?? 'Unknown', info, url: location.href },
      })
    }
  }

  /** The one way in for every error; it never throws itself. */
  processException(caught: { error: unknown; category: ErrorCategory; context?: Record<string, unknown> }) {
    // A throw from here would reach the window as a new error and come straight back through the
    // listeners, so a failure is only logged.
    try {
      const error = caught.error as Partial<Error> | undefined
      const severity = this.determineSeverity(error)
      // Comes before the entry is made, so a dropped error leaves no trace in the log, the console
      // or the notifications.
      if (!this.checkRateLimit(caught.category)) return

      const entry: ErrorLogEntry = {
        id: this.generateId(),
        timestamp: new Date().toISOString(),
        category: caught.category,
        severity,
        message: error?.message || 'Unknown error',
        stack: error?.stack || 'No stack trace',
        context: { ...caught.context, sessionId: this.sessionId },
      }
      this.storeLogEntry(entry)
      if (this.config.enableConsoleLogging || this.isDevelopmentMode()) {
        console.error(`[ExceptionHandler] ${caught.category.toUpperCase()}:`, caught.error)
        console.error('Context:', entry.context)
      }
      if (this.shouldShowNotification(severity)) this.showNotification(entry)
    } catch (failure) {
      console.error('[ExceptionHandler] Error in exception handler:', failure)
    }
  }

  determineSeverity(error: Partial<Error> | undefined): ErrorSeverity {
    const message = String(error?.message ?? '')
    // Only the message is searched, with case respected, and not the error's name. "TypeError: x
    // is undefined" contains both "TypeError" and "Error"; it is high because that rule stands
    // first.
    const rule = SEVERITY_WORDS.find(([, words]) => words.some(word => message.includes(word)))
    return rule?.[0] ?? ErrorSeverity.LOW
  }

  shouldShowNotification(severity: ErrorSeverity) {
    if (!this.config.enableNotifications || !this.notificationSystem) return false
    if (severity === ErrorSeverity.CRITICAL) return true
    // Low and medium errors never notify, whatever the settings.
    return severity === ErrorSeverity.HIGH && !this.config.onlyShowCriticalNotifications
  }

  showNotification(entry: ErrorLogEntry) {
    this.notificationSystem?.notify({
      type: entry.severity === ErrorSeverity.CRITICAL ? 'error' : 'warn',
      title: 'Application Error',
      text: this.isDevelopmentMode()
        ? entry.message
        : 'An error occurred. Please refresh the page if the issue persists.',
      duration: 8000,
    })
  }

  storeLogEntry(entry: ErrorLogEntry) {
    this.logEntries.push(entry)
    // Usually one entry too many: the 101st pushes out the oldest. After the maximum was lowered,
    // the next error cuts several at once.
    const surplus = this.logEntries.length - this.config.maxLogEntries
    if (surplus > 0) this.logEntries.splice(0, surplus)
  }

  /** Windows follow the clock's minutes, so the 11th error of a category waits for the next one. */
  checkRateLimit(category: ErrorCategory) {
    // Errors at 07:00:10 and 07:00:59 share a key, while one at 07:01:00 starts a new count.
    const key = `${category}-${Math.floor(Date.now() / MINUTE)}`
    const accepted = this.rateLimitCounter.get(key) ?? 0
    if (accepted >= this.config.rateLimitPerMinute) return false

    this.rateLimitCounter.set(key, accepted + 1)
    // When this fires, the window of its key has passed, so it frees memory without resetting a
    // count that is still in use.
    setTimeout(() => this.rateLimitCounter.delete(key), MINUTE)
    return true
  }

  isDevelopmentMode() {
    return import.meta.env.DEV
  }

  generateId() {
    return Date.now().toString(36) + Math.random().toString(36).slice(2)
  }

  generateSessionId() {
    return `session_${this.generateId()}`
  }

  getLogEntries() {
    // A copy of the list, so callers can't add or drop entries; the entries themselves are shared.
    return [...this.logEntries]
  }

  clearLogEntries() {
    this.logEntries = []
  }

  reportError(error: unknown, category: ErrorCategory = ErrorCategory.API, context = {}) {
    this.processException({ error, category, context })
  }

  updateConfig(changes: Partial<ExceptionHandler['config']>) {
    Object.assign(this.config, changes)
  }

  /** The component error hook stays installed. */
  destroy() {
    // The log and the notification service are kept, so errors that still arrive by the component
    // hook are recorded as before.
    if (!this.isInitialized) return
    removeEventListener('error', this.onScriptError)
    removeEventListener('unhandledrejection', this.onUnhandledRejection)
    this.rateLimitCounter.clear()
    this.isInitialized = false
    console.log('[ExceptionHandler] Destroyed')
  }
}

/**
 * Creating it on import installs no listeners; that waits for initialize.
 */
export const exceptionHandler = new ExceptionHandler()
