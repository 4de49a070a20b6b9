/**
 * Turns an event level into its CSS classes, or an empty string if unlisted.
 */
const tones: Record<string, string> = {
  INFO: 'tone-info',
  WARNING: 'tone-warn',
  ERROR: 'tone-bad',
  CRITICAL: 'tone-bad !font-extrabold',
}
export const levelBadgeClass = (level: unknown) => tones[String(level).toUpperCase()] ?? ''
