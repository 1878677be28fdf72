import type { Day } from '#rules/time/calendar'
import { parts } from '#rules/time/time-words'

export interface Clock {
  h: number
  mi: number
  isExact: boolean
  /** With "am" or "pm". */
  isNamed?: boolean
}

/** "6:40" and "18:40": on a dial the hands stand the same. */
export const isSameOnDial = (one?: Pick<Clock, 'h' | 'mi'>, other?: Pick<Clock, 'h' | 'mi'>): boolean =>
  one !== undefined && other !== undefined && one.h % 12 === other.h % 12 && one.mi === other.mi

/** What was said of a time, before anybody knows what time it is. */
export interface Said {
  fromNow?: number
  /** What of it was said as days and weeks: they keep the time on the clock, and 24 hours don't. */
  fullDays?: number
  plusDays?: number
  plusMonths?: number
  weekdays?: number[]
  isNext?: boolean
  /** "This Thursday", and no other */
  isThis?: true
  /** "Coming Friday", which may be tomorrow, as "next Friday" isn't. */
  isComing?: true
  /** The day of the week that begins on the coming Monday, and no nearer one. */
  isNextWeek?: true
  /** "Thursday week" is a week behind the coming Thursday. */
  weeksLater?: number
  date?: Partial<Day>
  /** "Tuesday 19 January": the day of the week that the date has to be. */
  weekdayOfDate?: number
  clock?: Clock
  /** Further hours of the same days. */
  moreClocks?: Clock[]
  /** "Twice a day", "three times a week": so many hours or days of each. */
  times?: number
  part?: number
  every?: 'day' | 'week' | 'month'
  everyMinutes?: number
  /** The day before which nothing comes of what comes again and again. */
  from?: Said
  /** Only each so many of these days, weeks or months. */
  step?: number
  /** Which of these weekdays of the month, from the end where it's below zero. */
  places?: number[]
  /** Days of each month, where there are several. */
  dates?: number[]
}

/** A time that a text names, and where. */
export interface SpokenTime {
  said: Said
  start: number
  end: number
}

/** The hour that is meant on a day of its own. */
export function hourOf({ clock, part }: Said): { h: number; mi: number } | null {
  if (!clock) return part === undefined ? null : { h: part, mi: 0 }
  const { h, mi, isExact, isNamed } = clock
  // "晚上八点十分" is in the evening, however exact it sounds.
  const isOfEvening = !isNamed && part !== undefined && part >= parts.afternoon && h > 0
  if ((isExact && !isOfEvening) || h > 12) return { h, mi }
  if (part !== undefined && part >= parts.evening && h < 5) return { h: h + 24, mi }
  const isLate = part === undefined ? h < 7 : part >= parts.afternoon
  if (part === parts.morning) return { h: h % 12, mi }
  if (h === 12) return { h: isLate && part! >= parts.evening ? 24 : 12, mi }
  return { h: isLate ? h + 12 : h, mi }
}
