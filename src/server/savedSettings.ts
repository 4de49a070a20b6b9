import { rememberSaves } from '@/core/editing/recentSaves'

/** What was lately saved of servers' settings, as their form has them. */
export const savedSettings = rememberSaves<object>()
