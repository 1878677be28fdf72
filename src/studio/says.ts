import { catalogue } from '#core/says'
import type { RunRow } from '#studio/types'
import english from './says/en.json'

export const studioSays = catalogue('studio', english)
export type StudioSays = ReturnType<typeof studioSays>

/**
 * Why nothing was made. What a server itself has said stays as it is. The time at its end is for the studio: in a chat,
 * the message has its own.
 */
export function notMade(words: StudioSays, { status, error }: Pick<RunRow, 'status' | 'error'>): string {
  if (status === 'canceled') return words('stopped')
  return words.retell('why', error.replace(/ \(\d\d:\d\d\)$/, '')) || words('failed')
}
