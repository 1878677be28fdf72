/*
 * Turns the environment into a table of the outside services that can be asked, with address and
 * headers ready for use. A service that is switched off, or lacks a key it needs, has no entry, so
 * callers have to expect gaps.
 */
import { type OutsideName, outsideServices } from '#rules/wire/outside'
import type { Environment } from '../environment'

/** A service as it is asked: where it stands, and what lets us in. */
export interface Service {
  base: URL
  headers: Record<string, string>
}

export type Services = Partial<Record<OutsideName, Service>>

export function readServices(environment: Environment): Services {
  const text = (name: string) => environment[name]?.trim() ?? ''
  const entries = Object.entries(outsideServices).map(([name, row]) => {
    const setting = name.toUpperCase()
    const address = text(`${setting}_URL`) || row.url
    const key = text(`${setting}_KEY`)
    if (!address || address === 'off' || (row.needsKey && !key)) return []
    if (!URL.canParse(address) || !/^https?:/i.test(address)) {
      throw new Error(`${setting}_URL has to be a whole address such as https://service.example, not "${address}"`)
    }
    // Under `Authorization` a key `abc` becomes `Bearer abc`; under another header it goes as it
    // is.
    const own = key && row.key ? { [row.key]: row.key === 'Authorization' ? `Bearer ${key}` : key } : row.keyless
    return [[name, { base: new URL(address), headers: { ...own } }]]
  })
  return Object.fromEntries(entries.flat())
}
