import { twoDigits } from '#rules/time/calendar'

/** "59s", "1m 0s", "90m 0s": whole seconds, never below zero, without an hour. */
export function fmtDur(ms?: number | null): string {
  const seconds = Math.max(0, Math.round((ms || 0) / 1000))
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}

/** "1:05", "90:00": whole seconds, never below zero, as players show them. */
export function clockText(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`
}
