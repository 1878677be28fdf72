import type { BuildJob } from '#builder/job-record'
import { shorten } from '#rules/text'

const mostNamed = 4

/** What the user had better know of a project that is handed over: what nobody could confirm, and loose ends. */
export function gateNotes({ scopeChecklist20: items, readBack116: found }: BuildJob): string[] {
  const open = (items ?? []).filter(({ status }) => status !== 'pass')
  const told = open.slice(0, mostNamed).map(({ text, reason }) => `Not confirmed: ${text} — ${shorten(reason, 160)}`)
  return [...told, ...(found?.issues ?? []).slice(0, mostNamed).map((issue) => `Worth a look: ${issue}`)]
}
