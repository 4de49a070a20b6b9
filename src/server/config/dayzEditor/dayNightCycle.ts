const HOURS = 12 // of game time that a day has, and a night

/** How long day and night last in real minutes when their time runs so many times faster than real time. */
export function calculateDayNightCycle(dayAcceleration: number, nightAcceleration: number) {
  const day = (HOURS * 60) / dayAcceleration
  const night = (HOURS * 60) / nightAcceleration
  return {
    dayLength: Math.round(day),
    nightLength: Math.round(night),
    /** Rounded by itself: two halves make a whole minute. */
    cycleLength: Math.round(day + night),
    dayHour: day / HOURS,
    nightHour: night / HOURS,
  }
}

/** One decimal, halves upward. */
export const tenths = (value: number) => (Math.round(value * 10) / 10).toFixed(1)
