/** "59s", "1m 0s", "90m 0s": whole seconds, never below zero, without an hour. */
export function fmtDur(ms?: number | null): string {
  const seconds = Math.max(0, Math.round((ms || 0) / 1000))
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}
