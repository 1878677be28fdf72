import { timedId } from '#rules/ids'
import type { LogLine } from '#rules/records/life-records'
import { cut } from '#rules/text'

const longest = 2000
const most = 200

/** Adds a dated line; the oldest make way. Null for a text that says nothing. */
export function addLine(entries: LogLine[], text: string, now: number): LogLine | null {
  const said = cut(text.trim(), longest)
  if (!said) return null
  const line = { id: timedId('e104-', 6, now, Math.random), at: now, text: said }
  entries.push(line)
  if (entries.length > most) entries.splice(0, entries.length - most)
  return line
}

/** A slip is put right, and the line keeps its day. False for a text that says nothing, or the same. */
export function fixLine(entries: readonly LogLine[], id: string, text: string): boolean {
  const line = entries.find((entry) => entry.id === id)
  const said = cut(text.trim(), longest)
  if (!line || !said || said === line.text) return false
  line.text = said
  return true
}
