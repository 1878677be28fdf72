import { guard } from '#core/guard'
import { relayUrl76 } from '#relay/nodes'
import { relayHeaders65 } from '#relay/request'
import type { RunRow } from '#studio/types'

function tell(way: 'drop' | 'back', rows: readonly Pick<RunRow, 'url'>[]): void {
  const names = rows.flatMap(({ url }) => /\/gen-media\/([\w.-]+)$/.exec(url)?.[1] ?? [])
  if (names.length === 0) return
  const headers = relayHeaders65({ 'Content-Type': 'application/json' })
  // The page may be closed right after.
  const request = { method: 'POST', headers, body: JSON.stringify({ names }), keepalive: names.length < 1000 }
  void guard('Telling the server of deleted results', () => fetch(relayUrl76(`/gen-media/${way}`), request), null)
}

/** The server forgets them after two days: until then they can come back. */
export const dropFiles = (rows: readonly Pick<RunRow, 'url'>[]): void => tell('drop', rows)
export const bringBackFiles = (rows: readonly Pick<RunRow, 'url'>[]): void => tell('back', rows)
